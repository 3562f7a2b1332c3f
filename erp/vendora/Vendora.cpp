#include "erp/vendora/Vendora.h"

#include "erp/foundation/Sistema.h"
#include "erp/vendora/Office.h"
#include "erp/vendora/adapters/Shop.h"
#include "platform/rtl/Format.h"

namespace {

bool IsTestSector()
{
    return TSistema::GetInstance().GetVerificaSetorTeste("1");
}

bool MustKeepOff(const TIntegrationRow& row)
{
    return !IsTestSector() && IsAmbienteTrabalho(row.Frame, row.Url());
}

/// `sql` ends inside its condition. Nothing when the selection fails, which is logged and mailed after the prefix.
std::optional<TFirebirdRows> SelectRows(const TServedStation& station, const QString& sql, const QString& errorPrefix)
{
    try {
        return station.Erp.Open(sql + " and ECO_PLA in (" + SelectedPlatforms(station.Edition) + ") order by ECO_COD");
    } catch (const EFirebirdError& failure) {
        station.Log(errorPrefix + failure.Message());
        station.Mail.EnviaEmailErro({station.Estacao, station.Erp, {}}, errorPrefix + failure.Message());
        return std::nullopt;
    }
}

/// The station and, in it, the row for which the central web service fell silent last now come last: a bundle that is
/// never answered would otherwise keep the others from asking, in every pass.
void BeginBehind(const std::optional<TChaveEstacao>& silent, QList<TModelEstacao>& stations)
{
    const auto found =
        std::ranges::find_if(stations, [&](const TModelEstacao& station) { return station.Chave() == silent; });
    if (found != stations.end())
        std::rotate(stations.begin(), found + 1, stations.end());
}

/// The index of the row behind that one.
qint64 FirstToServe(const TServedStation& station, const TFirebirdRows& rows)
{
    const int silent = station.Memory.CentralWasSilentFor;
    qint64 first = 0;
    while (first < rows.GetRecordCount() && rows.Row(first)["ECO_COD"].AsInteger() <= silent)
        ++first;
    return first;
}

/// The rows come in the order of their codes.
void ServeRows(const TServedStation& station, const TFirebirdRows& rows, void (*serve)(const TIntegrationRow&))
{
    const qint64 first = FirstToServe(station, rows);
    for (qint64 served = 0; served < rows.GetRecordCount(); ++served) {
        if (station.Stopping())
            return;
        const TIntegrationRow row{station, rows.Row((first + served) % rows.GetRecordCount())};
        try {
            serve(row);
        } catch (const EWalkEnded&) {
            throw;
        } catch (const std::exception& failure) {
            station.ReportUnexpected(ExceptionMessage(failure), row.Url());
        }
    }
}

void ServeGarmentRow(const TIntegrationRow& row)
{
    const bool isTrial = UrlContains(row.Url(), row.Frame.GetSettings(), Setting::NitroDevelopmentAddress) ||
                         row["ECO_NOM"].AsString().contains("TESTE");
    if (!isTrial && MustKeepOff(row))
        return row.Log("2 - E-commerce Magento não realiza atualização automatica em ambiente de trabalho!");

    row.Log("Plataforma Ecommerce Lantix --> " + row["ECO_PLA"].AsString());
    const TShop* shop = FindShop(row["ECO_PLA"].AsInteger());
    if (!shop || shop->Garment.empty())
        return row.Log("Plataforma não identificada para integrações com Lantix!");
    RunShop(*shop, row);
    if (shop->IsMakersOwn)
        row.EnviaSituacaoRobo();
}

void ServePointOfSaleRow(const TIntegrationRow& row)
{
    row.Log("Iniciando manutencao Ecommerce " + row["ECO_COD"].AsString() + '.');
    const TShop* shop = FindShop(row["ECO_PLA"].AsInteger());
    // These two company numbers are the maker's own, for trying things out.
    const int company = row["ECO_CEP"].AsInteger();
    if (company != 7 && company != 15 && !(shop && shop->IsMakersOwn)) {
        if (MustKeepOff(row)) {
            row.Log("E-commerce Torvale Store não realiza atualização automatica em ambiente de trabalho!");
            throw EWalkEnded();
        }
        if (NaoEhDominioParceiro(row.Url(), row.Frame.GetSettings()))
            row.EnviaSituacaoRobo();
    }
    if (shop)
        RunShop(*shop, row);
}

void ProcessaEcommerceLantix(const TServedStation& station)
{
    station.Log("Lantix Localizado ");
    const std::optional<TFirebirdRows> rows =
        SelectRows(station,
                   "select * from ECOMMERCE left join PROPSISTEMA on 1=1 left join EMPRESA on EMP_COD = ECO_EMP "
                   "left join ECOMMERCEFILIAL on EFI_EMP = ECO_EMP and EFI_ECO = ECO_COD and EFI_FIL = 1 "
                   "where ECO_EMP = 1 and ECO_STS = 'A'",
                   "48 - Erro ao consultar e-commerce -> ");
    if (!rows)
        return;
    if (rows->IsEmpty())
        return station.Log("47 - Nenhum ecommerce configurado");
    station.Log("46 - Conectado: " + rows->Row(0)["ECO_NOM"].AsString());
    station.Log(Format("Quantidade Plataformas identificadas --> %d", rows->GetRecordCount()));
    ServeRows(station, *rows, ServeGarmentRow);
}

void ProcessaEcommercePDV(const TServedStation& station)
{
    station.Log("PDV Localizado");
    const std::optional<TFirebirdRows> rows =
        SelectRows(station, "select * from ECOMMERCE where ECO_SIT = 'A'", "Erro ao consultar e-commerce -> ");
    if (!rows)
        return;
    if (rows->IsEmpty())
        station.Log("E-commerce não cadastrado");
    ServeRows(station, *rows, ServePointOfSaleRow);
}

} // namespace

