#pragma once

#include "platform/rtl/Exceptions.h"
#include "platform/rtl/Streams.h"

class ESecretError : public Exception {
public:
    using Exception::Exception;
};

/// Protects passwords and keys for storage, with AES-256-GCM under a random key in a file of its own.
/// Whoever can read that file can read the secrets: its permissions set the scope, one user or a group.
/// The file is created at the first Protect, once and complete, also when two programs do so together.
/// Any thread may call. Failures raise ESecretError or EStreamError and never show the secret.
class TSecretProtector {
public:
    explicit TSecretProtector(QString keyFileName, QFileDevice::Permissions permissions = PrivateToUser);

    /// Printable ASCII with a fixed prefix; different at each call.
    QString Protect(const QString& secret) const;
    /// Raises for a text that was altered, or protected under another key.
    QString Unprotect(const QString& text) const;
    static bool IsProtected(const QString& text);
    /// Nothing can be protected or read with such a file. A missing one is not damaged.
    bool HasDamagedKeyFile() const;

private:
    void CreateKeyFile() const;
    QByteArray ReadKey() const;

    QString FKeyFileName;
    QFileDevice::Permissions FPermissions;
};
