#include "platform/system/Launchers.h"

#include "platform/rtl/Streams.h"
#include "platform/system/SystemError.h"

#include <QDir>
#include <QRegularExpression>
#include <QStandardPaths>

namespace {

QDir Desktop()
{
    return QStandardPaths::writableLocation(QStandardPaths::DesktopLocation);
}

QString LauncherPath(const QString& name)
{
    if (name.isEmpty() || name.contains('/'))
        throw ESystemError("'" + name + "' cannot be the name of a launcher");
    return Desktop().filePath(name + ".desktop");
}

QString Entry(const QString& key, QString value)
{
    return key + '=' + value.replace('\\', "\\\\").replace('\n', "\\n").replace('\r', "\\r") + '\n';
}

QString QuotedArgument(QString argument)
{
    static const QRegularExpression special(R"((["`$\\]))");
    return '"' + argument.replace(special, R"(\\1)").replace('%', "%%") + '"';
}

} // namespace

void CreateDesktopLauncher(const QString& name, const QStringList& command, const QString& workingFolder)
{
    QStringList words;
    for (const QString& word : command)
        words << QuotedArgument(word);
    const QString text = "[Desktop Entry]\n" + Entry("Type", "Application") + Entry("Name", name) +
                         Entry("Exec", words.join(' ')) + Entry("Path", workingFolder);
    Desktop().mkpath(".");
    // Desktops start only launchers that are executable.
    WriteFileBytes(LauncherPath(name), text.toUtf8(), PrivateToUser | QFile::ExeOwner);
}

void RemoveDesktopLauncher(const QString& name)
{
    QFile launcher(LauncherPath(name));
    if (launcher.exists() && !launcher.remove())
        throw ESystemError("Cannot delete " + launcher.fileName() + ": " + launcher.errorString());
}