void TVendora::TimerTimer()
{
    FCentral.IsSilent = FCentral.IgnoresHeartbeats = false;
    const auto serves = [this](const TModelEstacao& estacao) {
        FThread.Log(estacao.ToString());
        if (estacao.isTorvaleEcommerce())
            FThread.Log("mEstacaoAtiva.isTorvaleEcommerce");
        return estacao.isTorvaleEcommerce();
    };
    FThread.WalkStations({.StartLines = {"podeExecutar(vendora)"},
                          .Serves = serves,
                          .Work = std::bind_front(&TVendora::ServeStation, this),
                          .TickLines = {IsTestSector() ? "Ambiente de teste" : "Ambiente de producao"},
                          .Arrange = std::bind_front(BeginBehind, std::cref(FCentral.Station))});
}

void TVendora::ServeStation(const TModelEstacao& estacao, TFirebirdConnection& erp)
{
    FThread.Log("Conectado em: " + erp.GetConnectionText());
    FThread.Log(Format("Contrato: %s Filial: %d", estacao.Contrato, estacao.Filial));
    if (!FCentral.IsSilent && !FCentral.IgnoresHeartbeats)
        FMail.ReadAddresses();

    TStationMemory& memory = FMemories[erp.GetConnectionText()];
    const auto served = [&](TEdition edition) {
        return TServedStation{FThread.GetFrame(), FOptions, FMail, estacao, erp, memory, FCentral, edition};
    };
    const QString sistema = estacao.identificarSistema();
    if (sistema.contains("LANTIX"))
        ProcessaEcommerceLantix(served(TEdition::Garment));
    else if (sistema.contains("MERRANT"))
        ProcessaEcommercePDV(served(TEdition::PointOfSale));
}

void SetUpVendora(TServiceThread& thread, const TVendoraOptions& options)
{
    thread.AddTimer("VENDORA", [vendora = std::make_shared<TVendora>(thread, options)] { vendora->TimerTimer(); });
}
