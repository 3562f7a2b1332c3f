#include "erp/services/corvane/Corvane.h"

#include "erp/foundation/webservice/CentralService.h"
#include "erp/foundation/webservice/RecordJson.h"
#include "erp/services/corvane/Malote.h"
#include "platform/archive/Zip.h"
#include "platform/rtl/Format.h"

namespace {

const QString TimerName = "CORVANE";

/// Empty for a store that sends nothing.
QString TipoCaixa(const TFirebirdRow& store)
{
    const QString sbu = store["FIL_SBU"].AsString();
    if (store["FIL_SEN"].AsString().isEmpty())
        return sbu == "S" ? "A" : "";
    return sbu == "N" ? "R" : "";
}

} // namespace

void TCorvane::TimerTimer() const
{
    FThread.WalkStations({.StartLines = {"podeExecutar()", "Identificando Sistema..."},
                          .Serves =
                              [this](const TModelEstacao& estacao) {
                                  FThread.Log(estacao.ToString());
                                  if (estacao.isTorvaleBusiness())
                                      FThread.Log("mEstacaoAtiva.isTorvaleBusiness");
                                  return estacao.isTorvaleBusiness();
                              },
                          .Work = std::bind_front(&TCorvane::ServeStation, this)});
}

void TCorvane::ServeStation(const TModelEstacao& estacao, TFirebirdConnection& erp) const
{
    FThread.Log("Conectado em: " + erp.GetConnectionText());
    FThread.Log(Format("Contrato: %s Filial: %d", estacao.Contrato, estacao.Filial));
    const QString sistema = estacao.identificarSistema();
    if (sistema.contains("LANTIX")) {
        ServeLantix(estacao, erp);
    } else if (sistema.contains("MERRANT")) {
        FThread.Log("PDV Localizado");
        EnviarMalote(erp, {.Edicao = TEdicao::Merrant,
                           .Contrato = estacao.Contrato,
                           .Empresa = 1,
                           .Filial = estacao.Filial,
                           .TipoCaixa = "A"});
        PauseOnePeriod();
    }
}

void TCorvane::ServeLantix(const TModelEstacao& estacao, TFirebirdConnection& erp) const
{
    FThread.Log("Lantix Localizado ");
    for (const TFirebirdRow store :
         erp.Open("SELECT FIL_EMP,FIL_COD,FIL_SBU,FIL_SEN FROM FILIAL WHERE FIL_SIT = 'A'")) {
        if (FThread.Stopping())
            return;
        const TLoja loja{.Edicao = TEdicao::Lantix,
                         .Contrato = estacao.Contrato,
                         .Empresa = store["FIL_EMP"].AsInteger(),
                         .Filial = store["FIL_COD"].AsInteger(),
                         .TipoCaixa = TipoCaixa(store)};
        FThread.Log(Format("Filial do Lantix --> %d", loja.Filial));
        if (!loja.TipoCaixa.isEmpty())
            EnviarMalote(erp, loja);
        PauseOnePeriod();
    }
}

// Spreads the load on the shop's database and on the central service.
void TCorvane::PauseOnePeriod() const
{
    FThread.Pause(FThread.GetDM().Temporizadores.obterPor(TimerName));
}

void TCorvane::EnviarMalote(TFirebirdConnection& erp, const TLoja& loja) const
{
    FThread.Log("Iniciando serviço de transmissão do Malote.");
    FThread.GetFrame().GetLog().Attempt([&] { SendChanges(erp, loja); }, "Erro: ");
    FThread.Log("Finalizando serviço de transmissão do Malote.");
}

void TCorvane::SendChanges(TFirebirdConnection& erp, const TLoja& loja) const
{
    // The generator is read before the figures, so that what changes meanwhile is sent again, not never.
    const std::optional<TMarca> marca = LerMarca(erp, loja);
    if (marca)
        FThread.Log(Format("Filial: %d Ultima Atualização: %d Generator: %d", loja.Filial, marca->UltimaAtualizacao,
                           marca->Generator));
    if (!marca || marca->UltimaAtualizacao >= marca->Generator)
        return FThread.Log("Não há dados para transmitir nesse momento!");

    const Currency cotacao = LerCotacao(erp, loja);
    FThread.Log("Cotacao: " + FormatarValor(cotacao.ToDouble()));
    const TChanges<TMovimentos> reading = Read(erp, loja, *marca);
    MaloteBusiness malote = MontarMalote(loja, reading.Rows, cotacao, FThread.GetFrame().GetLog());
    malote.token = FThread.GetFrame().GetSettings().Get(Setting::WebServiceToken);

    if (!Transmit(RecordToJson(malote)) || !reading.Complete)
        return;
    GravarMarca(erp, loja, marca->Generator);
    FThread.Log(Format("Atualizou UAM no banco para --> %d", marca->Generator));
}

TChanges<TMovimentos> TCorvane::Read(TFirebirdConnection& erp, const TLoja& loja, const TMarca& marca) const
{
    TChanges<TMovimentos> reading = ReadChanges(
        erp, [&] { return marca.Generator; }, [&](qint64) { return LerMovimentos(erp, loja, marca); }, FPatience);
    if (!reading.Complete)
        FThread.Log("Há uma transação aberta no banco: o malote será enviado de novo.");
    return reading;
}

bool TCorvane::Transmit(const QByteArray& json) const
{
    // In memory, because the bundle holds the access token.
    const QByteArray zip = ZipToMemory({{"mMaloteBusiness.json", json}});
    TTransferOptions transfer = TWebServiceSettings().Transfer;
    transfer.IsCancelled = [this] { return FThread.Stopping(); };

    FThread.Log("Iniciando a transmissao");
    const QString reply =
        GetservicowebSoap(FThread.GetFrame().GetSettings(), transfer)->SetTorvaleMaloteBusinessByte(zip);
    FThread.Log(reply);
    return reply.startsWith('0');
}

void SetUpCorvane(TServiceThread& thread)
{
    thread.AddTimer(TimerName, [corvane = TCorvane(thread)] { corvane.TimerTimer(); });
}
