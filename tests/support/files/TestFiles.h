#pragma once

#include "tests/support/Testing.h"

#include <sys/resource.h>

/// Bytes that do not compress; the same for the same seed.
QByteArray RandomBytes(qsizetype size, quint32 seed = 1);

/// The files at any depth below a folder, hidden ones too, by their sorted relative paths.
QStringList FilesBelow(const QString& folder);

/// Makes a file look as if it was last written that long ago.
void AgeFile(const QString& fileName, std::chrono::seconds age);

/// Runs a tool in a folder and gives what it printed. Raises when it fails.
QByteArray RunTool(const QString& program, const QStringList& arguments, const QString& folder = {});

/// While it lives, this process cannot make any file longer than the limit: its writes fail as on a full disk, also for
/// root and without a file system of its own.
class TFullDisk {
public:
    explicit TFullDisk(qint64 limit);
    ~TFullDisk();
    Q_DISABLE_COPY_MOVE(TFullDisk)

private:
    rlimit FFormer{};
};
