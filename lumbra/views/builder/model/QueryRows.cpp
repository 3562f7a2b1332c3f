#include "lumbra/views/builder/model/QueryRows.h"

#include "lumbra/core/Identifiers.h"
#include "lumbra/views/builder/model/Terms.h"
#include "platform/rtl/Exceptions.h"
#include "platform/rtl/Localize.h"

#include <algorithm>

namespace {

bool IsStar(const TQueryRow& row)
{
    return row.Aggregate.isEmpty() && (row.Expression == u"*" || row.Expression.endsWith(u".*"));
}

bool IsInteger(const QString& text)
{
    bool isInteger = false;
    text.toLongLong(&isInteger);
    return isInteger;
}

TQueryRow RowOf(const TExpr& expression)
{
    TQueryRow row;
    std::tie(row.Aggregate, row.Expression) =
        AsAggregate(expression).value_or(std::pair(QString(), ExpressionText(expression)));
    row.ForGroups = !row.Aggregate.isEmpty();
    return row;
}

/// The first row with that expression of which `isFree` holds; else a new one without output.
template <class Condition>
TQueryRow& RowFor(TQueryRows& rows, const TExpr& expression, Condition isFree)
{
    const TQueryRow wanted = RowOf(expression);
    const auto found = std::ranges::find_if(rows, [&](const TQueryRow& row) {
        return row.Expression == wanted.Expression && row.Aggregate == wanted.Aggregate && isFree(row);
    });
    return found != rows.end() ? *found : rows.emplaceBack(wanted);
}

/// The result column that a term means by its number; 0 where a star hides it, and for a row without output.
qsizetype PositionOf(const TQueryRows& rows, const TQueryRow& wanted)
{
    qsizetype position = 0;
    for (const TQueryRow& row : rows) {
        if (row.Output && IsStar(row))
            break;
        position += row.Output;
        if (&row == &wanted)
            return row.Output ? position : 0;
    }
    return 0;
}

/// The row that a term of ORDER BY or GROUP BY means, which has no place in that order yet.
TQueryRow& MeantRow(TQueryRows& rows, const TExpr& term, int TQueryRow::*order, TReference TQueryRow::*reference)
{
    const auto isFree = [order](const TQueryRow& row) { return row.*order == 0; };
    const QString text = ExpressionText(term);
    const std::optional<TColumnName> name = AsColumn(term);
    const qsizetype position = text.toLongLong();
    for (TQueryRow& row : rows) {
        const bool byAlias = name && name->Qualifier.isEmpty() && SameIdentifierText(name->Column, row.Alias);
        if (isFree(row) && (byAlias || (position > 0 && PositionOf(rows, row) == position))) {
            row.*reference = byAlias ? TReference::Alias : TReference::Position;
            return row;
        }
    }
    return RowFor(rows, term, [&](const TQueryRow& row) { return isFree(row) && !IsInteger(text); });
}

void ReadConditions(TQueryRows& rows, const QStringList& terms, bool forGroups)
{
    for (const QString& term : terms) {
        const TComparisonText comparison = SplitComparison(term);
        const auto subject = comparison.Subject.isEmpty() ? nullptr : ParseExpression(comparison.Subject);
        TQueryRow& row = subject ? RowFor(rows, *subject, [](const TQueryRow& any) { return any.Criteria.isEmpty(); })
                                 : rows.emplaceBack();
        row.Criteria = comparison.Criteria;
        row.ForGroups = forGroups;
    }
}

QList<qsizetype> InOrder(const TQueryRows& rows, int TQueryRow::*order)
{
    QList<qsizetype> indexes;
    for (qsizetype index = 0; index < rows.size(); ++index) {
        if (rows[index].*order > 0)
            indexes.append(index);
    }
    std::ranges::stable_sort(indexes, {}, [&](qsizetype index) { return rows[index].*order; });
    return indexes;
}

std::unique_ptr<TExpr> TermFor(const TQueryRows& rows, const TQueryRow& row, TReference reference)
{
    if (row.Output && reference == TReference::Alias && !row.Alias.isEmpty())
        return ParseExpression(QuoteName(row.Alias));
    // SQLite would take a constant number for the position of another column.
    const bool byPosition = reference == TReference::Position || IsInteger(row.FullExpression());
    const qsizetype position = byPosition ? PositionOf(rows, row) : 0;
    return ParseExpression(position > 0 ? QString::number(position) : row.FullExpression());
}

std::unique_ptr<TResultColumn> ResultColumnOf(const TQueryRow& row)
{
    auto column = std::make_unique<TResultColumn>();
    column->All = IsStar(row);
    if (column->All)
        column->TableName = row.Expression.section(u'.', 0, -2);
    else
        column->Expr = ParseExpression(row.FullExpression());
    column->UseAs = !row.Alias.isEmpty();
    column->ColumnAlias = column->UseAs ? QuoteName(row.Alias) : QString();
    return column;
}

void WriteColumns(const TQueryRows& rows, TSelectCore& core)
{
    core.Columns.clear();
    for (const TQueryRow& row : rows) {
        if (row.Output)
            core.Columns.push_back(ResultColumnOf(row));
    }
    if (core.Columns.empty())
        core.Columns.emplace_back(std::make_unique<TResultColumn>())->All = true;
}

QStringList ConditionsOf(const TQueryRows& rows, bool forGroups)
{
    QStringList terms;
    for (const TQueryRow& row : rows) {
        if (!row.Criteria.isEmpty() && row.ForGroups == forGroups)
            terms.append(JoinComparison({forGroups ? row.FullExpression() : row.Expression, row.Criteria}));
    }
    return terms;
}

} // namespace

