#include "lumbra/shell/common/Installation.h"

#include "lumbra/core/AppFolders.h"
#include "platform/rtl/IniFile.h"

#include <QFileInfo>

QString GetAddress(const QString& key, const QString& fallback)
{
    return TIniFile(GetProgramIniFileName()).ReadString("Addresses", key, fallback);
}

QString FindInstalledFile(const QString& relativePath)
{
    for (const QString& folder : {GetCommonDataFolder(), GetProgramFolder()}) {
        if (QFileInfo::exists(folder + relativePath))
            return folder + relativePath;
    }
    return {};
}
