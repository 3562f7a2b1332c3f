#include "erp/foundation/models/Properties.h"
#include "erp/vendora/adapters/Silence.h"
#include "erp/vendora/adapters/tray/Connection.h"
#include "erp/vendora/adapters/tray/Tray.h"
#include "platform/rtl/Format.h"

namespace Tray {
namespace {

struct TProductCfopClass {
    QString product_id, variation_id, cfop;

    JSON_MESSAGE(product_id, variation_id, cfop)
};

struct TTrayNotaFiscalDTO {
    QString issue_date, key, link, number, serie;
    Currency value;
    QString xml_danfe;
    QList<TProductCfopClass> ProductCfop;

    JSON_MESSAGE(issue_date, key, link, number, serie, value, xml_danfe, ProductCfop)
};

/// For the invoices that are to be sent. State 3 is that of an invoice which the authority has accepted.
QString InvoiceSql(const TShopSession& session, const QString& columns, const QString& joins = {})
{
    const QString wanted = session.Settings.NotaFiscal == 0 ? "ECN_ENV = 'N'" : "NFS_COD = :ONLY";
    return "select " + columns + " from ECOMMERCENF join NOTAFISCAL on NFS_COD = ECN_NFS" + joins +
           " where ECN_EMP = :EMP and ECN_ECO = :ECO and NFS_STS = '3' and " + wanted;
}

/// Without their XML, because there may be thousands.
TFirebirdRows ListInvoices(const TShopSession& session)
{
    return session.Open(InvoiceSql(session, "ECN_NFS, NFS_NRO") + " order by ECN_NFS",
                        {{"ONLY", session.Settings.NotaFiscal}});
}

/// No row when the invoice was cancelled, or sent by another installation, since it was listed.
TFirebirdRows ReadInvoice(const TShopSession& session, int invoice)
{
    return session.Open(InvoiceSql(session, "ECN_NFS, ECN_INT, NFS_SER, NFS_NRO, NFS_CHA, NFS_DHD, NFS_TON, NFE_XML",
                                   " left join NOTAFISCALNFE on NFE_NFS = NFS_COD") +
                            " and ECN_NFS = :NFS",
                        {{"ONLY", session.Settings.NotaFiscal}, {"NFS", invoice}});
}

QList<TProductCfopClass> Items(const TShopSession& session, int invoice)
{
    QString soldSize = "case";
    for (int position = 1; position < SizeCount; ++position)
        soldSize += Format(" when %s > 0 then %d", SizeColumn("MOI_Q", position), position);
    soldSize += Format(" else %d end", SizeCount);

    QList<TProductCfopClass> items;
    for (const TFirebirdRow row : session.Open(
             "select ECE_IDE, ECE_IDI, NFI_CFO from NOTAFISCALITENS left join MOVIMENTOITENS on MOI_COD = NFI_MOI "
             "left join ECOMMERCEESTOQUE on ECE_EMP = :EMP and ECE_ECO = :ECO and ECE_PRO = NFI_PRO "
             "and ECE_TAM = " +
                 soldSize + " where NFI_NFS = :NFS",
             {{"NFS", invoice}})) {
        items.append({QString::number(row["ECE_IDE"].AsInt64()), QString::number(row["ECE_IDI"].AsInt64()),
                      row["NFI_CFO"].AsString()});
    }
    return items;
}

void SendInvoice(TShopSession& session, const TFirebirdRow& row)
{
    const int invoice = row["ECN_NFS"].AsInteger();
    const qint64 order = row["ECN_INT"].AsInt64();
    const TTrayNotaFiscalDTO body{.issue_date = row["NFS_DHD"].AsDate().toString(Qt::ISODate),
                                  .key = row["NFS_CHA"].AsString(),
                                  .link = "[DEFAULT]",
                                  .number = row["NFS_NRO"].AsString(),
                                  .serie = row["NFS_SER"].AsString(),
                                  .value = row["NFS_TON"].AsCurrency(),
                                  .xml_danfe = row["NFE_XML"].AsString(),
                                  .ProductCfop = Items(session, invoice)};
    const THttpResponse response = session.Send(
        {.Method = "POST", .Url = WithToken(session, Format("/orders/%d/invoices/", order)), .Body = BodyOf(body)});
    if (!response.Body.contains("This value has already been taken"))
        RequireAccepted(response);
    session.ExecSQL("update ECOMMERCENF set ECN_ENV = 'S' "
                    "where ECN_EMP = :EMP and ECN_ECO = :ECO and ECN_NFS = :NFS and ECN_INT = :NUMERO",
                    {{"NFS", invoice}, {"NUMERO", order}});
}

} // namespace

QString TTrayAtualizacao::AtualizaNotasFiscais(TShopSession& session)
{
    const TFirebirdRows invoices = ListInvoices(session);
    if (!invoices.IsEmpty())
        LogInAsPartner(session);

    QString result = NotasIntegradas;
    TSilenceRule silence(session);
    for (const TFirebirdRow invoice : invoices) {
        if (session.Stopping())
            return ServiceIsEnding;
        try {
            for (const TFirebirdRow due : ReadInvoice(session, invoice["ECN_NFS"].AsInteger()))
                silence.Ask([&] { SendInvoice(session, due); });
        } catch (const std::exception& failure) {
            result = DescribeFailure(session, failure, TRefusalLayout::Compact);
            session.Log("Nota fiscal " + invoice["NFS_NRO"].AsString() + " não enviada -> " + result);
            if (IsSilence(failure))
                break;
        }
    }
    return result;
}

} // namespace Tray
