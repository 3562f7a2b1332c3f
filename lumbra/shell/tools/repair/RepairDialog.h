#pragma once

#include "lumbra/ui/forms/DialogForm.h"

class TDLSQLiteDatabaseExt;
class TZentEdit;
class TZentMemo;
class TZentRadioButton;

/// Chooses where a repair goes, runs it and shows its log. A failure is added to the log, and then reaches the
/// program's exception handler. The connection outlives the dialog, and is closed for a while by a repair in place.
class TfrmRepair : public TDialogForm {
    Q_OBJECT
public:
    explicit TfrmRepair(TDLSQLiteDatabaseExt& database);

    /// See TSQLiteRepair.
    TNotifyEvent BeforeRepair, AfterRepair;
    /// Whether another connection of the program has the file, which then must not be overwritten.
    std::function<bool(const QString& fileName)> IsFileInUse;

private:
    QWidget* CreateDestinationBox();
    QWidget* CreateLogBox();
    void UpdateControls(QObject* sender);
    void ChooseFileName(QObject* sender);
    void Start(QObject* sender);
    /// False when the user wants to keep the file that is there. A file of an open database raises.
    bool MayReplace(const QString& fileName) const;
    void Repair(const QString& destFileName);

    TDLSQLiteDatabaseExt& FDatabase;
    TZentRadioButton* FSameFile = nullptr;
    TZentRadioButton* FNewFile = nullptr;
    TZentEdit* FFileName = nullptr;
    TZentButton* FBrowse = nullptr;
    TZentMemo* FLog = nullptr;
    TZentButton* FStart = nullptr;
};
