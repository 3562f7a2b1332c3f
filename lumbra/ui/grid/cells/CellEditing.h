#pragma once

#include "lumbra/ui/grid/cells/CellEditors.h"
#include "lumbra/ui/grid/cells/CellPainter.h"
#include "lumbra/ui/grid/cells/ComposedWord.h"
#include "lumbra/ui/settings/SettingsInterfaces.h"

/// Edits the current cell of a grid: opens its editor, takes the keys that end an edit, and writes a text that
/// was changed into the record. The first change puts the dataset into editing, so that nothing moves or
/// refreshes the row without asking for the text. A refused text keeps its editor open. The grid owns it.
///
/// What a key does stands in three functions, for a cell that is selected, for one that is open, and for both. It
/// depends on nothing else but how an open cell was opened.
class TCellEditing : public QObject {
    Q_OBJECT
public:
    TCellEditing(TZentGridDBDataController& data, const TCellPainter& painter, QObject& grid);
    ~TCellEditing() override;

    /// Where Enter leads among records. In other lists it goes on as Tab does.
    TEnterKey EnterKey = ekDown;
    /// The column, and what its editor holds now.
    TMethodOf<int, const QString&> OnTextTyped;
    /// The click that opened the editor was the first of two.
    TMethodOf<> OnDblClick;

    bool HasFocus() const;
    /// The view has the focus, but what is typed goes into the editor.
    bool IsComposing() const { return FWord.IsOpen(); }
    /// An event of the view that belongs to a word which an input method composes for the current cell.
    bool HandleComposing(QEvent& event);
    /// A click on the current cell: on its button, on its check box, or one that may open its editor.
    void Click(const TCellClick& click, bool opensEditor);
    /// What a double click means: the editor of the current cell, unless that is a check box.
    void DoubleClick();
    /// A key of the view; false when it has nothing to do with editing.
    bool HandleKey(const QKeyEvent& key);
    /// Opens the current cell's editor with a text, as if that had been typed. Nothing where it cannot be edited.
    void TypeText(const QString& text);
    /// Writes what was typed and closes the editor. Raises EAbort after the failure has been reported.
    void Commit();
    /// Drops what was typed.
    void Close();

protected:
    bool eventFilter(QObject* watched, QEvent* event) override;

private:
    const TColumnProperties* GetEditableProperties() const;
    bool Open();
    bool OpenBehindText();
    bool CreateEditor();
    bool BeginWord(const QEvent& event);
    void Place();
    void Edited();
    void Picked();
    void Write(const QVariant& value);
    void KeepRefusedText();
    bool WriteToRecord(const QModelIndex& cell, const QVariant& value);
    void RecordChanged();
    bool ShowsCheckBox() const;
    bool Toggle();
    bool ClickButton();
    bool GoToNextCell(int step);
    bool GoOnByEnter(int step);
    bool GoDown(const QKeyEvent& key);
    bool GoToNextRow(int step, int column);
    bool BeginRowBelow(int column);
    bool InsertRow();
    bool CancelRow();
    bool StoreRow();
    bool ExplainUndo() const;
    bool TypeInto(const QKeyEvent& key);
    void CheckCanModify() const;
    void PrepareTyping();
    bool BeginTyping(QEvent& input);
    bool FilterEditorEvent(QEvent& event);
    bool HandleEditorKey(const QKeyEvent& key);
    bool HandleCommonKey(const QKeyEvent& key);

    TZentGridDBDataController& FData;
    TGridView& FView;
    const TCellPainter& FPainter;
    QObject& FGrid;
    /// Null while no cell is being edited.
    ICellEditor* FEditor = nullptr;
    TComposedWord FWord;
    QModelIndex FCell;
    /// The editor holds a text that the record does not have yet.
    bool FModified = false;
    /// What was typed has opened the editor, and the arrows leave it.
    bool FIsOpenedByText = false;
    bool FClickedInside = false;
    bool FBeginningEdit = false;
};
