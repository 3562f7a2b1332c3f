#include "lumbra/binding/Version.h"

#include "lumbra/core/AppFolders.h"

#include <QFileInfo>

TVersion GetFileVersionInfo(const QString& fileName)
{
    TVersion version;
    version.FileName = fileName;
    if (fileName != GetExecutablePath() && QFileInfo(fileName).canonicalFilePath() != GetExecutablePath())
        return version;
    version.FileDescription = "Manager for SQLite database files";
    version.FileVersion = LUMBRA_VERSION;
    version.InternalName = "lumbra";
    version.OriginalFilename = "lumbra";
    version.ProductName = "Lumbra Solo";
    version.ProductVersion = version.FileVersion.section(u'.', 0, 1);
    version.Language = "English (United States)";
    return version;
}
