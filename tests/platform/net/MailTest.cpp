#include "platform/net/Mail.h"

#include "tests/platform/net/RawServer.h"

#include <QRegularExpression>

using testing::Contains;
using testing::ElementsAre;

namespace {

/// The least of a mail relay, which notes what it is told.
struct TRelay {
    bool OffersTls = true;
    QByteArrayList InTheClear = {};
    QByteArrayList Encrypted = {};
    QByteArrayList Message = {};

    void Serve(TRawServer::TConnection& peer)
    {
        peer.Send("220 relay\r\n");
        for (QByteArray line; !(line = peer.ReadLine()).isNull();) {
            (peer.Socket.isEncrypted() ? Encrypted : InTheClear).append(line.startsWith("EHLO") ? "EHLO" : line);
            peer.Send(Reply(line) + "\r\n");
            if (line == "STARTTLS")
                peer.StartTls();
            if (line == "DATA") {
                Message = peer.ReadLinesUntil(".");
                peer.Send("250 queued\r\n");
            }
        }
    }

    QByteArray Reply(const QByteArray& line) const
    {
        if (line.startsWith("EHLO"))
            return QByteArray("250-relay\r\n") + (OffersTls ? "250-STARTTLS\r\n" : "") + "250 AUTH PLAIN";
        const QMap<QByteArray, QByteArray> replies = {
            {"STARTTLS", "220 go"}, {"AUTH PLAIN", "334 "}, {Login, "235 in"}, {"DATA", "354 go"}};
        return line.contains("unknown") ? "550 no such user" : replies.value(line, "250 ok");
    }

    static inline const QByteArray Login = QByteArray("\0robot\0key", 10).toBase64();
};

void SendThrough(TRelay& relay, const TMailMessage& message)
{
    const TRawServer server([&](TRawServer::TConnection& peer) { relay.Serve(peer); });
    SendMail({"127.0.0.1", server.Port(), {"robot", "key"}, {.CertificateAuthorityFile = server.CertificateFile()}},
             message);
}

QString DecodedSubject(const QByteArrayList& lines)
{
    const QString folded = QString(lines.join('\n')).section("Subject:", 1).section("\nMIME", 0, 0);
    QString subject;
    for (const QRegularExpressionMatch& word :
         QRegularExpression(R"(=\?UTF-8\?B\?([^?]{1,63})\?=)").globalMatch(folded))
        subject += QString::fromUtf8(QByteArray::fromBase64(word.captured(1).toLatin1()));
    return subject;
}

const TMailMessage Sample = {"robot@shop.example",
                             "Robo Ecommerce",
                             {"a@shop.example", "b@shop.example"},
                             "Erro no upda😀te - Versão: 21.010.01 revisão: 23959\r\nBcc: evil@x",
                             "ação\n.\nlast"};

} // namespace

TEST(Mail, LoginAndMessageTravelOnlyAfterStartTls)
{
    TRelay relay;
    SendThrough(relay, Sample);

    EXPECT_THAT(relay.InTheClear, ElementsAre("EHLO", "STARTTLS"));
    EXPECT_THAT(relay.Encrypted, ElementsAre("EHLO", "AUTH PLAIN", TRelay::Login, "MAIL FROM:<robot@shop.example>",
                                             "RCPT TO:<a@shop.example>", "RCPT TO:<b@shop.example>", "DATA", "QUIT"));
    EXPECT_THAT(relay.Message, Contains("Content-Type: text/plain; charset=UTF-8"));
    EXPECT_EQ(DecodedSubject(relay.Message), Sample.Subject);
    EXPECT_EQ(QByteArray::fromBase64(relay.Message.mid(relay.Message.indexOf("")).join()), "ação\r\n.\r\nlast");
}

TEST(Mail, ARelayWithoutTlsNeverSeesThePassword)
{
    TRelay relay{.OffersTls = false};
    EXPECT_THROW(SendThrough(relay, Sample), ENetError);
    EXPECT_THAT(relay.InTheClear, testing::Each(testing::AnyOf("EHLO", "QUIT")));
}

TEST(Mail, BadRecipientsRaise)
{
    TMailMessage message = Sample;
    message.Recipients.append("unknown@shop.example");
    TRelay relay;
    EXPECT_THROW(SendThrough(relay, message), ENetError);

    message.Recipients = {"a@b>\r\nRCPT TO:<c@d"};
    EXPECT_TRUE(RaisedMessage([&] { SendMail({"127.0.0.1", 1}, message); }).endsWith("is not a mail address"));
}
