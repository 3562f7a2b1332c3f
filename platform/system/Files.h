#pragma once

#include <QString>

#include <optional>

/// Owns an open file descriptor.
class TFileHandle {
public:
    explicit TFileHandle(int descriptor) : FDescriptor(descriptor) {}
    TFileHandle(TFileHandle&& other) noexcept;
    ~TFileHandle();

    int Get() const { return FDescriptor; }
    bool IsOpen() const { return FDescriptor >= 0; }

private:
    int FDescriptor;
};

/// Creates an empty file of mode 0660, whatever the umask, unless there is one. It never shows with another
/// mode, so an account of the group can write to it at once. Raises ESystemError.
void CreateFileForGroup(const QString& fileName);

/// Copies a file out of a folder that others can write to. Anything but a regular file with a single name
/// is refused: a link could make us read what its maker cannot. Raises ESystemError or EStreamError.
void CopyUntrustedFile(const QString& from, const QString& to);

/// A lock that the programs of one group take on a file. It ends with this object or with the process,
/// so a program that was killed leaves none behind. Failures raise ESystemError.
class TFileLock {
public:
    static TFileLock Acquire(const QString& fileName);
    /// Empty when somebody else has it.
    static std::optional<TFileLock> TryAcquire(const QString& fileName);

private:
    explicit TFileLock(TFileHandle file) : FFile(std::move(file)) {}
    static std::optional<TFileLock> Lock(const QString& fileName, int operation);

    TFileHandle FFile;
};

struct TDiskSpace {
    qint64 Free; ///< bytes that an account without privileges can still use
    qint64 Total;
};

/// Of the file system that holds an existing file or folder. Raises ESystemError.
TDiskSpace DiskSpace(const QString& path);
