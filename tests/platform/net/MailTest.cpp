#include "platform/net/Mail.h"

#include "tests/support/http/MailRelay.h"

using testing::Contains;
using testing::ElementsAre;

namespace {

const TMailMessage Sample = {"robot@shop.example",
                             "Robo Ecommerce",
                             {"a@shop.example", "b@shop.example"},
                             "Erro no upda😀te - Versão: 21.010.01 revisão: 23959\r\nBcc: evil@x",
                             "ação\n.\nlast"};

} // namespace

TEST(Mail, LoginAndMessageTravelOnlyAfterStartTls)
{
    const TMailRelay relay;
    SendMail(relay.Server(), Sample);

    EXPECT_THAT(relay.InTheClear(), ElementsAre("EHLO", "STARTTLS"));
    EXPECT_THAT(relay.Encrypted(),
                ElementsAre("EHLO", "AUTH PLAIN", TMailRelay::Login, "MAIL FROM:<robot@shop.example>",
                            "RCPT TO:<a@shop.example>", "RCPT TO:<b@shop.example>", "DATA", "QUIT"));
    const TRelayedMail mail = relay.Mails().value(0);
    EXPECT_THAT(mail.Lines, Contains("Content-Type: text/plain; charset=UTF-8"));
    EXPECT_EQ(mail.Subject(), Sample.Subject);
    EXPECT_EQ(mail.Body(), "ação\r\n.\r\nlast");
}

TEST(Mail, ARelayWithoutTlsNeverSeesThePassword)
{
    const TMailRelay relay(TMailRelay::TOffer::NoTls);
    EXPECT_THROW(SendMail(relay.Server(), Sample), ENetError);
    EXPECT_THAT(relay.InTheClear(), testing::Each(testing::AnyOf("EHLO", "QUIT")));
}

TEST(Mail, BadRecipientsRaise)
{
    TMailMessage message = Sample;
    message.Recipients.append("unknown@shop.example");
    const TMailRelay relay;
    EXPECT_THROW(SendMail(relay.Server(), message), ENetError);

    message.Recipients = {"a@b>\r\nRCPT TO:<c@d"};
    EXPECT_TRUE(RaisedMessage([&] { SendMail({"127.0.0.1", 1}, message); }).endsWith("is not a mail address"));
}
