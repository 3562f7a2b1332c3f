#pragma once

#include "lumbra/ui/grid/cells/CellEditors.h"
#include "lumbra/ui/grid/cells/CellPainter.h"
#include "lumbra/ui/grid/cells/ComposedWord.h"
#include "lumbra/ui/grid/cells/ReplacedText.h"

/// Edits the current cell of a grid: opens its editor, takes the keys that end an edit, and writes a text that
/// was changed into the record. The first change puts the dataset into editing, so that nothing moves or
/// refreshes the row without asking for the text. A refused text keeps its editor open. The grid owns it.
class TCellEditing : public QObject {
    Q_OBJECT
public:
    TCellEditing(TZentGridDBDataController& data, const TCellPainter& painter, QObject& grid);
    ~TCellEditing() override;

    /// The column, and what its editor holds now.
    TMethodOf<int, const QString&> OnTextTyped;
    /// The click that opened the editor was the first of two.
    TMethodOf<> OnDblClick;
    /// Enter is about to leave a cell, and goes down unless the handler says no.
    TMethodOf<bool&> OnEnter;

    bool HasFocus() const;
    /// The view has the focus, but what is typed goes into the editor.
    bool IsComposing() const { return FWord.IsOpen(); }
    /// An event of the view that belongs to a word which an input method composes for the current cell.
    bool HandleComposing(QEvent& event);
    /// A click on the current cell: on its button, on its check box, or one that may open its editor.
    void Click(const TCellClick& click, bool opensAtOnce);
    /// The mouse has made the current row that, or the last one when it was pressed in the empty space below.
    void PressRow(bool wasBelow);
    void PressColumnBelow(int column) { FColumnBelow = column; }
    /// What a double click means: the editor of the current cell, unless that is a check box.
    void DoubleClick();
    /// A key of the view; false when it has nothing to do with editing.
    bool HandleKey(const QKeyEvent& key);
    /// Opens the current cell's editor with a text, as if that had been typed. Nothing where it cannot be edited.
    void TypeText(const QString& text);
    /// Spreadsheets have empty rows below the last one, and what is put there begins a new one. Nothing happens
    /// elsewhere.
    void BeginClickedRow();
    /// Where a row is typed from that a button is about to begin.
    void GoToRowStart();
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
    /// Of the current cell's column.
    QStringList GetTextsOnShow() const;
    void WatchReplacing(const QEvent& event);
    void AskAboutLostText();
    bool BeginWord(const QEvent& event);
    void Place();
    void Edited();
    void Picked();
    void Write(const QVariant& value);
    void SelectRefusedText();
    bool WriteToRecord(const QModelIndex& cell, const QVariant& value);
    void RecordChanged();
    void CurrentCellChanged();
    bool ShowsCheckBox() const;
    bool Toggle();
    bool ClickButton();
    bool GoToNextCell(int step);
    bool BeginRowBelow();
    bool IsInEmptyRow() const;
    bool HasComeByTab() const { return FReached.Cell == FView.GetCurrentCell(); }
    std::optional<int> GetTabStart() const;
    int GetFirstColumn() const;
    bool GoOnByEnter(const QKeyEvent& key);
    bool GoToNextRow(int step, int column, int newRowColumn);
    void LeaveRow(const QKeyEvent& key);
    bool LeaveTypedRow(int column);
    bool BeginRowBehindLast(int column, bool isLast);
    bool InsertRow(void (TDataSet::*insert)());
    bool BeginRow(void (TDataSet::*insert)());
    bool CancelRow();
    bool HoldsNumberOrDate() const;
    bool TypeInto(const QKeyEvent& key);
    void CheckCanModify() const;
    void GoToMarkedStart();
    bool StoreRow();
    bool ExplainUndo() const;
    void PrepareTyping();
    bool BeginTyping(QEvent& input);
    void SeparateFromText(const QEvent& input);
    void GoOnWithText(const QKeyEvent& key);
    bool LeavesTypedText(const QKeyEvent& key) const;
    bool IsTypingOver(const QEvent& event) const;
    bool FilterEditorEvent(QEvent& event);
    bool LeavesKeyToWindow(const QKeyEvent& key);
    bool HandleEditorKey(const QKeyEvent& key);

    TZentGridDBDataController& FData;
    TGridView& FView;
    const TCellPainter& FPainter;
    QObject& FGrid;
    /// Null while no cell is being edited.
    ICellEditor* FEditor = nullptr;
    TComposedWord FWord;
    TReplacedText FReplacedText;
    QModelIndex FCell;
    /// The editor holds a text that the record does not have yet.
    bool FModified = false;
    /// The user is being asked what becomes of it.
    bool FIsAsking = false;
    bool FClickedInside = false;
    /// A single click has opened the editor, and nobody has touched it since.
    bool FIsAsClicked = false;
    /// The editor holds a text that was typed from its beginning.
    bool FIsTypedOver = false;
    /// And not by F2 or a click, behind which spreadsheets leave the arrows to the text.
    bool FIsOpenedByText = false;
    /// The editor holds a text that the field has refused, and no key has followed.
    bool FIsRefused = false;
    /// The last key was an Esc that has closed the editor.
    bool FIsTextDropped = false;
    bool FBeginningEdit = false;
    /// By the last edit of a value. Other commands change values too.
    struct {
        QString Former;
        QString Typed;
    } FReplaced;
    /// Where Tab or Enter has led last within a row.
    struct {
        QModelIndex Cell;
        int FirstColumn = 0;
        /// Otherwise the user has only passed it.
        bool IsFirstTyped = false;
    } FReached;
    /// Where Enter has led downwards.
    QModelIndex FPassedCell;
    /// The same, back in a column that he had only passed.
    QModelIndex FUntypedCell;
    /// The user has it go down.
    bool FIsSpreadsheet = false;
    /// Where Enter would have led, if there had been a next row.
    int FColumnAbove = 0;
    /// The cell to which Up has led back from a new row.
    struct {
        QModelIndex Cell;
        int NewRowColumn = 0;
    } FMended;
    /// The last click has led to the current cell.
    bool FIsClicked = false;
    /// The current row while it is a new one, although its first values may have been stored already.
    struct {
        qint64 Index = -1;
        int RowCount = 0;
    } FNewRow;
    /// The current row after a click below it.
    qint64 FRowAbove = -1;
    /// The column whose empty space was clicked last.
    int FColumnBelow = -1;
};
