#pragma once

// Files and folders that several accounts of one group work with. Failures raise ESystemError or EStreamError.

#include <QString>

/// Replaces a file in one step, also one of another account, which takes only the right to write in its folder.
/// Its group stays, and what owner and group may do; all others lose their access. A new file gets mode 0640.
void ReplaceSharedFile(const QString& fileName, QByteArrayView bytes);

/// Creates a folder and its missing parents with mode 2770 and the group of `model`. Existing ones stay as they are.
void CreateSharedFolder(const QString& path, const QString& model);
