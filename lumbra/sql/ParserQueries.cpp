// What TSQLiteParser can tell about a SELECT. Any part of it may be missing after a syntax error.

#include "lumbra/sql/Parser.h"

#include "lumbra/core/Identifiers.h"
#include "lumbra/sql/grammar/BaseParser.h"

namespace {

std::vector<const TSelectStmt*> SelectsOf(const TSQLStmtList& statements)
{
    std::vector<const TSelectStmt*> selects;
    for (const auto& statement : statements) {
        if (const auto* select = dynamic_cast<const TSelectStmt*>(statement.get()))
            selects.push_back(select);
    }
    return selects;
}

/// Finds the tables that a SELECT reads, through the subqueries of its FROM clause.
class TTableFinder {
public:
    enum class TReach {
        /// Only those that the result columns can come from.
        FirstCore,
        /// Also those behind UNION and the like, and of subqueries at the top of a WHERE.
        WholeQuery
    };

    static std::vector<const TSingleSourceTable*> Find(const TSelectStmt& select, TReach reach)
    {
        TTableFinder finder(reach);
        finder.VisitQuery(&select);
        return std::move(finder.FTables);
    }

private:
    explicit TTableFinder(TReach reach) : FReach(reach) {}

    void VisitQuery(const TSQLBase* element)
    {
        const auto* select = dynamic_cast<const TSelectStmt*>(element);
        if (!select)
            return;
        VisitCore(select->SelectCore.get());
        if (FReach == TReach::WholeQuery) {
            for (const auto& compound : select->CompoundSelectCores)
                VisitCore(compound->SelectCore.get());
        }
    }

    void VisitCore(const TSelectCore* core)
    {
        if (!core)
            return;
        VisitJoin(core->JoinSource.get());
        if (FReach == TReach::WholeQuery && core->Where) {
            for (const auto& item : core->Where->Items)
                VisitQuery(item.get());
        }
    }

    void VisitJoin(const TJoinSource* join)
    {
        if (!join)
            return;
        VisitSource(join->SingleSource.get());
        for (const auto& item : join->Joins)
            VisitSource(item->SingleSource.get());
    }

    void VisitSource(const TSingleSource* source)
    {
        if (const auto* table = dynamic_cast<const TSingleSourceTable*>(source)) {
            FTables.push_back(table);
        } else if (const auto* enclosed = dynamic_cast<const TSingleSourceSelect*>(source)) {
            VisitJoin(enclosed->JoinSource.get());
            VisitQuery(enclosed->SelectStmt.get());
        }
    }

    TReach FReach;
    std::vector<const TSingleSourceTable*> FTables;
};

/// The parts of schema.table.column, as many as are written; nothing for any other kind of expression.
std::optional<QStringList> PlainNameParts(const TResultColumn& column)
{
    if (!column.Expr)
        return QStringList{column.DatabaseName, column.TableName, column.All ? "*" : column.ColumnName};
    QStringList parts;
    for (const auto& element : column.Expr->Items) {
        const auto* item = dynamic_cast<const TSQLItem*>(element.get());
        if (item && (item->SQLToken == stIdentifier || item->SQLToken == stAll))
            parts += item->Value;
        else if (!item || item->SQLToken != stDot)
            return std::nullopt;
    }
    return parts;
}

int FindTable(const TTableInfoRecs& tables, const QString& schema, const QString& qualifier)
{
    if (tables.size() == 1)
        return 0;
    if (qualifier.isEmpty())
        return -1;
    const auto indexOf = [&tables](auto matches) {
        const auto found = std::find_if(tables.begin(), tables.end(), matches);
        return found == tables.end() ? -1 : static_cast<int>(found - tables.begin());
    };
    const auto hasAlias = [&](const TTableInfoRec& table) { return SameIdentifier(table.TableAlias, qualifier); };
    const auto hasName = [&](const TTableInfoRec& table) {
        return SameIdentifier(table.TableName, qualifier) &&
               (schema.isEmpty() || SameIdentifier(table.DatabaseName, schema));
    };
    const int aliased = schema.isEmpty() ? indexOf(hasAlias) : -1;
    return aliased >= 0 ? aliased : indexOf(hasName);
}

TFieldInfoRec DescribeColumn(const TResultColumn& column, const TTableInfoRecs& tables)
{
    const QStringList parts = PlainNameParts(column).value_or(QStringList());
    const auto fromEnd = [&parts](qsizetype index) { return parts.value(parts.size() - 1 - index); };
    TFieldInfoRec field;
    field.IsStar = fromEnd(0) == u"*";
    field.FieldName = UnquoteIdentifier(fromEnd(0));
    field.FieldAlias = UnquoteIdentifier(column.ColumnAlias);
    field.TableIndex = FindTable(tables, fromEnd(2), fromEnd(1));
    return field;
}

TTableInfoRec DescribeTable(const TSingleSourceTable& source)
{
    TTableInfoRec table;
    table.DatabaseName = QuoteOptionalIdentifierIfNeeded(source.DatabaseName);
    table.TableName = QuoteIdentifierIfNeeded(source.TableName);
    table.TableAlias = source.TableAlias.isEmpty() ? QString() : QuoteIdentifierIfNeeded(source.TableAlias);
    return table;
}

} // namespace

