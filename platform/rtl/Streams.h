#pragma once

class QSaveFile;

// QIODevice reports a short read or write only in its result. These raise EStreamError instead, with the
// file's name and the system's reason.

#include <QByteArray>
#include <QFileDevice>

#include <optional>

/// Exactly `size` bytes. A size that a file or buffer cannot have is refused before memory is taken for it.
QByteArray ReadBuffer(QIODevice& stream, qint64 size);
void WriteBuffer(QIODevice& stream, QByteArrayView bytes);

void OpenFile(QFileDevice& file, QIODevice::OpenMode mode);
/// Puts the new content in place. Use this, never commit(), which can replace a file by a cut one.
void CommitFile(QSaveFile& file);

QByteArray ReadFileBytes(const QString& fileName);
/// Replaces the file in one step: it is the old one or the whole new one. Without permissions it keeps its own.
void WriteFileBytes(const QString& fileName, QByteArrayView bytes,
                    std::optional<QFileDevice::Permissions> permissions = std::nullopt);

/// Mode 0600.
inline constexpr QFileDevice::Permissions PrivateToUser = QFileDevice::ReadOwner | QFileDevice::WriteOwner;
/// Mode 0640.
inline constexpr QFileDevice::Permissions PrivateToGroup = PrivateToUser | QFileDevice::ReadGroup;
