#pragma once

#include "lumbra/shell/ShellServices.h"
#include "lumbra/ui/forms/DataSearch.h"
#include "lumbra/ui/forms/DialogForm.h"
#include "lumbra/ui/settings/SettingsInterfaces.h"
#include "lumbra/views/records/EntryHabits.h"
#include "lumbra/views/records/RecordQuestions.h"
#include "platform/data/DataSource.h"

#include <QElapsedTimer>

class QScrollArea;
class TTextKinds;
class TZentDBNavigator;
class TZentGroupBox;
class TZentLabel;

/// The current record of a dataset as a form: a label and an editor for each visible data field, and a navigator.
/// OK posts, and stays open with the user's input when that fails; every other way out cancels the edit.
/// It lives for one Execute. Main thread only.
class TfrmRecordEditor : public TDialogForm {
    Q_OBJECT
public:
    explicit TfrmRecordEditor(TDataSet& dataSet, TTextEnterKey enterKey = tkNextField, TRecordAnswers answers = {});

    /// Begins in that field, unless it is the key. Raises, before anything is shown, for a field of a type that has no
    /// editor.
    void Execute(const QString& fieldName = {});
    /// As the user has answered meanwhile.
    TTextEnterKey GetEnterKey() const { return FEnterKey; }
    const TRecordAnswers& GetAnswers() const { return FAnswers; }
    /// OK has ended it at a record that was typed in it, or at the next.
    bool EndsWithNewRecord() const { return FEndsWithNewRecord; }

protected:
    bool ConfirmDismissal() override;
    bool CloseQuery() override;
    void keyPressEvent(QKeyEvent* event) override;
    bool focusNextPrevChild(bool next) override;
    bool eventFilter(QObject* watched, QEvent* event) override;

private:
    void AddRows();
    void AddRow(const TField& field, const TTextKinds& kinds);
    /// The first one whose field is not passed over.
    void FocusFirstEditor(bool (*isPassedOver)(const TField&));
    void FocusAnew();
    void FocusNearestEditor(int y);
    bool IsClick(const QEvent& event) const;
    void NoteClick(QWidget& clicked);
    bool IsAtNewRecord() const;
    bool IsTypingNewRecord() const;
    void LeaveRecord();
    void RecordDropped();
    void GoToNextField();
    TTextEnterKey EnterKeyIn(const QWidget& field) const;
    bool DoesEnterLeadOn(const QWidget& field);
    void ShowEnterHint();
    void GoToNextRecord();
    void OfferNextRecord();
    void GoBackToLastField();
    bool IsTypedOn(const QKeyEvent& key) const;
    bool ConfirmTypedTexts();
    bool ConfirmLoneText();
    /// Also texts that are still in their editors.
    bool HasChanges() const;
    void NavigatorButtonClick(QObject* sender, int button, bool& act);
    void DataChange();
    void ShowFocusedRow(QWidget* focused);

    TDataSource FDataSource;
    TDataSearch FSearch;
    QScrollArea* FScrollArea;
    TZentGroupBox* FRecordGroupBox;
    TZentLabel* FEnterHint;
    TZentDBNavigator* FNavigator;
    TEntryHabits FHabits;
    TTextEnterKey FEnterKey;
    TRecordAnswers FAnswers;
    TRecordQuestions FQuestions;
    /// To which the user adds lines, whatever Enter does elsewhere.
    const QWidget* FNote = nullptr;
    /// The new record that the grid has handed over isn't stored yet.
    bool FIsBegunInGrid = false;
    /// Enter in the last text of a new record has begun the next one, and the user is still in its first field.
    bool FFollowsText = false;
    bool FEndsWithNewRecord = false;
    /// That was typed last, also if it is stored already.
    qint64 FNewRecord = -1;
    /// The last command was to drop the new record that was being typed.
    bool FDropsNewRecord = false;
    /// The form has selected the text of another record's field, and no key or click has followed.
    bool FIsAsArrived = false;
    /// Tab behind the last value has begun the new record, and no key has followed.
    bool FIsBegunByTab = false;
    /// Of the number that the user gives to each new record, where SQLite could do so.
    QWidget* FNumberEditor = nullptr;
    /// From which a key has led to the buttons.
    QWidget* FLastField = nullptr;
    /// Has led from a field to the next one, or to the buttons.
    QElapsedTimer FSinceEnter;
};

/// Opens the record editor and the three viewers for the shell's commands and the grid's buttons.
class TRecordEditors : public TObject, public IRecordEditors {
    Q_OBJECT
    Q_INTERFACES(IRecordEditors)
public:
    bool EditRecord(TDataSet& dataSet, const QString& fieldName, TLumbraSettings& settings) override;
    void EditText(TField& field) override;
    void EditImage(TField& field) override;
    void EditBlob(TField& field) override;

private:
    TRecordAnswers FAnswers;
};
