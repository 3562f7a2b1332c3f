#include "erp/vendora/adapters/store/Store.h"

#include "erp/foundation/models/Pedido.h"
#include "erp/vendora/adapters/store/Session.h"
#include "erp/vendora/stock/Batch.h"

namespace Store {
namespace {

struct TEmpresa {
    QString contrato;
    QList<TMarcas> marcas;

    JSON_MESSAGE(contrato, marcas)
};

struct TStoreMarcas {
    QList<TEmpresa> empresa;

    JSON_MESSAGE(empresa)
};

/// A failure after the login is logged, and leaves no brand to serve.
QList<TEmpresa> LoadCompanies(TStoreSession& store)
{
    store.CriaIdHTTP("admin");
    QList<TEmpresa> companies;
    const auto load = [&] {
        const QString url =
            store.Url.urlAdmin + "/marcas/empresa/" + store.Row.Estacao.Contrato.toUtf8().toPercentEncoding();
        store.Log("Carregando as marcas.");
        store.Log("URL: " + url);
        const THttpResponse response = store.Ask({"GET", url});
        companies = ReadAnswer<TStoreMarcas>(response).empresa;
        store.Log(response.Body);
        store.Log("Marcas carregadas.");
    };
    store.Row.Frame.GetLog().Attempt(load, "Erro ao carregar as marcas: ");
    return companies;
}

void Open(const TIntegrationRow& row, const TRunSteps& runSteps)
{
    const bool atHeadOffice = row.Edition == TEdition::Garment;
    if (atHeadOffice && row["ECO_COD"].AsInteger() != StoreEcommerce)
        return;
    TStoreSession store(row);
    const auto announce = [&](const QString& subject) {
        if (atHeadOffice)
            row.Log("Iniciando integracao Torvale STORE" + subject);
    };
    if (!atHeadOffice)
        row.Log("Ambiente: " + store.Url.Dominio);

    const QList<TEmpresa> companies = LoadCompanies(store);
    announce({});
    for (const TEmpresa& company : companies) {
        announce(": EMPRESA - " + company.contrato);
        for (const TMarcas& brand : company.marcas) {
            announce(": MARCA - " + brand.url);
            store.Marca = brand;
            runSteps(store);
        }
    }
}

TShopStep StockAfterImport()
{
    TShopStep step = BatchStep(TStoreAtualizacao::AtualizaEstoquePDV);
    step.Needs = 1;
    return step;
}

} // namespace

const TShop Shop{
    .Platform = TEnumPlataforma::TorvaleStore,
    .Garment = {{TStoreAtualizacao::ImportaReferenciasStore},
                {TStoreAtualizacao::ImportaPedidosStore},
                {TStoreAtualizacao::AtualizaPedidosStore},
                {TStoreAtualizacao::AtualizaEstoqueStoreMatrizN}},
    .PointOfSale = {{TStoreAtualizacao::ImportaReferenciasStore},
                    {.Run = TStoreAtualizacao::ImportaPedidosStore, .Success = PedidosStoreImportados},
                    {TStoreAtualizacao::AtualizaPedidosStore},
                    StockAfterImport(),
                    {TStoreAtualizacao::VerificaSolicitacaoCliente}},
    .Open = Open,
    .IsMakersOwn = true,
};

} // namespace Store
