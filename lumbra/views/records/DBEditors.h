#pragma once

#include "lumbra/ui/grid/GridColumn.h"
#include "lumbra/views/records/TextKinds.h"
#include "platform/ui/Control.h"

#include <QWidget>

// The controls that show and edit one field of a data source's current record.

class ICellEditor;
class QCheckBox;
class QKeyEvent;
class TDataSource;
class TFieldMemo;
class TZentLabel;

/// The key types a character.
bool IsText(const QKeyEvent& key);
/// Behind a dialog the editor's window becomes active only later, and says no more that the focus came with Tab.
void TellArrival(QWidget& editor);
/// What is typed next replaces the field's value, or is added to it, also if it has the focus already.
void ArriveAt(QWidget& editor);

/// What all of them do: show the value as it is stored, begin editing the record at the user's first change, and
/// write the field only after such a change. The field is found by its name, so it may be made anew meanwhile.
/// Its parent owns it. Main thread only.
class TZentDBEditor : public TControl<QWidget> {
    Q_OBJECT
public:
    ~TZentDBEditor() override;

    void Bind(TDataSource& dataSource, const QString& fieldName);
    /// Null while the dataset is closed.
    TField* GetField() const;
    /// The record gets it only when it is posted.
    bool HasTypedText() const { return FModified && GetText() != FShownText; }
    /// The one that stands in the record, as it is edited.
    const QString& GetFormerText() const { return FShownText; }
    void DropTypedText();
    virtual QString GetText() const = 0;

protected:
    /// What an editor is to show.
    struct TContent {
        QString Text;
        /// Stands in for Null and for bytes.
        QString Placeholder;
        bool ReadOnly = true;
    };

    explicit TZentDBEditor(QWidget* parent);

    /// The control fills the editor and takes its focus.
    void SetControl(QWidget& control);
    virtual void ShowContent(const TContent& content) = 0;
    /// To be called at each change by the user.
    void Edited();

private:
    class TLink;

    void RecordChanged(const TField* changed);
    void UpdateData();

    std::unique_ptr<TLink> FLink;
    QString FFieldName;
    QString FShownText;
    /// The control holds a text that the record does not have yet.
    bool FModified = false;
    bool FShowing = false;
};

/// One line, as the grid's cells edit it.
class TZentDBTextEdit : public TZentDBEditor {
    Q_OBJECT
public:
    explicit TZentDBTextEdit(QWidget* parent, TEditorKind kind = TEditorKind::Text);

    QString GetText() const override;

protected:
    void ShowContent(const TContent& content) override;

private:
    ICellEditor* FEditor;
};

/// A time is typed as the text that it is stored as.
using TZentDBTimeEdit = TZentDBTextEdit;

/// With a calculator.
class TZentDBCurrencyEdit : public TZentDBTextEdit {
    Q_OBJECT
public:
    explicit TZentDBCurrencyEdit(QWidget* parent) : TZentDBTextEdit(parent, TEditorKind::Calculator) {}
};

/// With a calendar; the kind is Date or DateTime.
class TZentDBDateEdit : public TZentDBTextEdit {
    Q_OBJECT
public:
    TZentDBDateEdit(QWidget* parent, TEditorKind kind) : TZentDBTextEdit(parent, kind) {}
};

/// A text with its line breaks and links.
class TZentDBRichEdit : public TZentDBEditor {
    Q_OBJECT
public:
    TZentDBRichEdit(QWidget* parent, TTextKind kind);

    /// Enter may begin another one.
    bool TakesLines() const;
    /// By the other records too, where this one's text is short.
    bool HasNote() const;
    /// The same, or a short one.
    bool HasRemark() const;
    /// The user has set the cursor in the text, and typed nothing since.
    bool HasSetCursor() const;
    bool IsEmpty() const;
    /// What is typed next is added to the text.
    void GoBehindText();
    /// Which was typed there, although nothing in the text asks for that. Empty for none.
    QString GetAddedWord() const;
    void ReplaceText(const QString& text);

    QString GetText() const override;

protected:
    void ShowContent(const TContent& content) override;

private:
    TFieldMemo* FMemo;
};

/// Null, and a value that is neither true nor false, show as a third state with their text beside it.
class TZentDBCheckBox : public TZentDBEditor {
    Q_OBJECT
public:
    explicit TZentDBCheckBox(QWidget* parent);

    QString GetText() const override;

protected:
    void ShowContent(const TContent& content) override;

private:
    void Choose(Qt::CheckState state);
    void TypeText(const QString& text);

    QCheckBox* FCheckBox;
    /// Before a digit was typed.
    Qt::CheckState FFormerState = Qt::Unchecked;
};

/// A row of buttons that stand for a value, which is not fetched until a handler asks for it.
class TZentDBButtonEdit : public TZentDBEditor {
    Q_OBJECT
public:
    TZentDBButtonEdit(QWidget* parent, const QStringList& captions);

    /// The field, and the index of the button.
    TMethodOf<TField&, int> OnButtonClick;

    QString GetText() const override { return {}; }

protected:
    void ShowContent(const TContent& content) override;

private:
    TZentLabel* FSummary;
};
