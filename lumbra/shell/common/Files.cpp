#include "lumbra/shell/common/Files.h"

#include "lumbra/core/AppFolders.h"
#include "lumbra/sqlite/Database.h"
#include "lumbra/ui/settings/DesktopFileTypes.h"
#include "platform/rtl/Localize.h"
#include "platform/rtl/StringList.h"
#include "platform/rtl/Text.h"

#include <QDir>
#include <QFileInfo>
#include <QLibrary>

namespace {

/// Sorted and in small letters.
QStringList DatabaseExtensions()
{
    QStringList extensions = GetRegisteredExtensions(GetExecutablePath()) << ".db"
                                                                          << ".db3"
                                                                          << ".sqlite";
    extensions.sort();
    extensions.removeDuplicates();
    return extensions;
}

} // namespace

QStringList GetRegisteredExtensions(const QString& exeName)
{
    return GetAssociatedExtensions(exeName);
}

QString BuildDatabaseFileFilter()
{
    QStringList patterns;
    for (const QString& extension : DatabaseExtensions())
        patterns.append(u'*' + extension);
    return Format("%s (%s)|%s|%s (*.*)|*.*", Localize("SQLite database files"), patterns.join(", "),
                  patterns.join(u';'), Localize("All files"));
}

bool IsSQLScriptFile(const QString& fileName)
{
    return EndsText(".sql", fileName);
}

bool IsDatabaseFile(const QString& fileName)
{
    constexpr int SQLite3 = 3;
    const auto ends = [&](const QString& extension) { return EndsText(extension, fileName); };
    return std::ranges::any_of(DatabaseExtensions(), ends) || GetSQLiteFileVersion(fileName) == SQLite3;
}

bool LibraryExportsSymbol(const QString& fileName, const QString& symbol)
{
    const QFileInfo file(fileName);
    if (!file.isFile())
        return false;
    // With its folder, or the system would look for a namesake among its own libraries.
    QLibrary library(file.absoluteFilePath());
    const bool found = library.resolve(symbol.toUtf8().constData()) != nullptr;
    library.unload();
    return found;
}

void AddToRecentList(const QString& fileName, TStringList& list)
{
    if (fileName.isEmpty())
        return;
    QStringList names = list.Lines();
    names.removeAll(fileName);
    names.prepend(fileName);
    list.SetLines(names.mid(0, MostRecentFiles));
}

void ForceFolder(const QString& folder)
{
    if (!QDir().mkpath(folder))
        throw EStreamError(Localize("Failed to create folder: ") + folder);
}
