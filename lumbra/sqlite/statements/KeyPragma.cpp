#include "lumbra/sqlite/statements/KeyPragma.h"

#include "platform/rtl/Text.h"

#include <algorithm>
#include <cctype>

namespace {

/// To watch a connection outdates all its prepared statements, so the many pragmas on foreign keys are spared.
bool MayBeKeyPragma(const TStatementInfo& info)
{
    if (info.Command == scSelect || info.ChangesRows() || !ContainsText(info.SQL, u"pragma"))
        return false;
    const QString text = QString(info.SQL).remove("foreign_key", Qt::CaseInsensitive);
    return ContainsText(text, u"key") || ContainsText(text, u"cipher") || ContainsText(text, u"kdf_iter");
}

/// Those after which SQLCipher can no longer read the file, or encrypts it anew in a way that its key alone does not
/// open.
bool IsCipherSetting(const QString& name)
{
    static const QStringList settings =
        QString("cipher cipher_compatibility cipher_hmac_algorithm cipher_hmac_pgno "
                "cipher_hmac_salt_mask cipher_kdf_algorithm cipher_page_size "
                "cipher_plaintext_header_size cipher_salt cipher_use_hmac fast_kdf_iter kdf_iter "
                "rekey_cipher rekey_kdf_iter")
            .split(u' ');
    return settings.contains(name);
}

/// As SQLite does: up to the first character that is no digit, and no more than it has room for.
QByteArray BytesOfHexKey(const QByteArray& value)
{
    constexpr qsizetype MostDigits = 80;
    const auto isDigit = [](char c) { return std::isxdigit(static_cast<unsigned char>(c)) != 0; };
    const qsizetype digits = std::ranges::find_if_not(value, isDigit) - value.begin();
    return QByteArray::fromHex(value.left(std::min(digits, MostDigits) & ~qsizetype(1)));
}

std::optional<TKeyPragma> ReadKeyPragma(const QString& name, const QByteArray& value)
{
    using enum TKeyPragma::TKind;
    if (name == u"key" || name == u"textkey")
        return TKeyPragma{Key, {}, value};
    if (name == u"rekey" || name == u"textrekey")
        return TKeyPragma{Rekey, {}, value};
    if (name == u"hexkey")
        return TKeyPragma{Key, {}, BytesOfHexKey(value)};
    if (name == u"hexrekey")
        return TKeyPragma{Rekey, {}, BytesOfHexKey(value)};
    if (IsCipherSetting(name))
        return TKeyPragma{CipherSetting, {}, {}, name, QString::fromUtf8(value)};
    return std::nullopt;
}

} // namespace

TKeyPragmaCatcher::TKeyPragmaCatcher(const TSQLite3Driver& driver, sqlite3* db, const TStatementInfo& info)
    : FDriver(driver), FDatabase(MayBeKeyPragma(info) ? db : nullptr)
{
    if (FDatabase)
        driver.sqlite3_set_authorizer(FDatabase, Authorize, this);
}

TKeyPragmaCatcher::~TKeyPragmaCatcher()
{
    if (FDatabase)
        FDriver.sqlite3_set_authorizer(FDatabase, nullptr, nullptr);
}

int TKeyPragmaCatcher::Authorize(void* self, int action, const char* name, const char* value, const char* schema,
                                 const char*) noexcept
{
    // Without a value it only asks.
    if (action != SQLITE_PRAGMA || !value)
        return SQLITE_OK;
    std::optional<TKeyPragma> pragma = ReadKeyPragma(LowerCase(QString::fromUtf8(name)), value);
    if (!pragma)
        return SQLITE_OK;
    pragma->Schema = QString::fromUtf8(schema);
    static_cast<TKeyPragmaCatcher*>(self)->FCaught = std::move(pragma);
    return SQLITE_IGNORE;
}
