#include "erp/vendora/stock/Bundle.h"

#include "erp/vendora/stock/Marks.h"
#include "platform/archive/Zip.h"
#include "platform/rtl/Format.h"

namespace {

const QString NothingToSend = "Não existem movimentos a transmitir! ";

QList<EcommerceProdutoEstoque> StockList(const TFirebirdRows& rows, int ecommerce)
{
    QList<EcommerceProdutoEstoque> list;
    list.reserve(rows.GetRecordCount());
    for (const TFirebirdRow row : rows) {
        list.append({.codigoEcommerce = ecommerce,
                     .codigoProduto = row.Field(0).AsInteger(),
                     .tamanhoProduto = row.Field(1).AsString(),
                     .quantidadeEstoque = row.Field(2).AsFloat()});
    }
    return list;
}

void SendDuePositions(const TShopSession& session)
{
    const TChanges<TFirebirdRows> due = ReadMarkedChanges(session, StockStampSql, BundleSql());
    // The generator also counts the positions of other integrations.
    if (due.Rows.IsEmpty())
        return session.Log(NothingToSend);

    const qint64 last = due.Rows.GetRecordCount() - 1;
    const qint64 stamp = due.Rows.Row(last)["ECE_UAT"].AsInt64();
    session.Log(Format("Azure mIndiceAtualizacao %d mIndiceEstoque %d.", stamp, last));
    if (!EnviaMaloteEcommerce(session, {.listaEstoque = StockList(due.Rows, session.Settings.ID)}) || !due.Complete)
        return;
    session.Log(Format("Azure mIndiceAtualizacao %d.", stamp));
    session.RunLocked([&] { MoveMark(session, "ECO_UAT", stamp); });
}

} // namespace

std::unique_ptr<servicowebSoap> CentralService(const TShopSession& session)
{
    session.Row.RequireCentral();
    TTransferOptions transfer = TWebServiceSettings().Transfer;
    transfer.Timeout = session.Options.CentralTimeout;
    transfer.IsCancelled = session.Http.Options.IsCancelled;
    return GetservicowebSoap(session.Row.Frame.GetSettings(), transfer);
}

bool EnviaMaloteEcommerce(const TShopSession& session, MaloteEcommerce malote, TOptionalMembers optional)
{
    malote.token = session.Row.Frame.GetSettings().Get(Setting::WebServiceToken);
    malote.filial = {.codigo = session.Settings.Filial, .contrato = session.Row.Estacao.Contrato, .apelido = ""};
    // In memory, because the bundle holds the access token.
    const QByteArray zip = ZipToMemory({{"mMaloteEcommerce.json", RecordToJson(malote, optional)}});
    const QString reply =
        AskCentralService(session, [&](servicowebSoap& central) { return central.SetTorvaleMaloteEcommerceByte(zip); });
    if (!reply.startsWith('0'))
        session.Log("O malote foi recusado: " + reply);
    return reply.startsWith('0');
}

QString ManutencaoEcommerceAzure(TShopSession& session)
{
    session.Log(Format("Iniciando manutencao Ecommerce AZURE %d.", session.Settings.ID));
    const TFirebirdRows rows =
        session.Open("select gen_id(GEN_ECE_UAT, 0), ECO_UAT from ECOMMERCE where ECO_COD = :ECO");
    const qint64 generator = rows.IsEmpty() ? -1 : rows.Row(0).Field(0).AsInt64();
    const qint64 mark = rows.IsEmpty() ? -1 : rows.Row(0).Field(1).AsInt64();
    session.Log(Format("Azure mGenerator %d mPropriedade %d.", generator, mark));
    if (mark >= generator)
        return NothingToSend;
    session.Row.Frame.GetLog().Attempt([&] { SendDuePositions(session); }, "Erro montagem estoque OnLine! ");
    return {};
}

QString BundleSql()
{
    return "select PRO_COD, " + BySize("GRD_G", "'UN'") + ", " + BySize("PRO_Q", "PRO_QTD") +
           ", ECE_UAT from ECOMMERCEESTOQUE left join PRODUTO on PRO_COD = ECE_PRO left join GRADE on GRD_COD = "
           "PRO_GRD "
           "where ECE_ECO = :ECO and ECE_UAT > (select coalesce(ECO_UAT, 0) from ECOMMERCE where ECO_COD = :ECO) "
           "and ECE_UAT <= :UPTO and PRO_COD is not null order by ECE_UAT";
}
