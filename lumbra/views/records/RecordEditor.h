#pragma once

#include "lumbra/shell/ShellServices.h"
#include "lumbra/ui/forms/DialogForm.h"
#include "platform/data/DataSource.h"

class QScrollArea;
class TZentDBEditor;
class TZentDBNavigator;
class TZentGroupBox;

/// The current record of a dataset as a form: a label and an editor for each visible data field, and a navigator.
/// OK posts, and stays open with the user's input when that fails; every other way out cancels the edit.
/// It lives for one Execute. Main thread only.
class TfrmRecordEditor : public TDialogForm {
    Q_OBJECT
public:
    explicit TfrmRecordEditor(TDataSet& dataSet);

    /// Raises, before anything is shown, for a field of a type that has no editor.
    void Execute();

protected:
    bool CloseQuery() override;
    void keyPressEvent(QKeyEvent* event) override;
    bool focusNextPrevChild(bool next) override;

private:
    void AddRow(const TField& field);
    QList<TZentDBEditor*> GetTabFields() const;
    void ArriveInFirstField();
    void ArriveInRecord();
    void GoToNextRecord();
    void DataChange();
    void ShowFocusedRow();
    bool ConfirmTakingBack(TDataSet& dataSet) const;

    TDataSource FDataSource;
    QScrollArea* FScrollArea;
    TZentGroupBox* FRecordGroupBox;
    TZentDBNavigator* FNavigator;
    /// The new record that the grid has handed over isn't stored yet, and Cancel would drop more than was typed here.
    bool FIsBegunInGrid = false;
};

/// Opens the record editor and the three viewers for the shell's commands and the grid's buttons.
class TRecordEditors : public TObject, public IRecordEditors {
    Q_OBJECT
    Q_INTERFACES(IRecordEditors)
public:
    void EditRecord(TDataSet& dataSet) override;
    void EditText(TField& field) override;
    void EditImage(TField& field) override;
    void EditBlob(TField& field) override;
};
