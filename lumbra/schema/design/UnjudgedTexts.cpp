#include "lumbra/schema/design/UnjudgedTexts.h"

#include "lumbra/schema/design/DesignChange.h"
#include "lumbra/schema/items/SQLText.h"
#include "lumbra/sql/grammar/Scanner.h"
#include "platform/rtl/Localize.h"

namespace {

constexpr const char* NamesSomething =
    "The design was not applied, because %s names %s and cannot be examined here: it "
    "may then fail or do something else.";
constexpr const char* GoesByColumns = "The design was not applied, because %s goes by the columns of %s as they are "
                                      "now and cannot be examined here: it may then fail or do something else.";

/// The words of a view's query, or of a trigger behind its table's name. Keywords may be names too.
class TWords {
public:
    explicit TWords(const TDDLItem& item) : FSQL(item.SQL)
    {
        for (const TSymbol& symbol : SQLiteScanner().ScanAll(FSQL))
            FWords.append({symbol.Kind, LowerCase(UnquoteIdentifier(symbol.TextIn(FSQL).toString()))});
        const bool isView = item.ItemType == TDDLItemType::View;
        FStart = std::ranges::find(FWords, isView ? sym::As : sym::On, &TWord::Kind) - FWords.begin() + 1;
        if (!isView)
            FStart += KindAt(FStart + 1) == sym::Dot ? 3 : 1;
    }

    bool Names(const QString& name) const
    {
        return AnyPlaceOf(name, [](qsizetype) { return true; });
    }

    bool NamesOneOf(const QStringList& names) const
    {
        return std::ranges::any_of(names, [this](const QString& name) { return Names(name); });
    }

    bool NamesWithoutTable(const QString& column) const
    {
        return AnyPlaceOf(column, [this](qsizetype at) { return KindAt(at - 1) != sym::Dot; });
    }

    /// Behind NEW or OLD.
    bool NamesInRow(const QString& column) const
    {
        return AnyPlaceOf(column, [this](qsizetype at) { return IsInRow(at); });
    }

    bool NamesOutsideRow(const QString& column) const
    {
        return AnyPlaceOf(column, [this](qsizetype at) { return !IsInRow(at); });
    }

    bool JoinsNaturally() const { return Has(sym::Natural); }

    bool NumbersFullTextColumns() const
    {
        return Has(sym::Match) && NamesOneOf({"bm25", "highlight", "matchinfo", "offsets", "snippet"});
    }

    bool GoesByPosition(const QStringList& tables) const
    {
        const auto lacksColumnList = [this](qsizetype at) {
            const int next = KindAt(at + (KindAt(at + 1) == sym::As ? 3 : 1));
            return KindAt(at - 1) == sym::Into && next != sym::OpenParen && next != sym::Default;
        };
        const bool passesColumnsOn =
            Has(sym::Into) || Has(sym::Union) || Has(sym::Except) || Has(sym::Intersect) || NamesResultColumns();
        return (passesColumnsOn && SelectsStar(FSQL)) ||
               std::ranges::any_of(tables, [&](const QString& table) { return AnyPlaceOf(table, lacksColumnList); });
    }

private:
    struct TWord {
        int Kind;
        QString Name;
    };

    int KindAt(qsizetype at) const { return at >= 0 && at < FWords.size() ? FWords[at].Kind : sym::Eof; }
    bool Has(int kind) const { return std::ranges::find(FWords, kind, &TWord::Kind) != FWords.end(); }

    bool IsInRow(qsizetype at) const
    {
        return KindAt(at - 1) == sym::Dot && (FWords[at - 2].Name == u"new" || FWords[at - 2].Name == u"old");
    }

    /// As in "v(a, b) AS SELECT" and "WITH c(a, b) AS (".
    bool NamesResultColumns() const
    {
        constexpr TSymbolSet QueryStarts = {sym::Select, sym::With, sym::OpenParen};
        for (qsizetype at = 0; at < FWords.size(); ++at) {
            if (KindAt(at) == sym::CloseParen && KindAt(at + 1) == sym::As && QueryStarts.Contains(KindAt(at + 2)))
                return true;
        }
        return false;
    }

    bool AnyPlaceOf(const QString& name, const std::function<bool(qsizetype)>& counts) const
    {
        const QString folded = LowerCase(name);
        for (qsizetype at = FStart; at < FWords.size(); ++at) {
            if (FWords[at].Kind != sym::StringLiteral && FWords[at].Name == folded && counts(at))
                return true;
        }
        return false;
    }

    QString FSQL;
    QList<TWord> FWords;
    qsizetype FStart = 0;
};

} // namespace

TUnjudgedTexts::TUnjudgedTexts(const QList<const TDDLItem*>& dependants) : FDependants(dependants) {}

void TUnjudgedTexts::Add(const TDDLItem& item, const TDDLItem& owner, const QString& objection)
{
    FTexts.append({&item, &owner, objection.contains(u"no such column") || objection.contains(u"has no column")});
}

/// The object, and the views through which its columns may be reached.
QStringList TUnjudgedTexts::FindSources() const
{
    QStringList sources{FDependants.front()->Name};
    QList<std::pair<QString, TWords>> views;
    for (const TDDLItem* item : FDependants.sliced(1)) {
        if (item->ItemType == TDDLItemType::View)
            views.emplaceBack(item->Name, TWords(*item));
    }
    for (qsizetype index = 0; index < sources.size(); ++index) {
        for (const auto& [name, words] : std::as_const(views)) {
            if (words.Names(sources[index]) && !sources.contains(name))
                sources.append(name);
        }
    }
    return sources;
}

void TUnjudgedTexts::Verify(const TColumnOutcome& outcome) const
{
    if (FTexts.isEmpty())
        return;
    const TDDLItem& object = *FDependants.front();
    const QStringList sources = FindSources();
    for (const TText& text : FTexts) {
        const TWords words(*text.Item);
        const bool reads = words.NamesOneOf(sources);
        const auto refuseIf = [&](bool isInDoubt, const char* reason, const QString& name) {
            if (isInDoubt)
                throw EDesignRefused(Localize(reason, text.Item->GetShortName(), QuoteNameIfNeeded(name)));
        };
        refuseIf(outcome.LeavesItsName && words.Names(object.Name), NamesSomething, object.Name);
        for (const QString& column : outcome.Deleted) {
            refuseIf((reads && words.NamesOutsideRow(column)) ||
                         (sources.contains(text.Owner->Name) && words.NamesInRow(column)),
                     NamesSomething, column);
        }
        if (!reads)
            continue;
        for (const QString& column : outcome.NewNames)
            refuseIf(!text.LacksColumn && words.NamesWithoutTable(column), NamesSomething, column);
        const bool changesNames = !outcome.Deleted.isEmpty() || !outcome.NewNames.isEmpty();
        refuseIf((changesNames && words.JoinsNaturally()) || (outcome.Moved && words.NumbersFullTextColumns()) ||
                     ((outcome.Moved || outcome.ChangesCount) && words.GoesByPosition(sources)),
                 GoesByColumns, object.Name);
    }
}
