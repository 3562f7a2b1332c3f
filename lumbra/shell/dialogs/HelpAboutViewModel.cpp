#include "lumbra/shell/dialogs/HelpAboutViewModel.h"

#include "lumbra/binding/Version.h"
#include "lumbra/core/AppFolders.h"
#include "platform/rtl/Localize.h"

TLumbraHelpAboutViewModel::TLumbraHelpAboutViewModel()
{
    const QString version = GetFileVersionInfo(GetExecutablePath()).FileVersion;
    SetTitle(Localize("Solo Edition"));
    SetVersion(
        Format("%s: %s %s", Localize("Version"), version.isEmpty() ? "5.3 (debug)" : version, Localize("(x86)")));
}
