#include "lumbra/ui/settings/DesktopFileTypes.h"

#include "lumbra/core/logging/Logging.h"
#include "platform/rtl/IniFile.h"
#include "platform/rtl/Localize.h"
#include "platform/rtl/Streams.h"
#include "platform/rtl/Text.h"
#include "platform/system/Processes.h"

#include <QDir>
#include <QRegularExpression>
#include <QStandardPaths>
#include <QTemporaryDir>

namespace {

constexpr auto DesktopFileName = "lumbra-sqlitedb.desktop";
constexpr auto PackagePrefix = "lumbra-sqlitedb-";

/// The weight puts our pattern before those of the system, which have 50.
constexpr auto Package = R"(<?xml version="1.0" encoding="UTF-8"?>
<mime-info xmlns="http://www.freedesktop.org/standards/shared-mime-info">
  <mime-type type="%s">
    <comment>SQLite Database</comment>
    <sub-class-of type="application/vnd.sqlite3"/>
    <icon name="application-vnd.sqlite3"/>
    <glob pattern="*%s" weight="80"/>
  </mime-type>
</mime-info>
)";

constexpr auto DesktopEntry = R"([Desktop Entry]
Type=Application
Name=Lumbra
Icon=application-vnd.sqlite3
NoDisplay=true
Exec=%s
MimeType=%s
)";

QDir UserFolder(QStandardPaths::StandardLocation location)
{
    return QStandardPaths::writableLocation(location);
}

QDir PackageFolder()
{
    return UserFolder(QStandardPaths::GenericDataLocation).filePath("mime/packages");
}

QString DesktopFilePath()
{
    return UserFolder(QStandardPaths::ApplicationsLocation).filePath(DesktopFileName);
}

QString MimeTypeOf(const QString& extension)
{
    return "application/x-lumbra-" + extension.mid(1);
}

QString PackageNameOf(const QString& extension)
{
    return PackagePrefix + extension.mid(1) + ".xml";
}

QStringList InstalledExtensions()
{
    QStringList extensions;
    for (const QFileInfo& package : PackageFolder().entryInfoList({PackageNameOf(".*")}, QDir::Files))
        extensions.append("." + package.baseName().mid(qstrlen(PackagePrefix)));
    return extensions;
}

/// Escaped twice, as desktop files want it: as a quoted argument, and then as a value.
QString CommandFor(QString programPath)
{
    programPath.replace(QRegularExpression(R"((["`$\\]))"), R"(\\1)").replace("%", "%%");
    return '"' + programPath.replace("\\", R"(\\)").replace("\n", R"(\n)") + "\" %f";
}

/// The desktop file that the user's own settings name first for the type.
QString DefaultApplicationFor(const QString& mimeType)
{
    QStringList fileNames;
    for (const QString& desktop : qEnvironmentVariable("XDG_CURRENT_DESKTOP").split(u':', Qt::SkipEmptyParts))
        fileNames.append(LowerCase(desktop) + "-mimeapps.list");
    fileNames.append("mimeapps.list");
    for (const QString& fileName : fileNames) {
        const TIniFile choices(UserFolder(QStandardPaths::GenericConfigLocation).filePath(fileName));
        if (const QString chosen = choices.ReadString("Default Applications", mimeType); !chosen.isEmpty())
            return chosen.section(u';', 0, 0);
    }
    return {};
}

void WriteDesktopFile(const QString& command)
{
    QString mimeTypes;
    for (const QString& extension : InstalledExtensions())
        mimeTypes += MimeTypeOf(extension) + ";";
    WriteFileBytes(DesktopFilePath(), Format(DesktopEntry, command, mimeTypes).toUtf8());
}

void RunXdgMime(const QStringList& arguments)
{
    TCommand{"xdg-mime", arguments}.RunChecked();
}

} // namespace

QString NormalizeExtension(const QString& extension)
{
    const QString letters = LowerCase(extension).remove(u'.');
    return letters.isEmpty() ? QString() : "." + letters;
}

QStringList GetAssociatedExtensions(const QString& programPath)
{
    try {
        if (TIniFile(DesktopFilePath()).ReadString("Desktop Entry", "Exec") != CommandFor(programPath))
            return {};
        QStringList extensions = InstalledExtensions();
        extensions.removeIf(
            [](const QString& extension) { return DefaultApplicationFor(MimeTypeOf(extension)) != DesktopFileName; });
        return extensions;
    } catch (const EStreamError& failure) {
        // What we cannot read, the desktop cannot read either.
        TLogging::Log("Cannot read the file associations", failure.Message());
        return {};
    }
}

void RegisterFileExtension(const QString& extension, const QString& programPath)
{
    const QString normalized = NormalizeExtension(extension);
    if (normalized.isEmpty())
        return;
    if (!QRegularExpression(R"(^\.[a-z0-9_+-]+\z)").match(normalized).hasMatch())
        throw Exception(Localize("Invalid file extension: %s", extension));
    // xdg-mime counts on these folders, which a new user doesn't have yet.
    for (const auto location : {QStandardPaths::ApplicationsLocation, QStandardPaths::GenericConfigLocation})
        UserFolder(location).mkpath(".");

    const QTemporaryDir scratch;
    if (!scratch.isValid())
        throw EStreamError(scratch.errorString());
    const QString package = scratch.filePath(PackageNameOf(normalized));
    WriteFileBytes(package, Format(Package, MimeTypeOf(normalized), normalized).toUtf8());
    RunXdgMime({"install", "--mode", "user", package});
    WriteDesktopFile(CommandFor(programPath));
    RunXdgMime({"default", DesktopFileName, MimeTypeOf(normalized)});
}

void UnregisterFileExtension(const QString& extension)
{
    // The desktop file and its entry as default stay; without the type they mean nothing.
    if (const QString normalized = NormalizeExtension(extension); InstalledExtensions().contains(normalized))
        RunXdgMime({"uninstall", "--mode", "user", PackageFolder().filePath(PackageNameOf(normalized))});
}
