#include "erp/vendora/IntegrationRow.h"

#include "erp/foundation/webservice/CentralService.h"
#include "erp/vendora/Office.h"
#include "platform/rtl/Text.h"

void TServedStation::ReportUnexpected(const QString& message, const QString& url) const
{
    Log("TimerTimer --> " + message);
    Mail.EnviaEmailErro({Estacao, Erp, url}, "Erro: " + message);
}

void TServedStation::RequireCentral() const
{
    if (Central.IsSilent)
        throw Exception("O serviço central não respondeu, e só será consultado de novo no próximo ciclo");
}

TVOEcommerce TIntegrationRow::ReadSettings() const
{
    TVOEcommerce settings{.ID = Columns["ECO_COD"].AsInteger(),
                          .URL = Url(),
                          .Token = Columns["ECO_TOK"].AsString(),
                          .SincronizaPauta = Columns["ECO_SPP"].AsString(),
                          .SincronizaEstoque = Columns["ECO_SIN"].AsString()};
    settings.SetPlataforma(Columns["ECO_PLA"].AsInteger());
    if (Edition == TEdition::PointOfSale) {
        settings.PontoDeVenda = true;
        settings.Filial = Estacao.Filial;
        settings.FilialFaturamento = 0;
        settings.QuantidadeRegistroTransmitir = Columns["ECO_QRT"].AsInteger();
        return settings;
    }
    settings.Empresa = Columns["ECO_EMP"].AsInteger();
    settings.Usuario = Columns["ECO_USU"].AsString();
    settings.FilialFaturamento = Columns["ECO_FFP"].AsInteger();
    settings.Pauta = Columns["ECO_PPD"].AsInteger();
    settings.PautaAuxiliar = Columns["ECO_PTA"].AsInteger();
    settings.Representante = Columns["ECO_REP"].AsInteger();
    settings.Transportador = Columns["ECO_TRA"].AsInteger();
    settings.OperacaoComercial = Columns["ECO_OPV"].AsInteger();
    settings.QuantidadeRegistroTransmitir = Columns["ECO_QRTE"].AsInteger();
    settings.SetTipoImportacao(Columns["ECO_TIP"].AsString());
    return settings;
}

void TIntegrationRow::NoteCentralSilence() const
{
    Central.IsSilent = true;
    Central.Station = Estacao.Chave();
    Memory.CentralWasSilentFor = Columns["ECO_COD"].AsInteger();
}

void TIntegrationRow::EnviaSituacaoRobo(const QString& erro) const
{
    if (Central.IgnoresHeartbeats)
        return;
    const QString maquina = Trim(Trim(Estacao.Maquina).isEmpty() ? Estacao.IpLocal : Estacao.Maquina);
    const auto send = [&] {
        RequireCentral();
        const auto central = GetservicowebSoap(Frame.GetSettings(), SideRequestOptions(Frame));
        try {
            central->SetEcommerce({.contrato = Estacao.Contrato,
                                   .filial = Columns["ECO_FIL"].AsInteger(),
                                   .plataforma = Columns["ECO_PLA"].AsInteger(),
                                   .maquina = Trim(maquina.left(50)),
                                   .versaoRobo = Options.Versao,
                                   .erro = erro});
        } catch (const ENoAnswer&) {
            Central.IgnoresHeartbeats = true;
            throw;
        }
    };
    Frame.GetLog().Attempt(send, "Erro ao enviar a situação do robô -> ");
}
