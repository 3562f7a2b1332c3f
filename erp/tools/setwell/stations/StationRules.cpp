#include "erp/tools/setwell/stations/StationRules.h"

#include "erp/foundation/DadosComputador.h"
#include "erp/foundation/Paths.h"
#include "platform/system/SharedFiles.h"
#include "platform/system/SystemError.h"

#include <QDir>
#include <QRegularExpression>

namespace {

const QString ContratoInicial = "00002000";

bool VaiParaCentral(const TModelEstacao& estacao)
{
    return !TemBancoRepresentante(estacao) && !estacao.Contrato.endsWith("2000");
}

bool Precisa(const TFrmDM& dm, const TModelEstacao& estacao, TEnumSistema sistema)
{
    switch (sistema) {
    case TEnumSistema::Vaultkeep: return !dm.Horarios.listagem(estacao).isEmpty();
    case TEnumSistema::Corvane: return estacao.isTorvaleBusiness();
    case TEnumSistema::Vendora: return estacao.isTorvaleEcommerce();
    case TEnumSistema::Agentor: return estacao.isTorvaleRepresentante();
    case TEnumSistema::TorvaleRepresentante: return TemBancoRepresentante(estacao);
    case TEnumSistema::Tallyrun: return estacao.isTorvaleChequeReceber();
    case TEnumSistema::IntegradorService: return estacao.isTorvaleIntegrador();
    case TEnumSistema::Gaugeline: return estacao.isTorvaleDEPS();
    default: return false;
    }
}

bool SempreMonitorado(TEnumSistema sistema)
{
    return sistema == TEnumSistema::Overseer || sistema == TEnumSistema::Setwell || sistema == TEnumSistema::Watchpost;
}

} // namespace

const QStringList& Plataformas()
{
    static const QStringList names = {"HQBird", "Própria", "Terceiros"};
    return names;
}

TModelEstacao NovaEstacao(const TSettings& settings)
{
    const TDadosComputador computador;
    return {.Contrato = ContratoInicial,
            .Filial = HeadOffice,
            .Plataforma = 1,
            .Divisao = 4,
            .Situacao = "A",
            .Mac = computador.getEnderecoMAC(),
            .Maquina = computador.getNomeMaquinaGStack(),
            .IpLocal = computador.getIPMaquina(),
            .Usuario = "SYSDBA",
            .Senha = settings.Get(Setting::FirebirdAdminPassword),
            .Porta = TFirebirdServer::DefaultPort,
            .Business = "N",
            .Ecommerce = "N",
            .ChequeReceber = "N",
            .Integrador = "N",
            .DatasnapServidor = settings.Get(Setting::ReceivablesHost),
            .DatasnapPorta = 41000,
            .ReservaHD = 10,
            .TorvaleIP = "S",
            .ExcluirApos = 7,
            .Representante = "N",
            .ServidorRepresentante = "localhost",
            .PortaRepresentante = 45900,
            .AzureDias = 14,
            .AzureTotal = 14,
            .WebServiceLantix = "N",
            .ServidorWebServiceLantix = "localhost",
            .PortaWebServiceLantix = 46000,
            .IntegradorMalote = 250,
            .DEPS = "N"};
}

bool TemBancoRepresentante(const TModelEstacao& estacao)
{
    return estacao.ArquivoFDB.contains("TORVALEREPRESENTANTE", Qt::CaseInsensitive);
}

bool IsEstacaoRepresentante(const TModelEstacao& estacao)
{
    return estacao.Filial == 0 && TemBancoRepresentante(estacao);
}

bool HasOwnBackups(const TModelEstacao& estacao)
{
    return !IsEstacaoRepresentante(estacao) && estacao.Plataforma < PlataformaTerceiros;
}

void CriarDiretorioBackup(const TModelEstacao& estacao, const TSettings& settings)
{
    if (!estacao.isSituacaoAtiva() || !HasOwnBackups(estacao))
        return;
    const QString folder = estacao.diretorioFragmento();
    if (QDir::isRelativePath(folder))
        throw ESystemError("O diretório de backup deve começar com \"/\": " + estacao.DiretorioBKP);
    CreateSharedFolder(folder, settings.GetHome());
}

std::optional<TObjecao> VerificarEstacao(const TModelEstacao& estacao, const std::optional<TModelEstacao>& gravada)
{
    using enum TObjecao::TCampo;
    static const QRegularExpression oitoDigitos("\\A[0-9]{8}\\z");
    const std::pair<bool, TObjecao> checks[] = {
        {estacao.ArquivoFDB.trimmed().isEmpty(),
         {"Não foi possível localizar o arquivo do banco, favor verificar!", ArquivoBanco}},
        {estacao.DiretorioBKP.trimmed().isEmpty(),
         {"Não foi possível localizar o diretório de backup, favor verificar!", DiretorioBackup}},
        {estacao.Plataforma >= PlataformaTerceiros && estacao.DiretorioNVM.trimmed().isEmpty(),
         {"Não foi possível localizar o diretório de terceiros, favor verificar!", DiretorioTerceiros}},
        {estacao.Contrato == ContratoInicial, {"Não é permitido registrar o contrato 0000/2000, favor verificar!"}},
        {!gravada && !oitoDigitos.match(estacao.Contrato).hasMatch(),
         {"O contrato deve ter oito dígitos, favor verificar!"}},
        {!estacao.DiretorioBKP.contains(QString::number(estacao.Filial)),
         {"O diretório de backup deve conter a identificação da filial, favor verificar!"}},
    };
    for (const auto& [fails, objecao] : checks) {
        if (fails)
            return objecao;
    }
    return std::nullopt;
}

