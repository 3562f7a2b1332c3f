#include "erp/services/vaultkeep/FileContent.h"

#include "platform/rtl/Format.h"
#include "platform/rtl/Streams.h"

#include <QFileInfo>

QString VersionOfFile(const QString& path)
{
    const QFileInfo file(path);
    return Format("%d %d %d", file.size(), file.lastModified().toMSecsSinceEpoch(),
                  file.metadataChangeTime().toMSecsSinceEpoch());
}

TDigestReader::TDigestReader(const TStepContext& context, const QString& path) : FContext(context), FFile(path)
{
    OpenFile(FFile, QIODevice::ReadOnly | QIODevice::Unbuffered);
}

QByteArray TDigestReader::NextMD5(qint64 size)
{
    QCryptographicHash range(QCryptographicHash::Md5);
    Read(size, &range);
    return range.result();
}

QString TDigestReader::WholeMD5()
{
    Read(FFile.size() - FFile.pos(), nullptr);
    return FWhole.result().toHex();
}

void TDigestReader::Read(qint64 size, QCryptographicHash* range)
{
    constexpr qint64 blockSize = 256 * 1024;
    for (qint64 left = size; left > 0; left -= blockSize) {
        FContext.AbortIfStopping();
        const QByteArray block = ReadBuffer(FFile, std::min(left, blockSize));
        FWhole.addData(block);
        if (range)
            range->addData(block);
    }
}
