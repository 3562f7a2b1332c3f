#include "erp/vendora/adapters/mkommerce/MKommerce.h"

namespace MKommerce {
namespace {

const QString StockSent = "Atualizaçao produtos realizada com sucesso!";
const TOrderSource Orders{.ListPage = ListagemPedido, .Fetch = Pedido, .ListsByCreation = true};

void Open(const TIntegrationRow& row, const TRunSteps& runSteps)
{
    TShopSession session(row);
    session.Http.Headers = {{"Accept", "*/*"},
                            {"Accept-Charset", "utf-8"},
                            {"Accept-Language", "en-US,en;q=0.8"},
                            {"Content-Encoding", "multipart/form-data"},
                            {"User-Agent", "Mozilla/3.0 (compatible;IndyLibrary)"}};
    // The token's third part is only a version.
    session.Secrets = session.Settings.Token.toUtf8().split(' ').mid(0, 2);
    runSteps(session);
}

} // namespace

const TShop Shop{
    .Platform = TEnumPlataforma::MKommerce,
    .Begin = "Inicio Importacao MKommerce",
    .End = "Fim Importacao MKommerce",
    .Garment = {StatusStep(TMKommerceAtualizacao::AtualizaStatus, "MKommerceAtualizacao", "MKommerce"),
                ImportStep(TMKommerceAtualizacao::ImportaPedidos, "MKommerceAtualizacao", "MKommerce"),
                StockStep(TMKommerceAtualizacao::AtualizaEcommerce, "MKommerceAtualizacao", StockSent,
                          "Erro na Atualizacao Estoque valor MKommerce -> ")},
    .Open = Open,
};

QList<TFormField> CriaFormDataMKommerce(const TVOEcommerce& settings)
{
    const QByteArrayList parts = settings.Token.toUtf8().split(' ');
    if (parts.size() < 3)
        throw EStepEnded("O token do MKommerce deve ter três partes: chave, credencial e versão");
    return {{"identidade", settings.Usuario.toUtf8()},
            {"credencial", parts[1]},
            {"appKey", parts[0]},
            {"version", parts[2]}};
}

THttpRequest FormRequest(const TVOEcommerce& settings, const QString& operation, const QList<TFormField>& fields)
{
    return {.Method = "POST", .Url = settings.URL + operation, .Form = CriaFormDataMKommerce(settings) + fields};
}

QString TMKommerceAtualizacao::AtualizaStatus(TShopSession& session)
{
    return UpdateOrderStatus(session, Orders);
}

QString TMKommerceAtualizacao::ImportaPedidos(TShopSession& session)
{
    return ImportOrders(session, Orders);
}

QString TMKommerceAtualizacao::AtualizaEcommerce(TShopSession& session)
{
    TStockPush push(session, {.Ids = TNeededIds::OfSizeAndProduct, .SecondList = true});
    if (push.IsEmpty())
        return StockSent;
    const TListCodes lists = BuscaTabelasPreco(session);
    if (lists.Standard == 0 && lists.Auxiliary == 0) {
        const QString error = "Erro na definicao das pautas!";
        session.LogEcommerce.Log(error);
        return error;
    }
    return push.SendEach(std::bind_front(AtualizaEstoqueValor, std::ref(session), lists)).value_or(StockSent);
}

} // namespace MKommerce
