#pragma once

#include "lumbra/shell/ShellServices.h"
#include "lumbra/ui/forms/DataSearch.h"
#include "lumbra/ui/forms/DialogForm.h"
#include "platform/data/DataSource.h"

class QScrollArea;
class TRecordSet;
class TZentDBNavigator;
class TZentGroupBox;
class TZentLabel;

/// The current record of a dataset as a form: a label and an editor for each visible data field, and a navigator.
/// OK posts, and stays open with the user's input when that fails; every other way out cancels the edit.
/// It lives for one Execute. Main thread only.
class TfrmRecordEditor : public TDialogForm {
    Q_OBJECT
public:
    /// How the user goes from field to field. Nobody knows before he has left the first one, and one Enter is no habit.
    enum class TWay { Unknown, OneEnter, Enter, Tab, Mouse };

    explicit TfrmRecordEditor(TDataSet& dataSet, TWay way = TWay::Unknown);

    /// Begins in that field, unless it is the key. Raises, before anything is shown, for a field of a type that has no
    /// editor.
    void Execute(const QString& fieldName = {});
    TWay GetWay() const { return FWay; }

protected:
    bool ConfirmDismissal() override;
    bool CloseQuery() override;
    void keyPressEvent(QKeyEvent* event) override;
    bool focusNextPrevChild(bool next) override;
    bool eventFilter(QObject* watched, QEvent* event) override;

private:
    void AddRows();
    void AddRow(const TField& field, const TRecordSet& table);
    /// The first one whose field is not passed over.
    void FocusFirstEditor(bool (*isPassedOver)(const TField&));
    void FocusAnew();
    void FocusNearestEditor(int y);
    bool IsClick(const QEvent& event) const;
    void NoteClick(QWidget& field);
    void GoToNextField();
    bool GoToField(bool next);
    bool IsStoredNote(const QObject& editor) const;
    bool DoesEnterLeadOn(const QWidget& field) const;
    void ShowEnterHint();
    void GoToNextRecord();
    void OfferNextRecord();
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
    TWay FWay;
    bool FTabEndsRecord = false;
    /// Where the user has begun to type in the record, or in the last one that he has changed.
    QWidget* FFirstField = nullptr;
    bool FHasTyped = false;
    /// He has added to the text that stood there.
    bool FAddsText = false;
};

/// Opens the record editor and the three viewers for the shell's commands and the grid's buttons.
class TRecordEditors : public TObject, public IRecordEditors {
    Q_OBJECT
    Q_INTERFACES(IRecordEditors)
public:
    void EditRecord(TDataSet& dataSet, const QString& fieldName) override;
    void EditText(TField& field) override;
    void EditImage(TField& field) override;
    void EditBlob(TField& field) override;

private:
    /// Whoever has typed new records with Enter goes on so when he corrects one.
    TfrmRecordEditor::TWay FWay = TfrmRecordEditor::TWay::Unknown;
};
