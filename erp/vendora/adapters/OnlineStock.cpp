#include "erp/vendora/adapters/OnlineStock.h"

#include "erp/vendora/orders/Mappings.h"
#include "erp/vendora/stock/Bundle.h"
#include "erp/vendora/stock/Marks.h"

namespace {

const QString LinksWithGrids = " from ECOMMERCEESTOQUE left join PRODUTO on PRO_EMP = ECE_EMP and PRO_COD = ECE_PRO "
                               "left join GRADE on GRD_COD = PRO_GRD where ECE_EMP = :EMP and ECE_ECO = :ECO";

QStringList OnlineBranches(const TShopSession& session)
{
    QStringList branches;
    for (const TFirebirdRow row : session.Open("select EFI_FIL from ECOMMERCEFILIAL where EFI_EMP = :EMP and EFI_ECO = "
                                               ":ECO and EFI_ONL = 'S' order by 1"))
        branches << row.Field(0).AsString();
    return branches;
}

/// Unlike a mark, the value may go down.
void StoreInRow(const TShopSession& session, const QString& column, int value)
{
    session.RunLocked([&] {
        session.ExecSQL("update ECOMMERCE set " + column + " = :CODE where ECO_EMP = :EMP and ECO_COD = :ECO",
                        {{"CODE", value}});
    });
}

void EnviaEstoqueWebService(const TShopSession& session)
{
    // Older versions wrote ECO_UPP into all rows, so it may lie above this row's ids.
    const qint64 highest = TDAOEcommerceEstoque::UltimaInclusaoReferencia(session);
    if (highest <= 0 || highest == session.Row["ECO_UPP"].AsInt64())
        return;

    QList<EcommerceProdutoEstoque> links;
    for (const TFirebirdRow row : session.Open("select ECE_PRO, ECE_IDI, " + BySize("GRD_G", "'UN'") + LinksWithGrids +
                                                   " and ECE_IDI > :AFTER order by ECE_IDI",
                                               {{"AFTER", session.Settings.UltimaPublicacaoProOnline}})) {
        links.append({.codigoEcommerce = session.Settings.ID,
                      .codigoProduto = row.Field(0).AsInteger(),
                      .tamanhoProduto = row.Field(2).AsString(),
                      .codigoInclusao = row.Field(1).AsInteger()});
    }
    if (!links.isEmpty() && EnviaMaloteEcommerce(session, {.listaProduto = links}, TOptionalMembers::WithSpecified))
        StoreInRow(session, "ECO_UPP", links.last().codigoInclusao);
}

/// The quantities that differ from those stored, by product and size. The service sends its whole list each time.
QMap<std::pair<int, int>, qint64> ChangedQuantities(const TShopSession& session,
                                                    const QList<EcommerceProdutoEstoque>& stock)
{
    const TFirebirdRows links = session.Open("select ECE_PRO, ECE_TAM, ECE_QTO, GRADE.*" + LinksWithGrids);
    QHash<int, qint64> rowOfProduct;
    for (qint64 index = 0; index < links.GetRecordCount(); ++index)
        rowOfProduct.insert(links.Row(index).Field(0).AsInteger(), index);

    QHash<std::pair<int, int>, qint64> reported;
    for (const EcommerceProdutoEstoque& item : stock) {
        if (!rowOfProduct.contains(item.codigoProduto))
            continue;
        const TFirebirdRow grid = links.Row(rowOfProduct[item.codigoProduto]);
        const int tamanho = PositionInGrid(grid, item.tamanhoProduto.value_or(QString())).value_or(1);
        reported.insert({item.codigoProduto, tamanho},
                        Currency::FromDouble(item.quantidadeEstoque).Scaled() / Currency::Scale);
    }

    QMap<std::pair<int, int>, qint64> changed;
    for (const TFirebirdRow link : links) {
        const auto found = reported.constFind({link.Field(0).AsInteger(), link.Field(1).AsInteger()});
        if (found != reported.cend() && (link.Field(2).IsNull() || link.Field(2).AsInt64() != *found))
            changed.insert(found.key(), *found);
    }
    return changed;
}

void TakeOnlineStock(const TShopSession& session, const QStringList& branches)
{
    const QList<EcommerceProdutoEstoque> stock = AskCentralService(session, [&](servicowebSoap& central) {
        return central.GetListaEcommerceEstoque(session.Row.Frame.GetSettings().Get(Setting::WebServiceToken),
                                                session.Row.Estacao.Contrato, branches.join(','), session.Settings.ID,
                                                session.Settings.UltimaAtualizacaoEtqOnline);
    });
    if (stock.isEmpty())
        return;

    // Stock that is waiting to be pushed would lose its flag: that position follows in the next pass.
    const QString sql = "update ECOMMERCEESTOQUE set ECE_QTO = :QTO, ECE_STS = 'N' "
                        "where ECE_EMP = :EMP and ECE_ECO = :ECO and ECE_PRO = :PRO and ECE_TAM = :TAM" +
                        QString(session.Settings.SendsStock() ? " and ECE_STS is distinct from 'A'" : "");
    const QMap<std::pair<int, int>, qint64> changed = ChangedQuantities(session, stock);
    for (auto each = changed.begin(); each != changed.end() && !session.Stopping(); ++each) {
        session.RunUnlessBusy([&] {
            session.ExecSQL(sql, {{"QTO", *each}, {"PRO", each.key().first}, {"TAM", each.key().second}});
        });
    }

    const int newest = std::ranges::max(stock, {}, &EcommerceProdutoEstoque::codigoAtualizacao).codigoAtualizacao;
    if (newest > 0 && newest != session.Row["ECO_UAE"].AsInt64())
        StoreInRow(session, "ECO_UAE", newest);
}

} // namespace

void ImportaEstoqueOnline(const TShopSession& session)
{
    TLogTorvale& log = session.Row.Frame.GetLog();
    const auto exchange = [&] {
        const QStringList branches = OnlineBranches(session);
        if (branches.isEmpty())
            return;
        log.Attempt([&] { EnviaEstoqueWebService(session); }, "Erro ao enviar os produtos do estoque online -> ");
        TakeOnlineStock(session, branches);
    };
    log.Attempt(exchange, "Erro ao importar o estoque online -> ");
}
