#include "erp/services/vaultkeep/Report.h"

#include "erp/foundation/Geral.h"
#include "erp/foundation/Paths.h"
#include "platform/firebird/Backups.h"
#include "platform/rtl/Text.h"
#include "platform/system/Files.h"
#include "platform/system/Machine.h"

namespace {

QString ServerVersion(const TStepContext& context, const TModelEstacao& estacao)
{
    QString lastFailure;
    for (const TFirebirdProtocol protocol : {TFirebirdProtocol::TcpIp, TFirebirdProtocol::Local}) {
        try {
            QString version = TFirebirdServices(estacao.getServidor(protocol)).ServerVersion();
            context.Log("FDIBInfo Result --> " + version);
            return version;
        } catch (const EFirebirdError& failure) {
            lastFailure = failure.Message();
        }
    }
    context.Log("Erro EstacaoEnvioLog --> " + lastFailure);
    return "Erro ao obter versão Firebird";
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

qint64 DatabaseSize(const TStepContext& context, const TModelEstacao& estacao)
{
    qint64 bytes = 0;
    const auto ask = [&](TFirebirdProtocol protocol) {
        return !context.FailureOf(
            [&] { bytes = TFirebirdServices(estacao.getServidor(protocol)).DatabaseSize(estacao.ArquivoFDB); });
    };
    // On any other computer than the station's, the same path names another file.
    if (ask(TFirebirdProtocol::TcpIp) || !IsThisMachine(estacao.Maquina) || ask(TFirebirdProtocol::Local))
        return bytes;
    return TamanhoArquivo(estacao.ArquivoFDB);
}

} // namespace

AzureTorvaleBackup BuildReport(const TStepContext& context, const TModelEstacao& estacao, const TRunLog& runLog)
{
    const QString version = ServerVersion(context, estacao);
    QStringList lines = runLog.Lines;
    for (const TModelHorario& horario : context.DM.Horarios.listagem(estacao))
        lines.append(horario.ToString());

    const QDateTime now = context.Now();
    return {.token = context.Settings().Get(Setting::WebServiceToken),
            .filial = AzureFilial{.codigo = estacao.Filial, .contrato = estacao.Contrato},
            .sistema = estacao.identificarSistemaPorCodigo(),
            .tamanhoLivre = FreeBytes(context, estacao),
            .tamanhoBanco = DatabaseSize(context, estacao),
            .tamanhoArquivo = runLog.TamanhoArquivo,
            .log = lines.join("\r\n"),
            .dataTransmissao = now,
            .caminhoBanco = estacao.ArquivoFDB,
            .maquina = estacao.IpLocal,
            .validacao = runLog.ErroValidacao ? 1 : 0,
            .localBackup = "A",
            .dataValidacao = now,
            .versaoFirebirdBasica = ShortVersion(version),
            .versaoFirebirdCompleta = version};
}
