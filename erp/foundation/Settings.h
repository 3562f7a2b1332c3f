#pragma once

#include "platform/rtl/IniFile.h"
#include "platform/rtl/Secrets.h"

class ESettingError : public Exception {
public:
    using Exception::Exception;
};

/// Names one line of the settings file. A key is declared beside the code that reads it.
struct TSettingKey {
    QString Section;
    QString Name;
    QString Default = {};
};

namespace Setting {
inline const TSettingKey FirebirdAdminPassword{"Firebird", "AdminPassword"};
inline const TSettingKey FirebirdAlternativePassword{"Firebird", "AlternativePassword"};
/// Goes into the `token` member of requests to the central web service.
inline const TSettingKey WebServiceToken{"WebService", "Token"};
} // namespace Setting

/// The settings of one installation: "torvale.ini" in its home folder, with every password, token and
/// outside address, none of which is built in. A value may stand there in the protected form.
/// A value type, read once; any thread may read it. Failures raise, and never show a value.
class TSettings {
public:
    /// A missing file has no values.
    static TSettings Load(const QString& homeFolder);

    /// Where the installation keeps its files; ends with "/".
    const QString& GetHome() const { return FHome; }
    /// Protects secrets for every account of the installation's group on this machine.
    const TSecretProtector& GetSecrets() const { return FSecrets; }

    /// The key's default when the value is missing or empty.
    QString Get(const TSettingKey& key) const;
    /// Raises ESettingError instead of answering an empty text.
    QString Require(const TSettingKey& key) const;
    /// Secrets were once stored in the clear: a text that is not in the protected form comes back as it is.
    QString Reveal(const QString& stored) const;

    /// These write the file. Any member of its group may; nobody outside the group can read it afterwards.
    void Store(const TSettingKey& key, const QString& value);
    void StoreSecret(const TSettingKey& key, const QString& secret);
    /// Stores every password, token and key that stands in the clear in the protected form.
    void ProtectSecrets();

private:
    explicit TSettings(QString home);
    QString FileName() const { return FHome + "torvale.ini"; }

    QString FHome;
    TIniFile FFile;
    TSecretProtector FSecrets;
};
