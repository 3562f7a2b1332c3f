#include "erp/foundation/Textos.h"
#include "erp/vendora/adapters/References.h"
#include "erp/vendora/adapters/tray/Connection.h"
#include "erp/vendora/adapters/tray/Tray.h"
#include "erp/vendora/orders/Mappings.h"
#include "platform/rtl/Format.h"
#include "platform/rtl/Text.h"

namespace Tray {
namespace {

struct TSkuClass {
    QString value;

    JSON_MESSAGE(value)
};

struct TVariacaoClass {
    qint64 id = 0;
    /// The ERP's code of the product.
    QString reference;
    /// The colour, then the size.
    QList<TSkuClass> sku;

    JSON_MESSAGE(id, reference, sku)
};

struct TVariantsClass {
    TVariacaoClass variant;

    JSON_MESSAGE(variant)
};

struct TTrayVariacoesClass {
    std::optional<QList<TVariantsClass>> variants;

    JSON_MESSAGE(variants)
};

/// Position 0 stands for all sizes together, so only what has no sizes may get it.
std::optional<int> PosicaoGrade(const TShopSession& session, int produto, const QString& nome)
{
    if (Trim(nome).isEmpty())
        return 0;
    const TFirebirdRows grids = session.Open(
        "select GRADE.* from PRODUTO left join GRADE on GRD_COD = PRO_GRD where PRO_COD = :PRO", {{"PRO", produto}});
    if (grids.IsEmpty())
        return std::nullopt;
    return grids.Row(0)["GRD_COD"].IsNull() ? 0 : PositionInGrid(grids.Row(0), nome);
}

std::optional<TLink> LinkOf(const TShopSession& session, const TVariacaoClass& variant)
{
    const QString subject = Format("Variação %d com a referência '%s' não vinculada: ", variant.id, variant.reference);
    const std::optional<int> produto = ReadProductCode(variant.reference);
    // This fails the page, which is then asked for again until somebody has corrected the variant.
    if (!produto || variant.id <= 0)
        throw EConvertError(subject + "não é um código de produto");

    const QString size = variant.sku.value(1).value;
    if (const std::optional<int> tamanho = PosicaoGrade(session, *produto, size))
        return TLink{*produto, *tamanho, variant.id};
    session.Report(subject + Format("o ERP não tem este produto no tamanho '%s'", size));
    return std::nullopt;
}

/// The links of the first page above that id which gives any.
QList<TLink> NextLinks(TShopSession& session, qint64 after)
{
    while (!session.Stopping()) {
        const QString url = WithToken(session, "/products/variants/") + "&id=" + URLEncode(Format(">%d", after));
        const auto page = ReadAnswer<TTrayVariacoesClass>(AskShop(session, {"GET", url}, TSubject::Products));
        QList<TLink> links;
        qint64 highest = after;
        for (const auto& [variant] : Required(page.variants, "Variants")) {
            if (const std::optional<TLink> link = LinkOf(session, variant))
                links << *link;
            highest = std::max(highest, variant.id);
        }
        if (!links.isEmpty() || highest == after)
            return links;
        after = highest;
    }
    throw EStepEnded(ServiceIsEnding);
}

} // namespace

QString TTrayAtualizacao::ImportaReferencias(TShopSession& session, TReferences wanted)
{
    LogInAsPartner(session);
    try {
        WriteLinksAtOnce(session, NextLinks(session, ReferencesAbove(session, wanted)));
    } catch (const Exception& failure) {
        return "Erro: " + failure.Message();
    }
    session.LogEcommerce.Log("executado comitado 1 ");
    return ReferenciasImportadas;
}

} // namespace Tray
