#include "lumbra/sql/model/Expressions.h"

#include "lumbra/sql/SQLBuilder.h"
#include "lumbra/sql/grammar/HelperParser.h"
#include "lumbra/sql/model/Queries.h"
#include "platform/rtl/Exceptions.h"
#include "platform/rtl/Localize.h"
#include "platform/rtl/Text.h"

#include <typeinfo>

namespace {

/// For final classes, and several times quicker than `dynamic_cast`: this runs for every token.
template <class Final, class Element>
Final* AsExactly(Element* element)
{
    return element && &typeid(*element) == &typeid(Final) ? static_cast<Final*>(element) : nullptr;
}

/// The text by which an item takes part in the layout; none for names, which are quoted, and for nested elements.
QStringView LayoutWord(const TSQLBase* element)
{
    const auto* item = AsExactly<const TSQLItem>(element);
    return item && item->SQLToken != stIdentifier && item->SQLToken != stCollateOption ? item->Value : QStringView();
}

/// How far one list has been written.
struct TListCursor {
    const TSQLBaseItemList* Items;
    std::size_t Next = 0;
    bool InsideBetween = false;

    void WriteSeparator(TSQLBuilder& sql)
    {
        const QStringView before = LayoutWord((*Items)[Next - 1].get());
        const QStringView after = LayoutWord((*Items)[Next].get());
        if (SameText(after, u"BETWEEN"))
            InsideBetween = true;

        if (SameText(after, u"AND") && std::exchange(InsideBetween, false))
            sql.Append(" ");
        else if (SameText(after, u"AND") || SameText(after, u"OR"))
            sql.NewLine();
        else if (SameText(before, u"OR"))
            sql.Append("  ");
        else if (before != u"(" && before != u"." && after != u")" && after != u"," && after != u".")
            sql.Append(" ");
    }
};

/// The expression of a statement that is SELECT, that expression and at most an alias; null for any other.
TExpr* SoleExpression(TSQLStmt& statement)
{
    const auto* select = dynamic_cast<TSelectStmt*>(&statement);
    if (!select || !select->CompoundSelectCores.empty() || !select->OrderingTerms.empty() || select->LimitExpr)
        return nullptr;
    const TSelectCore& core = *select->SelectCore;
    const bool hasClauses = core.Distinct || core.All || core.JoinSource || core.Where || !core.GroupByTerms.empty() ||
                            !core.WindowDefns.empty();
    return hasClauses || core.Columns.size() != 1 ? nullptr : core.Columns.front()->Expr.get();
}

} // namespace

void TSQLItem::Write(TSQLBuilder& sql) const
{
    switch (SQLToken) {
    case stKeyword: sql.AppendKeyword(Value); break;
    case stFunction: sql.AppendFunction(Value); break;
    case stIdentifier:
    case stCollateOption: sql.AppendIdentifier(Value); break;
    default: sql.Append(Value);
    }
}

TSQLList::~TSQLList()
{
    while (!Items.empty()) {
        const std::unique_ptr<TSQLBase> item = std::move(Items.back());
        Items.pop_back();
        if (auto* nested = AsExactly<TExpr>(item.get())) {
            std::move(nested->Items.begin(), nested->Items.end(), std::back_inserter(Items));
            nested->Items.clear();
        }
    }
}

void TSQLList::Add(TSQLToken token, QString value)
{
    Items.push_back(std::make_unique<TSQLItem>(token, std::move(value)));
}

void TSQLList::Write(TSQLBuilder& sql) const
{
    std::vector<TListCursor> open{{&Items}};
    while (!open.empty()) {
        TListCursor& list = open.back();
        if (list.Next == list.Items->size()) {
            open.pop_back();
            continue;
        }
        if (list.Next > 0)
            list.WriteSeparator(sql);
        const auto& item = (*list.Items)[list.Next++];
        if (const auto* nested = AsExactly<const TExpr>(item.get()))
            open.push_back({&nested->Items});
        else
            sql.Append(item);
    }
}

void TExpr::SetText(const QString& text)
{
    Items.clear();
    if (text.isEmpty())
        return;
    const std::unique_ptr<TSQLStmt> statement = ParseSingleStatement("SELECT " + text);
    TExpr* expression = SoleExpression(*statement);
    if (!expression)
        throw Exception(Localize("Could not parse expression"));
    Items.swap(expression->Items);
}

void TRaise::Write(TSQLBuilder& sql) const
{
    sql.AppendKeyword("RAISE(").AppendKeyword(RaiseKind);
    if (!SameText(RaiseKind, u"IGNORE"))
        sql.Append(", ").Append(ErrorMessage);
    sql.Append(")");
}

void TOrderingTerm::Write(TSQLBuilder& sql) const
{
    sql.Append(Expr).AppendOptionalIdentifier(" COLLATE ", Collate).AppendOptionalText(" ", OrderDir);
}
