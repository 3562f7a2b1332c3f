#include "lumbra/shell/run/ProgramRun.h"

#include "lumbra/core/AppFolders.h"
#include "lumbra/shell/MainViewModel.h"
#include "lumbra/shell/databases/Confirmations.h"
#include "lumbra/shell/databases/Extensions.h"
#include "lumbra/shell/databases/TypedRows.h"
#include "lumbra/shell/run/RememberedDatabases.h"
#include "lumbra/shell/sql/SQLViewModel.h"
#include "lumbra/shell/tabs/Tabs.h"
#include "lumbra/ui/forms/MessageDlg.h"
#include "lumbra/ui/settings/Settings.h"
#include "platform/rtl/Guard.h"
#include "platform/rtl/Localize.h"

#include <QFileInfo>
#include <QLockFile>

#include <algorithm>

namespace {

/// Where a text's own file is taken, or the user doesn't want it replaced, the text becomes an untitled script.
void SaveForNextRun(TLumbraSQLViewModel* tab)
{
    const bool isUntitled = tab->GetFileName().isEmpty();
    if (isUntitled || (!tab->GetSaved() && (tab->IsFileTaken() || !tab->Save())))
        tab->SaveUntitled();
}

bool ConfirmLosingDesign()
{
    return ShowMessageDlg(Localize("The design has changes that were not applied. Exit anyway?"), mtWarning,
                          mbYes | mbNo) == mrYes;
}

} // namespace

void TProgramRun::Restore()
{
    FMain.Extensions().LoadAutoExtensions();
    ReopenScriptFiles();
    if (FMain.Settings().GetRememberOpenDatabases())
        RestoreDbCache(FMain);
    FRestored = true;
}

void TProgramRun::ReopenScriptFiles()
{
    // Untitled scripts that the list lacks were left by another program that ran at the same time.
    QStringList files = FMain.Settings().GetSQLFiles()->Lines() + ListUntitledScripts();
    files.removeDuplicates();
    for (const QString& file : std::as_const(files)) {
        if (QFileInfo::exists(file))
            Guard([&] { FMain.Tabs().GetEmptySQLTab().Open(file); });
    }
}

bool TProgramRun::ConfirmClose()
{
    if (!FIsUnasked && !ConfirmLosses())
        return false;
    if (FRestored)
        RememberScriptFiles();
    return true;
}

bool TProgramRun::ConfirmLosses()
{
    return !(FMain.GetDesignModified() && !ConfirmLosingDesign()) &&
           ConfirmDisconnect(*FMain.GetViewModels(), AllOf(*FMain.GetMetadataList())) && ConfirmUnsavedScripts();
}

void TProgramRun::SaveScriptsUnasked()
{
    // Several programs may show the same script. Those that end together, as at a logout, would each find its file
    // unchanged, and the last one would replace what was typed in the others. If one of them hangs, half of the
    // time is left for the typed rows, which may have to wait for each other too.
    QLockFile turn(GetUserDataFolder() + "Scripts.lock");
    turn.tryLock(int(FPatience->remainingTime() / 2));
    for (TLumbraSQLViewModel* tab : FMain.Tabs().SQLTabs())
        Guard([&] { tab->SaveUnasked(FMain.Settings().GetAutoSaveFiles()); });
}

void TProgramRun::PrepareUnaskedEnd()
{
    // Other programs end at the same time, and let go of their files. The desktop waits only for a few seconds.
    if (!FPatience)
        FPatience = std::chrono::seconds(2);
    SaveScriptsUnasked();
    for (const TDLSQLiteMetadata* metadata : *FMain.GetMetadataList())
        metadata->GetDatabase()->Interrupt();
    StoreRowsUnasked(*FMain.GetViewModels(), AllOf(*FMain.GetMetadataList()), *FPatience);
}

void TProgramRun::EndUnasked()
{
    FIsUnasked = true;
    PrepareUnaskedEnd();
    DropUnfinishedWork(*FMain.GetViewModels(), AllOf(*FMain.GetMetadataList()));
}

bool TProgramRun::ConfirmUnsavedScripts()
{
    const QList<TLumbraSQLViewModel*> tabs = FMain.Tabs().SQLTabs();
    TKeepOrDrop answer = TKeepOrDrop::Keep;
    if (!FMain.Settings().GetAutoSaveFiles() && !std::ranges::all_of(tabs, &TLumbraSQLViewModel::GetSaved))
        answer = AskKeepOrDrop(Localize("Unsaved files"), Localize("Save all modified files?"), Localize("Save"),
                               Localize("Discard"));
    if (answer == TKeepOrDrop::Keep)
        std::ranges::for_each(tabs, SaveForNextRun);
    return answer != TKeepOrDrop::Cancel;
}

void TProgramRun::RememberScriptFiles()
{
    QStringList files;
    for (const TLumbraSQLViewModel* tab : FMain.Tabs().SQLTabs()) {
        if (QFileInfo::exists(tab->GetStoredFileName()))
            files.append(tab->GetStoredFileName());
    }
    FMain.Settings().GetSQLFiles()->SetLines(files);
}

void TProgramRun::Remember()
{
    if (!std::exchange(FRestored, false))
        return;
    if (FMain.Settings().GetRememberOpenDatabases())
        SaveDbCache(FMain);
    FMain.Extensions().SaveAutoExtensions();
}
