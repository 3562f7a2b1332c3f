#include "erp/services/tallyrun/Slack.h"

#include "erp/foundation/json/JsonDTO.h"
#include "platform/net/HttpClient.h"

namespace {

const QString CodeFence = "```";
/// Slack refuses a longer section.
constexpr qsizetype LongestSection = 3000;

struct TTextDTO {
    QString text, type;

    JSON_MESSAGE(text, type)
};

struct TBlocksDTO {
    TTextDTO text;
    QString type;

    JSON_MESSAGE(text, type)
};

struct TBlocksRoot {
    TListProperty<TBlocksDTO, "blocks"> blocks;

    JSON_MESSAGE(blocks)
};

/// Cut at the ends of lines; only a line that is too long by itself is cut inside.
QStringList Sections(QStringView text)
{
    const qsizetype room = LongestSection - 2 * CodeFence.size();
    QStringList sections;
    do {
        qsizetype size = text.size();
        if (size > room) {
            const qsizetype lineEnd = text.first(room).lastIndexOf(u'\n');
            size = lineEnd < 0 ? room : lineEnd + 1;
        }
        sections << CodeFence + text.first(size).toString() + CodeFence;
        text = text.sliced(size);
    } while (!text.isEmpty());
    return sections;
}

} // namespace

void TTorvaleApiSlack::EnviaMensagem(QString titulo, QString mensagem) const
{
    titulo.replace("\\n", "\n");
    for (QStringList sections = Sections(mensagem.replace("\\n", "\n")); !sections.isEmpty(); sections.removeFirst()) {
        const TBlocksRoot message{{{{titulo, "plain_text"}, "header"}, {{sections.first(), "mrkdwn"}, "section"}}};
        // Waiting for a silent service once for each section would hold up the next station for long.
        if (!Post(AsJson(message)))
            return FLog.RegistraLonga("Mensagem perdida: " + titulo + '\n' + sections.join('\n'));
    }
}

bool TTorvaleApiSlack::Post(const QByteArray& json) const
{
    // The client's failures name the host, but never the path, which is the secret.
    const auto post = [&] {
        const QString webhook = FSettings.Require(Setting::SlackWebhookToken);
        THttpClient({.Timeout = std::chrono::seconds(30)})
            .Execute({"POST", webhook, {{"Content-Type", "application/json"}}, json});
    };
    return FLog.Attempt(post, "Erro ao enviar a mensagem ao Slack: ");
}
