#include "erp/vendora/ErrorMail.h"

#include "erp/foundation/webservice/CentralService.h"
#include "erp/vendora/LogEcommerce.h"
#include "erp/vendora/Office.h"
#include "platform/net/Mail.h"
#include "platform/rtl/Format.h"
#include "platform/system/Machine.h"

namespace {

/// The central web service's records of servers, whose fields have ";" between them.
constexpr int SenderRecord = 4;
constexpr int RecipientsRecord = 5;

constexpr int QuietMinutes = 60;

} // namespace

void TErrorMail::ReadAddresses()
{
    const auto read = [this] {
        const auto central = GetservicowebSoap(FFrame.GetSettings(), SideRequestOptions(FFrame));
        const QString token = FFrame.GetSettings().Get(Setting::WebServiceToken);
        const QStringList sender = central->GetServidorDadosPorCodigo(token, SenderRecord).split(';');
        FEmailRecebe = central->GetServidorDadosPorCodigo(token, RecipientsRecord).split(';').value(1);
        FEmailEnvia = sender.value(1);
        FEnviaPassword = sender.value(2);
    };
    FFrame.GetLog().Attempt(read, "Erro ao buscar os dados do e-mail -> ");
}

void TErrorMail::EnviaEmailErro(const TPlace& place, const QString& text)
{
    // Shops drop connections all the time, and a request that our own end cuts off is nobody's fault.
    if (text.contains("Connection reset by peer") || FFrame.GetStop().IsSet() || !IsDue())
        return;
    FFrame.GetLog().Attempt([&] { Send(Body(place, text)); }, "Erro envio do email -> ");
}

bool TErrorMail::IsDue()
{
    const QDateTime now = FOptions.Clock();
    if (FUltimoEmail.isValid()) {
        const qint64 minutes = std::abs(FUltimoEmail.secsTo(now)) / 60;
        FFrame.GetLog().Registra(Format("Ultimo e-mail: %d", minutes));
        if (minutes <= QuietMinutes)
            return false;
    }
    FUltimoEmail = now;
    return true;
}

void TErrorMail::Send(const QString& body) const
{
    const TSettings& settings = FFrame.GetSettings();
    TMailServer server{.Host = settings.Require(Setting::MailRelay),
                       .Port = settings.Get(Setting::MailPort).toInt(),
                       .Account = {settings.Get(Setting::MailAccount), FEnviaPassword},
                       .Options = SideRequestOptions(FFrame)};
    server.Options.CertificateAuthorityFile = settings.Get(Setting::MailAuthority);

    const QString domain = settings.Get(Setting::MailDomain);
    SendMail(server, {.SenderAddress = domain.isEmpty() ? FEmailEnvia : FEmailEnvia.section('@', 0, 0) + '@' + domain,
                      .SenderName = "Robo Ecommerce",
                      .Recipients = QString(FEmailRecebe).remove(' ').split(',', Qt::SkipEmptyParts),
                      .Subject = Format("Erro no update Torvale Store - Versão: %s revisão: %s", FOptions.Versao,
                                        FOptions.Revisao),
                      .Body = body});
}

QString TErrorMail::Body(const TPlace& place, const QString& text) const
{
    const TSettings& settings = FFrame.GetSettings();
    QString address;
    if (!settings.Get(Setting::PublicAddressPage).isEmpty())
        FFrame.GetLog().Attempt([&] { address = BuscaIPInternet(FFrame); }, "Não foi possível obter o IP!\r");

    const QString now = TimeStamp(FOptions.Clock());
    QStringList lines;
    lines << Format("Ambiente: %s - Data/Hora: %s",
                    NaoEhDominioParceiro(place.Url, settings) ? "PRODUÇÃO" : "HOMOLOGAÇÃO", now)
          << "Contrato: " + place.Estacao.Contrato << "IP Internet: " + address << BranchLines(place);
    lines << "Nome máquina: " + place.Estacao.Maquina << "IP máquina: " + place.Estacao.IpLocal;
    lines << "Domínio: " + UserDomain() << "Nome do usuário na rede: " + UserName();
    lines << "Soap: " + place.Url << QString() << "Erro: " + now + " -> " + text;
    return lines.join('\r');
}

QStringList TErrorMail::BranchLines(const TPlace& place) const
{
    QString codigo, apelido, razao;
    const auto read = [&] {
        for (const TFirebirdRow row :
             place.Erp.Open("select first 1 FIL_COD, FIL_APE, FIL_RAZ from FILIAL where FIL_COD = :FIL",
                            {{"FIL", place.Estacao.Filial}})) {
            codigo = row["FIL_COD"].AsString();
            apelido = row["FIL_APE"].AsString();
            razao = row["FIL_RAZ"].AsString();
        }
    };
    FFrame.GetLog().Attempt(read, "Erro ao buscar dados na tabela propsistema -> ");
    return {"Filial: " + codigo + " - " + apelido, "Razão: " + razao};
}
