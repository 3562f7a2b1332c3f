#pragma once

#include "lumbra/ui/forms/DialogForm.h"
#include "lumbra/ui/forms/DialogServices.h"

class TDLSQLiteDatabase;
class TZentEdit;
class TZentLabel;
class TZentProgressBar;

/// Makes one copy of an open database, which stays in use meanwhile. A copy that was cancelled or has failed leaves
/// no file, and its failure reaches the program's exception handler. The connection outlives the dialog.
class TfrmBackupDatabase : public TDialogForm {
    Q_OBJECT
public:
    explicit TfrmBackupDatabase(TDLSQLiteDatabase& database);
    ~TfrmBackupDatabase() override;

    /// For the owner to set up. A name without a folder means one in its initial folder, and one without an extension
    /// gets the default one.
    IOpenDialog& OpenDialog() const { return *FOpenDialog; }
    QString GetFileName() const;

private:
    enum class TState { Idle, Running, Cancelling, Complete };

    bool IsRunning() const { return FState == TState::Running || FState == TState::Cancelling; }
    void SetState(TState value);
    void Begin();
    void CompleteFileName();
    void ChooseFileName(QObject* sender);
    void StartOrCancel(QObject* sender);
    void RunBackup(const QString& fileName);
    void ShowProgress(int remaining, int pageCount);

    TDLSQLiteDatabase& FDatabase;
    std::shared_ptr<IOpenDialog> FOpenDialog = GetOpenDialog();
    TState FState = TState::Idle;
    TZentEdit* FFileName;
    TZentProgressBar* FProgressBar;
    TZentLabel* FProgressText;
    TZentButton* FStart = nullptr;
    TZentButton* FClose = nullptr;
};
