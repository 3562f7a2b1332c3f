#include "lumbra/shell/updates/UpdateCommand.h"

#include "lumbra/core/AppFolders.h"
#include "lumbra/shell/MainViewModel.h"
#include "lumbra/shell/common/Installation.h"
#include "lumbra/ui/settings/Settings.h"
#include "platform/rtl/Guard.h"

#include <QDir>

namespace {

constexpr auto LastCheckKey = "LastUpdateCheck";

TUpdateInfo ReadUpdateInfo()
{
    const QString versionUrl = GetAddress("UpdateVersion");
    const QString homePage = GetAddress("HomePage");
    const QString keyFile = GetAddress("UpdateKeyFile");
    return {.CompanyName = "Norrow Software",
            .ProductName = "Lumbra Solo (x86)",
            .UrlHomePage = homePage.isEmpty() ? versionUrl : homePage,
            .UrlVersion = versionUrl,
            .UrlInstaller = GetAddress("UpdateInstaller"),
            .UrlMD5 = GetAddress("UpdateMD5"),
            .PublicKeyFile = keyFile.isEmpty() ? keyFile : QDir(GetProgramFolder()).filePath(keyFile)};
}

} // namespace

TUpdateCommand::TUpdateCommand(TLumbraMainViewModel& main) : TCommandGroup(main), FInfo(ReadUpdateInfo())
{
    FCheck.LastVersionCheckTime = TryStrToDateTime(main.Settings().GetValues(LastCheckKey)).value_or(0);
    if (FInfo.UrlVersion.isEmpty() || FInfo.UrlInstaller.isEmpty())
        return;
    Answer("acCheckForNewVersion", [this] { FCheck.CheckForUpdates(TCheckMode::Asked, FInfo); });
    FAsync->DoLater({this, &TUpdateCommand::ScheduledUpdateCheck});
}

TUpdateCommand::~TUpdateCommand()
{
    if (FCheck.LastVersionCheckTime > 0)
        Guard([this] {
            FMain.Settings().SetValues(LastCheckKey, ToQDateTime(FCheck.LastVersionCheckTime).toString(Qt::ISODate));
        });
}

void TUpdateCommand::ScheduledUpdateCheck()
{
    const int days = FMain.Settings().GetCheckUpdateDays();
    if (days != 0 && Now() - FCheck.LastVersionCheckTime > days)
        FCheck.CheckForUpdates(TCheckMode::Silent, FInfo);
}
