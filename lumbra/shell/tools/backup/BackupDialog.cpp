#include "lumbra/shell/tools/backup/BackupDialog.h"

#include "lumbra/schema/WaitCursor.h"
#include "lumbra/schema/items/Identifier.h"
#include "lumbra/shell/common/Breathing.h"
#include "lumbra/shell/tools/DatabaseFiles.h"
#include "lumbra/shell/tools/ToolDialogs.h"
#include "lumbra/sqlite/Database.h"
#include "lumbra/ui/controls/Buttons.h"
#include "lumbra/ui/controls/Edits.h"
#include "lumbra/ui/controls/Labels.h"
#include "lumbra/ui/controls/UxGuide.h"
#include "lumbra/ui/forms/MessageDlg.h"
#include "platform/rtl/Guard.h"
#include "platform/rtl/Localize.h"

#include <QBoxLayout>
#include <QDir>
#include <QScopeGuard>

TfrmBackupDatabase::TfrmBackupDatabase(TDLSQLiteDatabase& database)
    : TDialogForm(Localize("Backup database")), FDatabase(database), FFileName(new TZentEdit(this)),
      FProgressBar(new TZentProgressBar(this)), FProgressText(new TZentLabel({}, this))
{
    const IUxGuide& guide = GetUxGuide();
    auto* saveTo = new TZentLabel(Localize("Save to") + u':', this);
    saveTo->setBuddy(FFileName);
    FFileName->SetName("edFileName");
    FFileName->setMinimumWidth(60 * guide.GetHorzBaseUnits());
    FProgressBar->SetName("pbProgress");
    FProgressText->SetName("lblProgress");

    auto* nameRow = new QHBoxLayout;
    nameRow->setSpacing(guide.GetSpacingRelatedControlsHorz());
    nameRow->addWidget(saveTo);
    nameRow->addWidget(FFileName, 1);
    nameRow->addWidget(CreateBrowseButton(this, {this, &TfrmBackupDatabase::ChooseFileName}));
    Content().setSpacing(guide.GetSpacingRelatedControlsVert());
    Content().addLayout(nameRow);
    Content().addWidget(FProgressBar);
    Content().addWidget(FProgressText);
    FStart = AddStartButton(*this, {this, &TfrmBackupDatabase::StartOrCancel});
    FStart->SetDefault(true);
    FClose = AddCloseButton(*this);

    FOpenDialog->SetIsSaveDialog(true);
    FFileName->OnChange = {this, [this](QObject*) {
                               // "Backup complete!" is said of one file, and must not stay beside another name.
                               if (!IsRunning())
                                   Begin();
                           }};
    ConnectGuarded(FFileName, &QLineEdit::editingFinished, this, [this] { CompleteFileName(); });
    FFileName->setFocus();
    Begin();
}

TfrmBackupDatabase::~TfrmBackupDatabase()
{
    // The edit loses the focus when the window goes, which is after the members have gone.
    FFileName->disconnect(this);
}

QString TfrmBackupDatabase::GetFileName() const
{
    return FFileName->text();
}

void TfrmBackupDatabase::SetState(TState value)
{
    FState = value;
    FStart->SetCaption(Localize(IsRunning() ? "Cancel" : "Start"));
    FStart->setEnabled(IsRunning() || (value == TState::Idle && !GetFileName().isEmpty()));
    FClose->setEnabled(!IsRunning());
}

void TfrmBackupDatabase::Begin()
{
    FProgressBar->setValue(0);
    FProgressText->clear();
    SetState(TState::Idle);
}

void TfrmBackupDatabase::CompleteFileName()
{
    QString name = GetFileName();
    if (name.isEmpty())
        return;
    const QString folder = FOpenDialog->GetInitialDir();
    const QDir base = folder.isEmpty() ? QFileInfo(FDatabase.GetFileName()).dir() : QDir(folder);
    // Not absoluteFilePath: to Qt a name that begins with ":" is absolute, and to SQLite it may be no file.
    if (!name.startsWith(u'/'))
        name.prepend(base.absolutePath() + u'/');
    FFileName->setText(FOpenDialog->WithDefaultExt(name));
}

void TfrmBackupDatabase::ChooseFileName(QObject*)
{
    if (!FOpenDialog->GetFileName().isEmpty())
        FOpenDialog->SetInitialDir(QFileInfo(FOpenDialog->GetFileName()).absolutePath());
    if (FOpenDialog->Execute())
        FFileName->setText(FOpenDialog->GetFileName());
}

void TfrmBackupDatabase::StartOrCancel(QObject*)
{
    if (FState != TState::Idle)
        return SetState(TState::Cancelling);
    CompleteFileName();
    const QString fileName = GetFileName();
    if (QFileInfo::exists(fileName))
        throw Exception(Localize("File %s already exists.", fileName));
    // SQLite would take the backup for a journal, and delete it.
    if (BelongsToDatabase(fileName, FDatabase.GetFileName()))
        throw Exception(Localize("File %s belongs to an open database.", fileName));
    if (!FDatabase.GetEncryptionKeys(MainSchemaName).isEmpty()) {
        ShowMessageDlg(Localize("Cannot backup encrypted database."), mtWarning);
        return;
    }
    RunBackup(fileName);
    if (FState != TState::Complete)
        ShowMessageDlg(Localize("Backup operation was canceled."), mtInformation);
}

void TfrmBackupDatabase::RunBackup(const QString& fileName)
{
    const TWaitCursor cursor;
    SetState(TState::Running);
    auto undoUnlessComplete = qScopeGuard([&] {
        RemoveDatabaseFiles(fileName);
        Begin();
    });
    TBreathing breathing(FStart);
    const int result = FDatabase.Backup(fileName, [&](int remaining, int pageCount, bool& cancel) {
        if (breathing.IsDue())
            ShowProgress(remaining, pageCount);
        breathing.Breathe();
        cancel = FState == TState::Cancelling;
    });
    if (FState == TState::Cancelling)
        return;
    if (result != SQLITE_OK)
        throw Exception(Localize("Could not write the backup %s: %s", fileName,
                                 FDatabase.GetSQLite3Driver()->sqlite3drv_get_error_msg(nullptr, result)));
    undoUnlessComplete.dismiss();
    FProgressBar->setValue(FProgressBar->maximum());
    FProgressText->setText(Localize("Backup complete!"));
    SetState(TState::Complete);
    FClose->setFocus();
}

void TfrmBackupDatabase::ShowProgress(int remaining, int pageCount)
{
    // A maximum of 0 would turn the bar into one that only shows activity.
    FProgressBar->setMaximum(std::max(pageCount, 1));
    FProgressBar->setValue(pageCount - remaining);
    FProgressText->setText(Localize("Copying %d/%d pages...", pageCount - remaining, pageCount));
}
