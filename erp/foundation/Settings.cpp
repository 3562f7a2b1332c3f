#include "erp/foundation/Settings.h"

#include "erp/foundation/Paths.h"
#include "platform/rtl/Format.h"
#include "platform/rtl/Text.h"
#include "platform/system/SharedFiles.h"

TSettings TSettings::Load(const QString& homeFolder)
{
    return TSettings(JoinPath(homeFolder, {}));
}

TSettings::TSettings(QString home)
    : FHome(std::move(home)), FFile(FileName()), FSecrets(FHome + "torvale.key", PrivateToGroup)
{}

QString TSettings::Get(const TSettingKey& key) const
{
    const QString value = Reveal(FFile.ReadString(key.Section, key.Name));
    return value.isEmpty() ? key.Default : value;
}

QString TSettings::Require(const TSettingKey& key) const
{
    const QString value = Get(key);
    if (value.isEmpty())
        throw ESettingError(
            Format("The setting %s of section [%s] is missing in %s", key.Name, key.Section, FileName()));
    return value;
}

QString TSettings::Reveal(const QString& stored) const
{
    return TSecretProtector::IsProtected(stored) ? FSecrets.Unprotect(stored) : stored;
}

void TSettings::Store(const TSettingKey& key, const QString& value)
{
    // Read anew, so that what others have stored since stays.
    TIniFile file(FileName());
    file.WriteString(key.Section, key.Name, value);
    ReplaceSharedFile(FileName(), file.Content());
    FFile = file;
}

void TSettings::StoreSecret(const TSettingKey& key, const QString& secret)
{
    Store(key, FSecrets.Protect(secret));
}

void TSettings::ProtectSecrets()
{
    const TIniFile file(FileName());
    for (const auto& [section, name] : file.Keys()) {
        const bool secret = EndsText("Password", name) || EndsText("Token", name) || EndsText(".Key", name);
        const QString value = file.ReadString(section, name);
        if (secret && !value.isEmpty() && !TSecretProtector::IsProtected(value))
            StoreSecret({section, name}, value);
    }
}
