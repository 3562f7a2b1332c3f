#pragma once

// Small zip archives that are built and read in memory, so that what they hold never lies on a disk.

#include "platform/archive/Archive.h"

#include <QList>

struct TZipItem {
    /// Relative, with "/" between its parts.
    QString Path;
    QByteArray Content;

    bool operator==(const TZipItem&) const = default;
};

/// Deflated, with names in UTF-8. Raises EArchiveError.
QByteArray ZipToMemory(const QList<TZipItem>& items);
/// The file gets its name only when it is complete.
void ZipToFile(const QList<TZipItem>& items, const QString& fileName);

/// The files of an archive. Raises EArchiveDamaged, EArchivePassword, or EArchiveError for a link or an unsafe path.
QList<TZipItem> UnzipFromMemory(const QByteArray& zip);
