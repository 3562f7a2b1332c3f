#include "lumbra/shell/common/Installation.h"

#include "lumbra/core/AppFolders.h"
#include "platform/rtl/IniFile.h"
#include "platform/rtl/Streams.h"

#include <QDir>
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

QString WritableCopyOf(const QString& installedFile)
{
    const QFileInfo installed(installedFile);
    // Root could write it, but would change a file that belongs to the package.
    if (installed.isWritable() && QFileInfo(installed.path()).isWritable() && !installedFile.startsWith(u"/usr/"))
        return installedFile;
    const QString copy = GetUserDataFolder() + installed.fileName();
    if (!QFileInfo::exists(copy)) {
        QDir().mkpath(GetUserDataFolder());
        WriteFileBytes(copy, ReadFileBytes(installedFile));
    }
    return copy;
}
