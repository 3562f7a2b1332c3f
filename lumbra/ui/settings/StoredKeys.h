#pragma once

#include "platform/rtl/Secrets.h"

/// Protects the encryption keys that the program keeps in files of its own, with the key file beside the settings.
/// Main thread only.
class TStoredKeys {
public:
    explicit TStoredKeys(const QString& userDataFolder);

    /// A damaged key file is put aside and replaced by a new one. Raises when that fails.
    QString Protect(const QString& key) const;
    /// A key that is not protected, or that cannot be decrypted, stays as it is stored; the log then says why.
    QString Plain(const QString& stored) const;

private:
    QString FKeyFileName;
    TSecretProtector FProtector;
};

/// A name beside the file's own that no other file has.
QString FreeNameForDamaged(const QString& fileName);
