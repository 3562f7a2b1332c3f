#include "lumbra/shell/run/IncomingFiles.h"

#include "lumbra/shell/MainViewModel.h"
#include "lumbra/shell/common/Files.h"
#include "lumbra/shell/databases/DatabaseOpener.h"
#include "lumbra/shell/run/Splash.h"
#include "lumbra/shell/tabs/Tabs.h"
#include "lumbra/ui/forms/MessageDlg.h"
#include "lumbra/ui/settings/Settings.h"
#include "platform/rtl/Guard.h"
#include "platform/rtl/Localize.h"
#include "platform/rtl/Text.h"
#include "platform/ui/WindowMessages.h"

#include <QCoreApplication>
#include <QFileInfo>

namespace {

constexpr std::chrono::milliseconds RetryDelay(100);

} // namespace

TIncomingFiles::TIncomingFiles(TLumbraMainViewModel& main) : FMain(main)
{
    if (main.Settings().GetSingleInstance()) {
        FOneInstance = std::make_unique<TOneInstance>();
        FOneInstance->OnInstanceStarted = {this,
                                           [this](QObject*, const QStringList& files) { OpenCommandLineFiles(files); }};
        FOneInstance->UseHaltToExit = true;
        FOneInstance->Init();
    }
    DisplaySplash();
}

void TIncomingFiles::OpenCommandLine()
{
    FRestored = true;
    OpenCommandLineFiles(QCoreApplication::arguments().mid(1));
}

void TIncomingFiles::OpenCommandLineFiles(const QStringList& files)
{
    if (files.size() == 1 && QFileInfo(files.first()).isFile())
        Guard([&] { OpenWhenFree(files.first()); });
}

void TIncomingFiles::DropFile(const QString& fileName, Qt::KeyboardModifiers modifiers)
{
    if (IsSQLScriptFile(fileName))
        return FMain.Tabs().OpenSQLScriptFile(fileName);
    if (!IsDatabaseFile(fileName))
        return;
    if (modifiers.testFlag(Qt::ShiftModifier) && FMain.CurrentDatabase())
        FMain.Opener().AttachDatabaseFile(*FMain.CurrentDatabase(), fileName);
    else
        OpenWhenFree(fileName);
}

void TIncomingFiles::OpenRecentDatabase(const QString& fileName)
{
    if (IsMemoryDatabase(fileName) || QFileInfo::exists(fileName))
        OpenWhenFree(fileName);
    else
        ShowMessageDlg(Localize("File not found") + ":" + CrLf + CrLf + fileName, mtWarning);
}

void TIncomingFiles::OpenWhenFree(const QString& fileName)
{
    if (IsFree())
        return FMain.Opener().OpenDatabaseFile(fileName);
    FWaiting.append(fileName);
    OpenWaitingFiles();
}

void TIncomingFiles::OpenWaitingFiles()
{
    while (!FWaiting.isEmpty() && IsFree())
        Guard([this] { FMain.Opener().OpenDatabaseFile(FWaiting.takeFirst()); });
    if (!FWaiting.isEmpty())
        FAsync->DoAfter({this, &TIncomingFiles::OpenWaitingFiles}, RetryDelay, toIfNotQueued);
}

bool TIncomingFiles::IsFree() const
{
    return FRestored && !FMain.GetDesignModified() && !IsInsideCommand();
}
