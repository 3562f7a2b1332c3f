#include "platform/system/Signature.h"

#include "platform/rtl/Streams.h"
#include "platform/system/SystemError.h"

#include <QFile>

#include <openssl/err.h>
#include <openssl/pem.h>

#include <memory>

namespace {

using TKey = std::unique_ptr<EVP_PKEY, decltype(&EVP_PKEY_free)>;

TKey ReadPublicKey(const QString& fileName)
{
    const QByteArray pem = ReadFileBytes(fileName);
    const std::unique_ptr<BIO, decltype(&BIO_free)> input(
        BIO_new_mem_buf(pem.constData(), static_cast<int>(pem.size())), BIO_free);
    TKey key(PEM_read_bio_PUBKEY(input.get(), nullptr, nullptr, nullptr), EVP_PKEY_free);
    ERR_clear_error();
    if (!key)
        throw ESystemError(fileName + " holds no public key");
    return key;
}

} // namespace

bool IsSignedBy(const QString& fileName, const QString& signatureFile, const QString& publicKeyFile)
{
    const TKey key = ReadPublicKey(publicKeyFile);
    const QByteArray signature = ReadFileBytes(signatureFile);
    QFile file(fileName);
    OpenFile(file, QIODevice::ReadOnly);

    const std::unique_ptr<EVP_MD_CTX, decltype(&EVP_MD_CTX_free)> digest(EVP_MD_CTX_new(), EVP_MD_CTX_free);
    bool valid = digest && EVP_DigestVerifyInit(digest.get(), nullptr, EVP_sha256(), nullptr, key.get()) == 1;
    constexpr qint64 piece = 1024 * 1024;
    for (qint64 rest = file.size(); valid && rest > 0; rest -= piece) {
        const QByteArray bytes = ReadBuffer(file, std::min(rest, piece));
        valid = EVP_DigestVerifyUpdate(digest.get(), bytes.constData(), static_cast<size_t>(bytes.size())) == 1;
    }
    valid = valid && EVP_DigestVerifyFinal(digest.get(), reinterpret_cast<const unsigned char*>(signature.constData()),
                                           static_cast<size_t>(signature.size())) == 1;
    // A reason left in the thread's queue would be taken for a failure of its next TLS connection.
    ERR_clear_error();
    return valid;
}
