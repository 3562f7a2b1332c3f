#include "erp/services/vaultkeep/Report.h"

#include "erp/foundation/Geral.h"
#include "erp/foundation/Paths.h"
#include "platform/firebird/Backups.h"
#include "platform/firebird/SilentServer.h"
#include "platform/rtl/Text.h"
#include "platform/system/Files.h"
#include "platform/system/Machine.h"

namespace {

struct TServerFacts {
    QString Version = "Erro ao obter versão Firebird";
    qint64 DatabaseSize = 0;
};

/// The station's server, and then the one on this computer, until one has answered. On any other computer than the
/// station's, the same path names another file.
TServerFacts AskServers(const TStepContext& context, const TModelEstacao& estacao)
{
    const bool isHere = IsThisMachine(estacao.Maquina);
    TServerFacts facts;
    for (const TFirebirdProtocol protocol : {TFirebirdProtocol::TcpIp, TFirebirdProtocol::Local}) {
        const TFirebirdServices server(estacao.getServidor(protocol));
        try {
            facts.Version = server.ServerVersion();
            context.Log("FDIBInfo Result --> " + facts.Version);
            if (protocol == TFirebirdProtocol::TcpIp || isHere)
                facts.DatabaseSize = server.DatabaseSize(estacao.ArquivoFDB);
            return facts;
        } catch (const ESilentServer& failure) {
            context.Log("Erro EstacaoEnvioLog --> " + failure.Message());
            if (isHere)
                break;
        } catch (const EFirebirdError& failure) {
            context.Log("Erro EstacaoEnvioLog --> " + failure.Message());
        }
    }
    if (isHere)
        facts.DatabaseSize = TamanhoArquivo(estacao.ArquivoFDB);
    return facts;
}

/// "3.0" of "LI-V3.0.11.33637 Firebird 3.0".
QString ShortVersion(const QString& version)
{
    const QString upper = UpperCase(version);
    return upper.mid(upper.indexOf("FIREBIRD")).remove("FIREBIRD ");
}

qint64 FreeBytes(const TStepContext& context, const TModelEstacao& estacao)
{
    qint64 bytes = 0;
    context.FailureOf([&] { bytes = DiskSpace(NativePath(estacao.DiretorioBKP)).Free; });
    return bytes;
}

} // namespace

AzureTorvaleBackup BuildReport(const TStepContext& context, const TModelEstacao& estacao, const TRunLog& runLog)
{
    const TServerFacts server = AskServers(context, estacao);
    QStringList lines = runLog.Lines;
    for (const TModelHorario& horario : context.DM.Horarios.listagem(estacao))
        lines.append(horario.ToString());

    const QDateTime now = context.Now();
    return {.token = context.Settings().Get(Setting::WebServiceToken),
            .filial = AzureFilial{.codigo = estacao.Filial, .contrato = estacao.Contrato},
            .sistema = estacao.identificarSistemaPorCodigo(),
            .tamanhoLivre = FreeBytes(context, estacao),
            .tamanhoBanco = server.DatabaseSize,
            .tamanhoArquivo = runLog.TamanhoArquivo,
            .log = lines.join("\r\n"),
            .dataTransmissao = now,
            .caminhoBanco = estacao.ArquivoFDB,
            .maquina = estacao.IpLocal,
            .validacao = runLog.ErroValidacao ? 1 : 0,
            .localBackup = "A",
            .dataValidacao = now,
            .versaoFirebirdBasica = ShortVersion(server.Version),
            .versaoFirebirdCompleta = server.Version};
}
