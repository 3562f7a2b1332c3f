#include "lumbra/shell/tools/DatabaseFiles.h"

#include "platform/rtl/Format.h"

#include <QFileInfo>

#include <algorithm>
#include <cstdio>

#include <sys/stat.h>

namespace {

/// QFile would fall back on copying.
bool Rename(const QString& from, const QString& to)
{
    return std::rename(QFile::encodeName(from).constData(), QFile::encodeName(to).constData()) == 0;
}

} // namespace

const QStringList& DatabaseFileSuffixes()
{
    static const QStringList suffixes{"", "-wal", "-shm", "-journal"};
    return suffixes;
}

bool IsSameFile(const QString& first, const QString& second)
{
    struct stat a = {}, b = {};
    return stat(QFile::encodeName(first).constData(), &a) == 0 &&
           stat(QFile::encodeName(second).constData(), &b) == 0 && a.st_dev == b.st_dev && a.st_ino == b.st_ino;
}

bool BelongsToDatabase(const QString& fileName, const QString& databaseFileName)
{
    return std::ranges::any_of(DatabaseFileSuffixes(), [&](const QString& suffix) {
        return fileName.endsWith(suffix) && IsSameFile(fileName.chopped(suffix.size()), databaseFileName);
    });
}

bool RemoveDatabaseFiles(const QString& fileName)
{
    return std::ranges::all_of(DatabaseFileSuffixes(), [&](const QString& suffix) {
        return QFile::remove(fileName + suffix) || !QFileInfo::exists(fileName + suffix);
    });
}

bool MoveDatabaseFiles(const QString& from, const QString& to)
{
    QStringList moved;
    for (const QString& suffix : DatabaseFileSuffixes()) {
        if (!suffix.isEmpty() && !QFileInfo::exists(from + suffix))
            continue;
        if (!Rename(from + suffix, to + suffix)) {
            for (const QString& undone : std::as_const(moved))
                Rename(to + undone, from + undone);
            return false;
        }
        moved.append(suffix);
    }
    return true;
}

QString FreeDatabaseFileName(const QString& name)
{
    QString candidate = name;
    const auto exists = [&](const QString& suffix) { return QFileInfo::exists(candidate + suffix); };
    for (int number = 1; std::ranges::any_of(DatabaseFileSuffixes(), exists); ++number)
        candidate = name + Format("_%d", number);
    return candidate;
}
