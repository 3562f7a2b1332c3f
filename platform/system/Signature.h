#pragma once

#include <QString>

/// Whether `signatureFile` is what `openssl dgst -sha256 -sign` makes of the file with the private half of
/// the PEM key in `publicKeyFile`. A file that cannot be read, or a key that is none, raises.
bool IsSignedBy(const QString& fileName, const QString& signatureFile, const QString& publicKeyFile);
