#include "erp/foundation/cloud/CloudFiles.h"

#include "platform/rtl/Streams.h"

#include <QCryptographicHash>
#include <QFileInfo>

bool TCloudFile::IsCopyOf(const QString& fileName) const
{
    const QFileInfo file(fileName);
    if (FileType != cftFile || !file.isFile() || file.size() != Size)
        return false;
    return MD5.isEmpty() || MD5 == QCryptographicHash::hash(ReadFileBytes(fileName), QCryptographicHash::Md5);
}
