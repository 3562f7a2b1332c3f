#include "platform/net/Mail.h"

#include "platform/net/Curl.h"

#include <QBuffer>
#include <QDateTime>
#include <QRegularExpression>
#include <QUuid>

namespace {

QByteArray Bracketed(const QString& address)
{
    // Anything more could end the command or the header that the address stands in.
    static const QRegularExpression Form(R"(\A[^\s<>@,\x00]+@[^\s<>@,\x00]+\z)");
    if (!Form.match(address).hasMatch())
        throw ENetError(QString("\"%1\" is not a mail address").arg(address));
    return '<' + address.toUtf8() + '>';
}

/// Header text as encoded words (RFC 2047), which may hold any character but only 75 bytes each.
QByteArray EncodedWords(QStringView text)
{
    constexpr qsizetype CharactersPerWord = 13;
    QByteArrayList words;
    while (!text.isEmpty()) {
        qsizetype length = std::min(CharactersPerWord, text.size());
        if (length < text.size() && text[length].isLowSurrogate())
            ++length;
        words.append("=?UTF-8?B?" + text.first(length).toUtf8().toBase64() + "?=");
        text = text.sliced(length);
    }
    return words.join("\r\n ");
}

QByteArray EncodedBody(QString body)
{
    constexpr qsizetype LineLength = 76;
    const QByteArray encoded = body.replace("\r\n", "\n").replace('\n', "\r\n").toUtf8().toBase64();
    QByteArray lines;
    for (qsizetype start = 0; start < encoded.size(); start += LineLength)
        lines += encoded.mid(start, LineLength) + "\r\n";
    return lines;
}

QByteArray Compose(const TMailMessage& message, const QByteArrayList& recipients)
{
    const QString id = QUuid::createUuid().toString(QUuid::Id128) + '@' + message.SenderAddress.section('@', 1);
    const QByteArrayList lines = {
        "Date: " + QDateTime::currentDateTime().toString(Qt::RFC2822Date).toLatin1(),
        "From: " + EncodedWords(message.SenderName) + ' ' + Bracketed(message.SenderAddress),
        "To: " + recipients.join(",\r\n "),
        "Message-ID: " + Bracketed(id),
        "Subject: " + EncodedWords(message.Subject),
        "MIME-Version: 1.0",
        "Content-Type: text/plain; charset=UTF-8",
        "Content-Transfer-Encoding: base64",
        "",
        EncodedBody(message.Body),
    };
    return lines.join("\r\n");
}

size_t ReadText(char* target, size_t, size_t size, void* text)
{
    return static_cast<size_t>(static_cast<QBuffer*>(text)->read(target, static_cast<qint64>(size)));
}

} // namespace

void SendMail(const TMailServer& server, const TMailMessage& message)
{
    if (message.Recipients.isEmpty())
        throw ENetError("The message has no recipient");
    QByteArrayList recipients;
    TCurlList envelopeRecipients;
    for (const QString& address : message.Recipients) {
        recipients.append(Bracketed(address));
        envelopeRecipients.Add(recipients.last());
    }
    QBuffer text;
    text.setData(Compose(message, recipients));
    text.open(QIODevice::ReadOnly);

    TCurl curl;
    curl.Prepare(QString("smtp://%1:%2").arg(server.Host).arg(server.Port), "smtp", server.Options);
    curl.Set(CURLOPT_USE_SSL, static_cast<long>(CURLUSESSL_ALL));
    if (!server.Account.UserName.isEmpty()) {
        curl.Set(CURLOPT_USERNAME, server.Account.UserName);
        curl.Set(CURLOPT_PASSWORD, server.Account.Password);
    }
    curl.Set(CURLOPT_MAIL_FROM, Bracketed(message.SenderAddress).constData());
    curl.Set(CURLOPT_MAIL_RCPT, envelopeRecipients.Get());
    curl.Set(CURLOPT_UPLOAD, 1L);
    curl.Set(CURLOPT_READFUNCTION, &ReadText);
    curl.Set(CURLOPT_READDATA, &text);
    curl.Perform();
}
