#pragma once

#include <QFile>
#include <QString>

/// A large file that gets its name only when it is complete. Until then it lies beside its target as
/// ".<purpose>-<n>.partial", which no search for backups matches; n counts the writers at work in that folder.
/// The name is fixed so that what a killed process left is overwritten by the next run instead of piling up.
/// Destroyed without Commit, it removes itself and leaves the target as it was. Failures raise EStreamError.
class TPendingFile {
public:
    TPendingFile(const QString& target, const QString& purpose);
    ~TPendingFile();
    Q_DISABLE_COPY_MOVE(TPendingFile)

    /// Unbuffered, open for reading and writing.
    QFile& File() { return FFile; }
    void Write(QByteArrayView bytes);
    /// The rest of an open file.
    void Append(QFile& source);
    /// For pieces that arrive in any order. Several threads may call these two at once.
    void WriteAt(qint64 position, QByteArrayView bytes) const;
    /// Waits until what was written so far is on the disk, which shortens the wait in Commit.
    void Flush() const;

    /// Waits until the content is on the disk, then replaces the target. From then on nobody here has the file open.
    void Commit();

private:
    bool Claim(const QString& path);

    QString FTarget;
    QFile FFile;
    /// A descriptor whose lock tells other writers that this temporary name is taken.
    int FLock = -1;
};

/// Exactly `size` bytes from one open file to another, and sets the disk to work on them. Raises EStreamError.
void CopyFileBytes(QFile& source, QFile& target, qint64 size);

/// Waits until the content of a file, or the names in a folder, would survive a power cut.
void FlushToDisk(const QString& path);

/// With all missing parents. Raises EStreamError.
void CreateFolder(const QString& path);
