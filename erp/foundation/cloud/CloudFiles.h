#pragma once

#include <QDateTime>
#include <QMap>

enum TLocalFileType { lftDrive, lftDirectory, lftFile };

struct TLocalFile {
    /// What the blob will be called. It may begin with folders.
    QString Name;
    /// The full path of the file or folder itself.
    QString Path;
    TLocalFileType FileType = lftFile;
};

enum TCloudFileType { cftBucket, cftContainer, cftFolder, cftFile };

/// One entry of a listing. A blob's name inside Container is Path + Name.
struct TCloudFile {
    /// As the listing was asked for, so possibly "container/folder". Empty for the entry of a container itself.
    QString Container = {};
    /// Empty, or ending in "/".
    QString Path = {};
    QString Name = {};
    TCloudFileType FileType = cftFile;
    /// The last change, on the clock of the head office (UTC-3). The time of the listing where there is none, so
    /// that nothing is ever taken for old by mistake.
    QDateTime DateTime = {};
    /// The weekday of the last change in UTC, in Portuguese; empty where there is none.
    QString DiaSemana = {};
    qint64 Size = 0;
    /// Of the content; empty when the storage does not tell.
    QByteArray MD5 = {};

    /// Whether this blob is a copy of that small file. Equal sizes alone would take the last part of one split for a
    /// middle part of another.
    bool IsCopyOf(const QString& fileName) const;
};

/// Entries by their Name.
using TCloudListing = QMap<QString, TCloudFile>;
