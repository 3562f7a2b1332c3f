#pragma once

#include "lumbra/ui/grid/GridColumn.h"
#include "platform/data/RecordBuffer.h"
#include "platform/ui/Control.h"

#include <QWidget>

// The controls that show and edit one field of a data source's current record.

class ICellEditor;
class QCheckBox;
class TDataSource;
class TZentLabel;
class TZentRichEdit;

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
    /// As by a key: what is typed next replaces the text.
    void Arrive();

    /// At each change by the user.
    TMethodOf<> OnEdited;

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
    virtual QString GetText() const = 0;
    virtual void SelectText() {}
    /// So that undo stays within one record. Caret and selection stay as they are.
    virtual void ForgetHistory() {}
    /// To be called at each change by the user.
    void Edited();

private:
    class TLink;

    void RecordChanged(const TField* changed);
    void UpdateData();

    std::unique_ptr<TLink> FLink;
    QString FFieldName;
    /// The one that the undo history is of; empty for a new one. It is taken at the first change, because a bookmark of
    /// a view holds all values.
    std::optional<TBookmark> FEditedRecord;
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

protected:
    void ShowContent(const TContent& content) override;
    QString GetText() const override;
    void SelectText() override;
    void ForgetHistory() override;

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
    TZentDBRichEdit(QWidget* parent, int lines);

protected:
    void ShowContent(const TContent& content) override;
    QString GetText() const override;
    void SelectText() override;
    void ForgetHistory() override;

private:
    TZentRichEdit* FMemo;
};

/// Null, and a value that is neither true nor false, show as a third state with their text beside it.
class TZentDBCheckBox : public TZentDBEditor {
    Q_OBJECT
public:
    explicit TZentDBCheckBox(QWidget* parent);

protected:
    void ShowContent(const TContent& content) override;
    QString GetText() const override;

private:
    QCheckBox* FCheckBox;
};

/// A row of buttons that stand for a value, which is not fetched until a handler asks for it.
class TZentDBButtonEdit : public TZentDBEditor {
    Q_OBJECT
public:
    TZentDBButtonEdit(QWidget* parent, const QStringList& captions);

    /// The field, and the index of the button.
    TMethodOf<TField&, int> OnButtonClick;

protected:
    void ShowContent(const TContent& content) override;
    QString GetText() const override { return {}; }

private:
    TZentLabel* FSummary;
};
