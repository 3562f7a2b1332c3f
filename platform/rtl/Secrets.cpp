#include "platform/rtl/Secrets.h"

#include "platform/rtl/Format.h"

#include <QDir>
#include <QFileInfo>
#include <QTemporaryFile>

#include <openssl/evp.h>
#include <openssl/rand.h>

#include <cerrno>
#include <memory>
#include <unistd.h>

namespace {

// The protected form is the prefix and then, in Base64, nonce, cipher text and tag.
constexpr QLatin1StringView Prefix("aes256gcm:");
constexpr int KeySize = 32;
constexpr int NonceSize = 12;
constexpr int TagSize = 16;

enum TDirection { Decrypt = 0, Encrypt = 1 };

void Check(int openSslResult)
{
    if (openSslResult != 1)
        throw ESecretError("The encryption library failed");
}

uchar* Raw(QByteArray& bytes)
{
    return reinterpret_cast<uchar*>(bytes.data());
}

QByteArray RandomBytes(int count)
{
    QByteArray bytes(count, Qt::Uninitialized);
    Check(RAND_bytes(Raw(bytes), count));
    return bytes;
}

/// Encrypting fills the tag, decrypting checks it.
QByteArray RunCipher(TDirection direction, QByteArray key, QByteArray nonce, QByteArray text, QByteArray& tag)
{
    const std::unique_ptr<EVP_CIPHER_CTX, void (*)(EVP_CIPHER_CTX*)> cipher(EVP_CIPHER_CTX_new(), EVP_CIPHER_CTX_free);
    Check(cipher != nullptr);
    Check(EVP_CipherInit_ex(cipher.get(), EVP_aes_256_gcm(), nullptr, Raw(key), Raw(nonce), direction));
    int length = 0;
    Check(EVP_CipherUpdate(cipher.get(), Raw(text), &length, Raw(text), int(text.size())));
    if (direction == Decrypt)
        Check(EVP_CIPHER_CTX_ctrl(cipher.get(), EVP_CTRL_GCM_SET_TAG, TagSize, Raw(tag)));
    if (EVP_CipherFinal_ex(cipher.get(), Raw(text) + length, &length) != 1)
        throw ESecretError("The secret was altered or protected with another key");
    if (direction == Encrypt)
        Check(EVP_CIPHER_CTX_ctrl(cipher.get(), EVP_CTRL_GCM_GET_TAG, TagSize, Raw(tag)));
    return text;
}

} // namespace

TSecretProtector::TSecretProtector(QString keyFileName, QFileDevice::Permissions permissions)
    : FKeyFileName(std::move(keyFileName)), FPermissions(permissions)
{}

QString TSecretProtector::Protect(const QString& secret) const
{
    if (!QFile::exists(FKeyFileName))
        CreateKeyFile();
    const QByteArray nonce = RandomBytes(NonceSize);
    QByteArray tag(TagSize, '\0');
    const QByteArray cipherText = RunCipher(Encrypt, ReadKey(), nonce, secret.toUtf8(), tag);
    return Prefix + QString::fromLatin1((nonce + cipherText + tag).toBase64());
}

QString TSecretProtector::Unprotect(const QString& text) const
{
    const QByteArray bytes = QByteArray::fromBase64(text.mid(Prefix.size()).toLatin1());
    if (!IsProtected(text) || bytes.size() < NonceSize + TagSize)
        throw ESecretError("The text is not a protected secret");
    if (!QFile::exists(FKeyFileName))
        throw ESecretError(Format("The key file \"%s\" is missing", FKeyFileName));
    QByteArray tag = bytes.last(TagSize);
    return QString::fromUtf8(
        RunCipher(Decrypt, ReadKey(), bytes.first(NonceSize), bytes.sliced(NonceSize).chopped(TagSize), tag));
}

bool TSecretProtector::IsProtected(const QString& text)
{
    return text.startsWith(Prefix);
}

bool TSecretProtector::HasDamagedKeyFile() const
{
    const QFileInfo file(FKeyFileName);
    return file.exists() && file.size() != KeySize;
}

void TSecretProtector::CreateKeyFile() const
{
    QFileInfo(FKeyFileName).dir().mkpath(".");
    QTemporaryFile draft(FKeyFileName);
    OpenFile(draft, QIODevice::ReadWrite);
    WriteBuffer(draft, RandomBytes(KeySize));
    // A link never replaces: of two programs the first one's key stays, and nobody sees half of it.
    const bool created =
        draft.setPermissions(FPermissions) && draft.flush() && fsync(draft.handle()) == 0 &&
        (link(QFile::encodeName(draft.fileName()), QFile::encodeName(FKeyFileName)) == 0 || errno == EEXIST);
    if (!created)
        throw ESecretError(Format("Cannot create the key file \"%s\": %s", FKeyFileName, qt_error_string(errno)));
}

QByteArray TSecretProtector::ReadKey() const
{
    QByteArray key = ReadFileBytes(FKeyFileName);
    if (key.size() != KeySize)
        throw ESecretError(Format("The key file \"%s\" is damaged", FKeyFileName));
    return key;
}
