#include "tests/support/http/MailRelay.h"

#include <QRegularExpression>

QString TRelayedMail::Subject() const
{
    const QString folded = QString(Lines.join('\n')).section("Subject:", 1).section("\nMIME", 0, 0);
    QString subject;
    for (const QRegularExpressionMatch& word :
         QRegularExpression(R"(=\?UTF-8\?B\?([^?]{1,63})\?=)").globalMatch(folded))
        subject += QString::fromUtf8(QByteArray::fromBase64(word.captured(1).toLatin1()));
    return subject;
}

QString TRelayedMail::Body() const
{
    return QString::fromUtf8(QByteArray::fromBase64(Lines.mid(Lines.indexOf("")).join()));
}

TMailRelay::TMailRelay(TOffer offer) : FOffer(offer), FServer([this](TRawServer::TConnection& peer) { Serve(peer); }) {}

TMailServer TMailRelay::Server() const
{
    return {"127.0.0.1", FServer.Port(), {"robot", "key"}, {.CertificateAuthorityFile = FServer.CertificateFile()}};
}

QByteArrayList TMailRelay::InTheClear() const
{
    const std::lock_guard lock(FMutex);
    return FInTheClear;
}

QByteArrayList TMailRelay::Encrypted() const
{
    const std::lock_guard lock(FMutex);
    return FEncrypted;
}

QList<TRelayedMail> TMailRelay::Mails() const
{
    const std::lock_guard lock(FMutex);
    return FMails;
}

void TMailRelay::Serve(TRawServer::TConnection& peer)
{
    const auto note = [this](auto& list, const auto& item) {
        const std::lock_guard lock(FMutex);
        list.append(item);
    };
    peer.Send("220 relay\r\n");
    for (QByteArray line; !(line = peer.ReadLine()).isNull();) {
        note(peer.Socket.isEncrypted() ? FEncrypted : FInTheClear, line.startsWith("EHLO") ? QByteArray("EHLO") : line);
        peer.Send(Reply(line) + "\r\n");
        if (line == "STARTTLS")
            peer.StartTls();
        if (line == "DATA") {
            note(FMails, TRelayedMail{peer.ReadLinesUntil(".")});
            peer.Send("250 queued\r\n");
        }
    }
}

QByteArray TMailRelay::Reply(const QByteArray& line) const
{
    if (line.startsWith("EHLO"))
        return QByteArray("250-relay\r\n") + (FOffer == TOffer::Tls ? "250-STARTTLS\r\n" : "") + "250 AUTH PLAIN";
    const QMap<QByteArray, QByteArray> replies = {
        {"STARTTLS", "220 go"}, {"AUTH PLAIN", "334 "}, {Login, "235 in"}, {"DATA", "354 go"}};
    return line.contains("unknown") ? "550 no such user" : replies.value(line, "250 ok");
}
