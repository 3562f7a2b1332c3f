#include "erp/vendora/adapters/tray/Tray.h"

#include "erp/vendora/adapters/Orders.h"
#include "erp/vendora/adapters/References.h"
#include "erp/vendora/adapters/tray/Connection.h"

namespace Tray {
namespace {

void Open(const TIntegrationRow& row, const TRunSteps& runSteps)
{
    TShopSession session(row);
    session.Http.Headers = JsonClientHeaders();
    session.Settings.Token = CriaToken(session);
    runSteps(session);
}

/// `name` stands in the text of a failure.
TShopStep Step(QString (*run)(TShopSession&), const QString& success, const QString& name, int needs = -1)
{
    const QString error = "Erro ao " + name + " -> ";
    return {.Run = run, .Success = success, .LogError = error, .MailError = error, .Needs = needs};
}

std::vector<TShopStep> HeadOfficeSteps()
{
    TShopStep status = Step(TTrayAtualizacao::AtualizaStatusPedidos, StatusAtualizados, "AtualizaStatusPedidos Tray");
    status.LogStart = "Inicio TrayAtualizacao.AtualizaStatusPedidos";
    TShopStep import = Step(TTrayAtualizacao::ImportaPedidos, PedidosTrayImportados, "ImportaPedidos Tray", 0);
    import.LogStart = "Inicio TrayAtualizacao.ImportaPedidos";

    // Both follow the import: a position that the shop refuses for good must not hold the invoices back.
    const auto afterImport = [](QString (*run)(TShopSession&), const QString& success, const QString& name) {
        TShopStep step = Step(run, success, name, 1);
        step.LogStart = "Inicio " + name;
        step.LogSuccess = name + " --> ";
        return step;
    };
    TShopStep invoices =
        afterImport(TTrayAtualizacao::AtualizaNotasFiscais, NotasIntegradas, "TrayAtualizacao.AtualizaNotasFiscais");
    invoices.IsWanted = [](const TIntegrationRow& row) { return row["ECO_INF"].AsString() == "S"; };
    return {status, import,
            afterImport(TTrayAtualizacao::AtualizaEcommerce, StockSent, "TrayAtualizacao.AtualizaEcommerce"), invoices};
}

} // namespace

const TShop Shop{
    .Platform = TEnumPlataforma::Tray,
    .Begin = "Inicio ImportacaoTrayCorp",
    .End = "Fim ImportacaoTrayCorp",
    .Garment = HeadOfficeSteps(),
    .PointOfSale = {ReferenceStep(TTrayAtualizacao::ImportaReferencias, "TrayAtualizacao"),
                    Step(TTrayAtualizacao::ImportaPedidos, PedidosTrayImportados, "TrayAtualizacao.ImportaPedidos"),
                    Step(TTrayAtualizacao::AtualizaStatusPedidos, StatusAtualizados, "AtualizaStatusPedidoFilial Tray"),
                    Step(TTrayAtualizacao::AtualizaEcommerce, StockSent, "AtualizaEcommercePDV Tray", 1)},
    .Open = Open,
};

} // namespace Tray