QString TQueryRow::FullExpression() const
{
    return Aggregate.isEmpty() ? Expression : Aggregate + "(" + Expression + ")";
}

TQueryRows ReadRows(const TSelectStmt& select, const QStringList& whereTerms)
{
    const TSelectCore& core = *select.SelectCore;
    TQueryRows rows;
    for (const auto& column : core.Columns) {
        TQueryRow& row = rows.emplaceBack(column->Expr ? RowOf(*column->Expr) : TQueryRow());
        if (!column->Expr)
            row.Expression = column->TableName.isEmpty() ? "*" : QuoteIdentifier(column->TableName) + ".*";
        row.Output = true;
        row.Alias = UnquoteIdentifier(column->ColumnAlias);
    }
    for (int place = 0; const auto& term : core.GroupByTerms)
        MeantRow(rows, *term, &TQueryRow::GroupOrder, &TQueryRow::GroupedBy).GroupOrder = ++place;
    for (int place = 0; const auto& term : select.OrderingTerms) {
        TQueryRow& row = MeantRow(rows, *term->Expr, &TQueryRow::SortOrder, &TQueryRow::SortedBy);
        const QString direction = term->OrderDir.toUpper();
        row.SortOrder = ++place;
        row.Descending = direction.startsWith(u"DESC");
        row.NullsOrder = direction.contains(u"NULLS") ? direction.sliced(direction.indexOf(u"NULLS")) : QString();
        row.SortCollation = term->Collate;
    }
    ReadConditions(rows, whereTerms, false);
    ReadConditions(rows, TermsOf(core.Having.get()), true);
    return rows;
}

void WriteRows(const TQueryRows& rows, const QStringList& joinTerms, TSelectStmt& select)
{
    TSelectCore& core = *select.SelectCore;
    WriteColumns(rows, core);
    core.Where = Conjunction(joinTerms + ConditionsOf(rows, false));

    core.GroupByTerms.clear();
    for (const qsizetype index : InOrder(rows, &TQueryRow::GroupOrder))
        core.GroupByTerms.push_back(TermFor(rows, rows[index], rows[index].GroupedBy));
    core.Having = Conjunction(ConditionsOf(rows, true));
    if (core.Having && core.GroupByTerms.empty())
        throw Exception(Localize("Criteria for groups need a column to group by."));

    select.OrderingTerms.clear();
    for (const qsizetype index : InOrder(rows, &TQueryRow::SortOrder)) {
        const TQueryRow& row = rows[index];
        TOrderingTerm& term = *select.OrderingTerms.emplace_back(std::make_unique<TOrderingTerm>());
        term.Expr = TermFor(rows, row, row.SortedBy);
        term.Collate = row.SortCollation;
        term.OrderDir = QString((row.Descending ? "DESC " : "") + row.NullsOrder).trimmed();
    }
}

void MoveInOrder(TQueryRows& rows, int TQueryRow::*order, qsizetype row, int place)
{
    rows[row].*order = 0;
    QList<qsizetype> indexes = InOrder(rows, order);
    if (place > 0)
        indexes.insert(std::min<qsizetype>(place - 1, indexes.size()), row);
    for (int next = 0; const qsizetype index : std::as_const(indexes))
        rows[index].*order = ++next;
}
