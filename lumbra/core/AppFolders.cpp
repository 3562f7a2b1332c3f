#include "lumbra/core/AppFolders.h"

#include "platform/rtl/Exceptions.h"
#include "platform/rtl/IniFile.h"

#include <QFileInfo>
#include <QStandardPaths>

namespace {

bool PortableMode = false;

QString WithFinalSlash(const QString& folder)
{
    return folder.endsWith(u'/') ? folder : folder + u'/';
}

QString ReadExecutablePath()
{
    const QString path = QFileInfo("/proc/self/exe").symLinkTarget();
    if (path.isEmpty())
        throw Exception("Cannot find the program's own file: /proc/self/exe is not readable");
    return path;
}

} // namespace

QString TAppFolders::GetCommonDataPath() const
{
    return IsPortable() ? GetProgramFolder() : "/usr/local/share/" + GetAppDir();
}

QString TAppFolders::GetUserDataPath() const
{
    if (IsPortable())
        return GetProgramFolder();
    return WithFinalSlash(QStandardPaths::writableLocation(QStandardPaths::GenericDataLocation)) + GetAppDir();
}

bool TLumbraAppFolders::IsPortable() const
{
    return PortableMode;
}

QString TLumbraAppFolders::GetAppDir() const
{
    return "Lumbra/Solo 5 - 32bit/";
}

const IAppFolders& AppFolders()
{
    static const TLumbraAppFolders folders;
    return folders;
}

QString GetCommonDataFolder()
{
    return AppFolders().GetCommonDataPath();
}

QString GetUserDataFolder()
{
    return AppFolders().GetUserDataPath();
}

void SetPortableMode(bool value)
{
    PortableMode = value;
}

bool ReadPortableFlag(const QString& iniFileName)
{
    return TIniFile(iniFileName).ReadBool("Settings", "Portable", false);
}

QString GetExecutablePath()
{
    // Read once: after an update has replaced the file, the link names a deleted one.
    static const QString path = ReadExecutablePath();
    return path;
}

QString GetProgramFolder()
{
    return WithFinalSlash(QFileInfo(GetExecutablePath()).path());
}

QString GetProgramIniFileName()
{
    return GetProgramFolder() + QFileInfo(GetExecutablePath()).completeBaseName() + ".ini";
}