bool TSQLiteParser::HasOrderBy() const
{
    const auto selects = SelectsOf(GetSQLList());
    return std::any_of(selects.begin(), selects.end(), [](auto select) { return !select->OrderingTerms.empty(); });
}

QString TSQLiteParser::GetOrderBy() const
{
    QStringList terms;
    if (const auto* select = FirstAs<TSelectStmt>()) {
        for (const auto& term : select->OrderingTerms)
            terms += term->GetText();
    }
    return terms.join(u", ");
}

bool TSQLiteParser::HasExpressionColumns() const
{
    for (const TSelectStmt* select : SelectsOf(GetSQLList())) {
        for (const auto& column : select->SelectCore->Columns) {
            if (!PlainNameParts(*column))
                return true;
        }
    }
    return false;
}

bool TSQLiteParser::IsSimpleSelect() const
{
    const auto* select = FirstAs<TSelectStmt>();
    if (!select || HasExpressionColumns())
        return false;
    constexpr TSymbolSet Complications = {sym::Union,    sym::Intersect, sym::Except, sym::Join,
                                          sym::Distinct, sym::Group,     sym::Select};
    const std::span<const TSymbol> symbols = Parsed().GetSymbols().subspan(1);
    const TJoinSource* from = select->SelectCore->JoinSource.get();
    return (!from || from->Joins.empty()) && std::none_of(symbols.begin(), symbols.end(), [&](const TSymbol& s) {
               return Complications.Contains(s.Kind);
           });
}

QStringList TSQLiteParser::GetTableNames() const
{
    QStringList names;
    for (const TSelectStmt* select : SelectsOf(GetSQLList())) {
        for (const TSingleSourceTable* table : TTableFinder::Find(*select, TTableFinder::TReach::WholeQuery))
            names += QuoteQualifiedNameIfNeeded(table->DatabaseName, table->TableName);
    }
    return names;
}

TSelectInfo TSQLiteParser::GetFieldInfo() const
{
    TSelectInfo info;
    const auto* select = FirstAs<TSelectStmt>();
    if (!select || GetSQLList().size() != 1)
        return info;
    for (const TSingleSourceTable* table : TTableFinder::Find(*select, TTableFinder::TReach::FirstCore))
        info.Tables += DescribeTable(*table);
    for (const auto& column : select->SelectCore->Columns)
        info.Fields += DescribeColumn(*column, info.Tables);
    return info;
}

TSelectParts TSQLiteParser::SplitSelectStatement() const
{
    if (GetSQLCommand() != scSelect)
        return {};
    const QString& sql = GetPreprocessedSQL();
    for (const TSymbol& symbol : Parsed().GetSymbols()) {
        if (symbol.Kind == sym::From)
            return {sql.first(symbol.Pos), sql.sliced(symbol.Pos)};
    }
    return {sql, {}};
}
