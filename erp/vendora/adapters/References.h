#pragma once

// A link ties a product in one size to the shop's id for it. Shops that know the ERP's codes tell them in a listing.

#include "erp/vendora/adapters/Shop.h"

inline const QString ReferenciasImportadas = "Atualizacao referencia concluida!";

struct TLink {
    int Produto = 0;
    int Tamanho = 0;
    qint64 Integracao = 0;
};

/// One page of a shop's products. The texts name a variation and say why it gives no link.
struct TLinkPage {
    QList<TLink> Links = {};
    /// These are logged.
    QStringList Skipped = {};
    /// These also make the step's result an error.
    QStringList Unreadable = {};
    bool IsLast = true;
};

/// Asks for the page with that number. Raises when it cannot be read.
using TReadLinkPage = std::function<TLinkPage(int number)>;

/// Walks the pages from 1, and writes the links of all that could be read.
QString ImportReferences(TShopSession& session, const TReadLinkPage& readPage);

/// For a shop that numbers its links, and lists those above an id.
enum class TReferences { OnlyNew, All };
/// The id above which such a shop is asked.
qint64 ReferencesAbove(const TIntegration& integration, TReferences wanted);

/// Only a new or changed link is written, for the ERP takes each written row as due again. Answers whether it was.
bool WriteLink(const TIntegration& integration, const TLink& link);
/// All or none, for a shop that is asked only for what lies above the highest id stored.
void WriteLinksAtOnce(const TIntegration& integration, const QList<TLink>& links);

/// A size position as a shop's text gives it; nothing for another text.
std::optional<int> ReadSizePosition(const QString& text);
/// Nothing unless the text is a whole number of 32 bits.
std::optional<int> ReadProductCode(const QString& text);

/// The first step of a shop at the point of sale. `adapter` is its name in the log.
TShopStep ReferenceStep(QString (*run)(TShopSession&), const QString& adapter, const QString& logStart = {});
