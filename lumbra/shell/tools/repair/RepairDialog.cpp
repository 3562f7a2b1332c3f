#include "lumbra/shell/tools/repair/RepairDialog.h"

#include "lumbra/schema/WaitCursor.h"
#include "lumbra/schema/items/Identifier.h"
#include "lumbra/shell/common/Breathing.h"
#include "lumbra/shell/common/Files.h"
#include "lumbra/shell/tools/DatabaseFiles.h"
#include "lumbra/shell/tools/ToolDialogs.h"
#include "lumbra/shell/tools/repair/Repair.h"
#include "lumbra/sqlite/DatabaseExt.h"
#include "lumbra/ui/controls/Buttons.h"
#include "lumbra/ui/controls/Containers.h"
#include "lumbra/ui/controls/Edits.h"
#include "lumbra/ui/controls/UxGuide.h"
#include "lumbra/ui/forms/DialogServices.h"
#include "lumbra/ui/forms/MessageDlg.h"
#include "platform/rtl/Localize.h"

#include <QDir>
#include <QGridLayout>

namespace {

/// "shop.db" gives "shop_repaired.db".
QString ProposeFileName(const QString& fileName)
{
    const qsizetype extension = QFileInfo(fileName).suffix().size();
    return QString(fileName).insert(fileName.size() - (extension > 0 ? extension + 1 : 0), "_repaired");
}

} // namespace

TfrmRepair::TfrmRepair(TDLSQLiteDatabaseExt& database) : TDialogForm(Localize("Repair database")), FDatabase(database)
{
    const IUxGuide& guide = GetUxGuide();
    SetFrame(TFormFrame::Sizeable);
    SetPosition(TFormPosition::MainFormCenter);
    setMinimumSize(90 * guide.GetHorzBaseUnits(), 33 * guide.GetVertBaseUnits());

    Content().addWidget(CreateDestinationBox());
    Content().addWidget(CreateLogBox(), 1);
    FStart = AddStartButton(*this, {this, &TfrmRepair::Start});
    AddCloseButton(*this)->SetDefault(true);
    FStart->setFocus();

    FSameFile->OnClick = FNewFile->OnClick = FFileName->OnChange = {this, &TfrmRepair::UpdateControls};
    FFileName->setText(ProposeFileName(database.GetFileName()));
}

QWidget* TfrmRepair::CreateDestinationBox()
{
    auto* box = new TZentGroupBox(Localize("Destination"), this);
    FSameFile = new TZentRadioButton(Localize("Same file"), box);
    FSameFile->SetName("rbSameDatabase");
    FNewFile = new TZentRadioButton(Localize("New file") + u':', box);
    FNewFile->SetName("rbNewDatabase");
    FNewFile->setChecked(true);
    FFileName = new TZentEdit(box);
    FFileName->SetName("edFileName");
    FBrowse = CreateBrowseButton(box, {this, &TfrmRepair::ChooseFileName});

    auto* rows = new QGridLayout(box);
    rows->setSpacing(GetUxGuide().GetSpacingSmallestSpaceBetweenControlsVert());
    rows->addWidget(FSameFile, 0, 0);
    rows->addWidget(FNewFile, 1, 0);
    rows->addWidget(FFileName, 1, 1);
    rows->addWidget(FBrowse, 1, 2);
    return box;
}

QWidget* TfrmRepair::CreateLogBox()
{
    auto* box = new TZentGroupBox(u' ' + Localize("Log") + u' ', this);
    FLog = new TZentMemo(box);
    FLog->SetName("mmoLog");
    FLog->setReadOnly(true);
    (new QVBoxLayout(box))->addWidget(FLog);
    return box;
}

void TfrmRepair::UpdateControls(QObject*)
{
    const bool toNewFile = FNewFile->isChecked();
    const QString fileName = FFileName->text();
    FStart->setEnabled(!toNewFile || (!fileName.isEmpty() && fileName != FDatabase.GetFileName()));
    FFileName->setEnabled(toNewFile);
    FBrowse->setEnabled(toNewFile);
}

void TfrmRepair::ChooseFileName(QObject*)
{
    const std::shared_ptr<IOpenDialog> dialog = GetOpenDialog();
    dialog->SetIsSaveDialog(true);
    dialog->SetFileName(FFileName->text());
    dialog->SetInitialDir(QFileInfo(FDatabase.GetFileName()).absolutePath());
    dialog->SetFilter(BuildDatabaseFileFilter());
    dialog->SetOptions({});
    if (dialog->Execute())
        FFileName->setText(dialog->GetFileName());
}

void TfrmRepair::Start(QObject*)
{
    try {
        // A bare name means a file beside the database, and never one of SQLite's special names.
        const QString destination = QFileInfo(FDatabase.GetFileName()).dir().absoluteFilePath(FFileName->text());
        if (FSameFile->isChecked() || MayReplace(destination))
            Repair(destination);
    } catch (const Exception& failure) {
        FLog->appendPlainText(failure.Message());
        throw;
    }
}

bool TfrmRepair::MayReplace(const QString& fileName) const
{
    if (BelongsToDatabase(fileName, FDatabase.GetFileName()) || (IsFileInUse && IsFileInUse(fileName)))
        throw Exception(Localize("File %s belongs to an open database.", fileName));
    return !QFileInfo::exists(fileName) ||
           ShowMessageDlg(Localize("Overwrite existing file?"), mtWarning, mbYes | mbNo) == mrYes;
}

void TfrmRepair::Repair(const QString& destFileName)
{
    const TWaitCursor cursor;
    const TDateTime start = Now();
    TBreathing breathing;
    TSQLiteRepair repair;
    repair.PreserveRowID = true;
    repair.BeforeRepair = BeforeRepair;
    repair.AfterRepair = AfterRepair;
    repair.Callback = [&](const QString& line) {
        FLog->appendPlainText(line);
        breathing.Breathe();
    };
    const TRawFileOptions options{.Driver = FDatabase.GetSQLite3Driver(),
                                  .Key = FDatabase.GetEncryptionKeys(MainSchemaName),
                                  .GenericCollations = FDatabase.GetAutoInstallGenericCollations(),
                                  .Extensions = ExtrasOf(FDatabase).Extensions,
                                  .OnProgress = [&] { breathing.Breathe(); }};
    repair.SQLiteRepair(options, FDatabase.GetFileName(), destFileName,
                        FSameFile->isChecked() ? TRepairPlace::InPlace : TRepairPlace::NewFile);
    FLog->appendPlainText(Localize("Total time") + ": " + FormatDateTime("hh:mm:ss.zzz", Now() - start));
}
