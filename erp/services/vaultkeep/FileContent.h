#pragma once

#include "erp/services/vaultkeep/StepContext.h"

#include <QCryptographicHash>
#include <QFile>

/// Differs after every write to a file and after its replacement, also when its size and date were kept.
QString VersionOfFile(const QString& path);

/// Reads a file once from its start, for the MD5s of its ranges and of the whole. Failures raise EStreamError, and
/// the end of the service EAbort.
class TDigestReader {
public:
    TDigestReader(const TStepContext& context, const QString& path);

    qint64 Size() const { return FFile.size(); }
    /// Of the next `size` bytes, as the storage lists it.
    QByteArray NextMD5(qint64 size);
    /// Reads the rest. In hex, as ARQUIVO holds it.
    QString WholeMD5();

private:
    void Read(qint64 size, QCryptographicHash* range);

    const TStepContext& FContext;
    QFile FFile;
    QCryptographicHash FWhole{QCryptographicHash::Md5};
};
