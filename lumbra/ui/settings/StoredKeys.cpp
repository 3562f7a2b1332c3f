#include "lumbra/ui/settings/StoredKeys.h"

#include "lumbra/core/logging/Logging.h"
#include "platform/rtl/Localize.h"

#include <QDir>

namespace {

constexpr auto KeyFileName = "Settings/Settings.key";

void PutAside(const QString& fileName)
{
    const QString freeName = FreeNameForDamaged(fileName);
    QFile file(fileName);
    if (!file.rename(freeName))
        throw EStreamError(Localize("Cannot rename the damaged file \"%s\": %s", fileName, file.errorString()));
    TLogging::Log("A damaged file has been renamed", freeName);
}

} // namespace

TStoredKeys::TStoredKeys(const QString& userDataFolder)
    : FKeyFileName(QDir(userDataFolder).filePath(KeyFileName)), FProtector(FKeyFileName)
{}

QString TStoredKeys::Protect(const QString& key) const
{
    if (FProtector.HasDamagedKeyFile())
        PutAside(FKeyFileName);
    return FProtector.Protect(key);
}

QString TStoredKeys::Plain(const QString& stored) const
{
    try {
        return TSecretProtector::IsProtected(stored) ? FProtector.Unprotect(stored) : stored;
    } catch (const Exception& failure) {
        TLogging::Log("A stored encryption key cannot be decrypted", failure.Message());
        return stored;
    }
}

QString FreeNameForDamaged(const QString& fileName)
{
    QString freeName = fileName + ".damaged";
    for (int number = 2; QFileInfo::exists(freeName); ++number)
        freeName = Format("%s.damaged%d", fileName, number);
    return freeName;
}