std::optional<TModelEstacao> OutraNoDiretorioBackup(const TFrmDM& dm, const TModelEstacao& estacao)
{
    const QDir folder(NativePath(estacao.DiretorioBKP));
    for (const TModelEstacao& outra : dm.Estacoes.listagem()) {
        if (outra.ArquivoFDB != estacao.ArquivoFDB && QDir(NativePath(outra.DiretorioBKP)) == folder)
            return outra;
    }
    return std::nullopt;
}

TRegistroCentral::TRegistroCentral(const TSettings& settings, const TTransferOptions& transfer, TLogTorvale& log)
    : FWebService(GetservicowebSoap(settings, transfer)), FToken(settings.Get(Setting::WebServiceToken)), FLog(log)
{}

TModelEstacao TRegistroCentral::Registrar(TModelEstacao estacao)
{
    if (!VaiParaCentral(estacao))
        return estacao;
    FLog.Registra("Acessando Azure...");
    AzureEstacaoBackup registro = MontarEstacaoBackup(estacao);
    const QString estaMaquina = TDadosComputador().getNomeMaquinaGStack();
    if (estacao.Maquina != estaMaquina && estacao.isSituacaoAtiva()) {
        registro.situacao = "I";
        registro = Enviar(registro);
        registro.situacao = "A";
        registro.maquina = estacao.Maquina = estaMaquina;
    }
    if (const QString situacao = Enviar(registro).situacao.value_or(QString()); situacao == "A" || situacao == "I")
        estacao.Situacao = situacao;
    return estacao;
}

void TRegistroCentral::Remover(const TModelEstacao& estacao)
{
    if (estacao.Situacao == "I" || !VaiParaCentral(estacao))
        return;
    FLog.Registra("Acessando Azure...");
    AzureEstacaoBackup registro = MontarEstacaoBackup(estacao);
    registro.situacao = "I";
    Enviar(registro);
}

AzureEstacaoBackup TRegistroCentral::MontarEstacaoBackup(const TModelEstacao& estacao) const
{
    return {.filial = AzureFilial{.codigo = estacao.Filial, .contrato = estacao.Contrato},
            .plataforma = estacao.Plataforma,
            .situacao = estacao.Situacao,
            .mac = estacao.Mac,
            .maquina = estacao.Maquina,
            .ipLocal = estacao.IpLocal};
}

AzureEstacaoBackup TRegistroCentral::Enviar(AzureEstacaoBackup registro)
{
    registro.token = FToken;
    const AzureEstacaoBackup resposta = FWebService->SetAzureEstacaoBackup(registro);
    const QString erro = resposta.erro.value_or(QString());
    FLog.Registra("Retorno Azure -> " + erro);
    if (erro != "OK")
        throw ERegistroRecusado(erro.isEmpty() ? QString("O serviço central não confirmou a operação.") : erro);
    return resposta;
}

bool GravarEstacao(const TFrmDM& dm, const TModelEstacao& estacao, const std::optional<TModelEstacao>& gravada)
{
    return dm.SQLiteConnection.Write([&] {
        // Parts of the former size may be half uploaded.
        if (!gravada || gravada->Divisao != estacao.Divisao)
            Assert(dm.Arquivos.inativarArquivos(gravada.value_or(estacao).Chave()));
        if (gravada)
            Assert(dm.Estacoes.alterar(*gravada, estacao));
        else
            Assert(dm.Estacoes.inserir(estacao));
    });
}

bool ExcluirEstacao(const TFrmDM& dm, const TChaveEstacao& chave)
{
    return dm.SQLiteConnection.Write([&] {
        Assert(dm.Execucoes.excluir(chave));
        Assert(dm.Horarios.excluir(chave));
        Assert(dm.Arquivos.excluir(chave));
        Assert(dm.Estacoes.excluir(chave));
    });
}

bool AtualizarMonitoramento(const TFrmDM& dm)
{
    return dm.SQLiteConnection.Write([&] {
        const QList<TModelEstacao> estacoes = dm.Estacoes.listagem();
        for (TModelServico servico : dm.Servicos.listagemVezovuvo()) {
            const TEnumSistema sistema = StringToEnumSistema(servico.Descricao);
            const auto precisa = [&](const TModelEstacao& estacao) { return Precisa(dm, estacao, sistema); };
            servico.Monitorar = SempreMonitorado(sistema) || std::ranges::any_of(estacoes, precisa) ? "S" : "N";
            Assert(dm.Servicos.efetuarMonitoramento(servico));
        }
    });
}
