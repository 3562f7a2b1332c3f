#include "lumbra/views/builder/model/QueryDesign.h"

#include "lumbra/sql/Parser.h"
#include "platform/rtl/Exceptions.h"
#include "platform/rtl/Localize.h"

#include <algorithm>

namespace {

const QString EmptyQuery = "SELECT *";
const QString Comma = ",";

TSelectStmt& SelectOf(TSQLStmt& statement)
{
    const auto* with = dynamic_cast<TWithStmt*>(&statement);
    auto* select = dynamic_cast<TSelectStmt*>(with ? with->MainStmt.get() : &statement);
    if (!select)
        throw Exception(Localize("The query builder holds one SELECT statement."));
    return *select;
}

std::unique_ptr<TSQLStmt> ParseQuery(const QString& sql)
{
    QString message;
    std::unique_ptr<TSQLStmt> statement = TryParseSQL(sql.trimmed().isEmpty() ? EmptyQuery : sql, message);
    if (!statement && message.isEmpty())
        throw Exception(Localize("The query builder holds one SELECT statement."));
    if (!statement)
        throw Exception(Localize("The query builder cannot read this statement:") + "\n" + message);
    return statement;
}

bool IsCommonTable(const TSQLStmt& statement, const TQualifiedName& name)
{
    const auto* with = dynamic_cast<const TWithStmt*>(&statement);
    return with && name.Schema.isEmpty() && std::ranges::any_of(with->Ctes, [&](const auto& cte) {
               return SameIdentifierText(UnquoteIdentifier(cte->CteTableName->TableName), name.Name);
           });
}

TQuerySource Describe(const TSingleSource& source, const TQueryDesign::TColumnsOf& columnsOf)
{
    if (const auto* table = dynamic_cast<const TSingleSourceTable*>(&source)) {
        const TQualifiedName name{UnquoteIdentifier(table->DatabaseName), UnquoteIdentifier(table->TableName)};
        const QString alias = UnquoteIdentifier(table->TableAlias);
        const QString title = name.Schema.isEmpty() ? name.Name : name.Schema + "." + name.Name;
        return alias.isEmpty() ? TQuerySource{title, name.Name, columnsOf(name)}
                               : TQuerySource{alias + " (" + title + ")", alias, columnsOf(name)};
    }
    const auto* query = dynamic_cast<const TSingleSourceSelect*>(&source);
    const QString alias = query ? UnquoteIdentifier(query->SelectAlias) : QString();
    return {QString(alias + " " + source.GetText()).simplified(), alias, {}};
}

TJoinItem& JoinOf(TSelectCore& core, int source)
{
    return *core.JoinSource->Joins.at(source - 1);
}

TJoinKind KindOf(const TJoinItem& join)
{
    return join.JoinOp.contains(u"LEFT", Qt::CaseInsensitive) ? TJoinKind::Left : TJoinKind::Inner;
}

/// USING and NATURAL leave no room for an ON.
bool TakesOn(const TJoinItem& join)
{
    return !join.JoinOp.contains(u"NATURAL", Qt::CaseInsensitive) &&
           (!join.JoinConstraint || join.JoinConstraint->Expr);
}

QStringList TermsIn(TSelectCore& core, int clause)
{
    if (clause == TQueryJoin::InWhere)
        return TermsOf(core.Where.get());
    const auto& constraint = JoinOf(core, clause).JoinConstraint;
    return TermsOf(constraint ? constraint->Expr.get() : nullptr);
}

/// A source that loses its last term stands behind a comma again.
void SetTermsIn(TSelectCore& core, int clause, const QStringList& terms)
{
    if (clause == TQueryJoin::InWhere) {
        core.Where = Conjunction(terms);
        return;
    }
    TJoinItem& join = JoinOf(core, clause);
    if (terms.isEmpty()) {
        join.JoinConstraint.reset();
        join.JoinOp = Comma;
        return;
    }
    join.JoinConstraint = std::make_unique<TJoinConstraint>();
    join.JoinConstraint->Kind = "ON";
    join.JoinConstraint->Expr = Conjunction(terms);
    if (join.JoinOp == Comma)
        join.JoinOp = "INNER JOIN";
}

void RemoveTerms(TSelectCore& core, int clause, const std::function<bool(const QString&)>& isUnwanted)
{
    QStringList terms = TermsIn(core, clause);
    if (terms.removeIf(isUnwanted) > 0)
        SetTermsIn(core, clause, terms);
}

void RemoveFromClause(TSelectCore& core, int source)
{
    TSQLElements<TJoinItem>& joins = core.JoinSource->Joins;
    if (joins.empty())
        return core.JoinSource.reset();
    if (source == 0) {
        SetTermsIn(core, TQueryJoin::InWhere, TermsIn(core, TQueryJoin::InWhere) + TermsIn(core, 1));
        core.JoinSource->SingleSource = std::move(joins.front()->SingleSource);
    }
    joins.erase(joins.begin() + std::max(source - 1, 0));
}

} // namespace

TQueryDesign::TQueryDesign(const QString& sql, TColumnsOf columnsOf) : FColumnsOf(std::move(columnsOf))
{
    const std::unique_ptr<TSQLStmt> statement = ParseQuery(sql);
    const TSelectStmt& select = SelectOf(*statement);
    if (statement->GetText().compare(EmptyQuery, Qt::CaseInsensitive) == 0)
        return;
    FSQL = statement->GetText();

    const TSelectCore& core = *select.SelectCore;
    ReadSources(*statement, core);
    for (int source = 1; source < FSources.size(); ++source) {
        const TJoinItem& join = *core.JoinSource->Joins[source - 1];
        if (join.JoinConstraint)
            ReadJoins(join.JoinConstraint->Expr.get(), source, KindOf(join));
    }
    FRows = ReadRows(select, ReadJoins(core.Where.get(), TQueryJoin::InWhere, TJoinKind::Inner));
    for (qsizetype row = 0; row < std::ssize(core.Columns); ++row) {
        const QString& text = FRows[row].Expression;
        const auto name = text.endsWith(u'*') ? std::nullopt : AsColumn(*ParseExpression(text));
        FRowColumns.append(name ? Resolve(*name) : std::nullopt);
    }
}

void TQueryDesign::ReadSources(const TSQLStmt& statement, const TSelectCore& core)
{
    if (!core.JoinSource)
        return;
    const auto columnsOf = [&](const TQualifiedName& name) {
        return IsCommonTable(statement, name) ? QStringList() : FColumnsOf(name);
    };
    FSources.append(Describe(*core.JoinSource->SingleSource, columnsOf));
    for (const auto& join : core.JoinSource->Joins)
        FSources.append(Describe(*join->SingleSource, columnsOf));
}

QStringList TQueryDesign::ReadJoins(const TExpr* condition, int clause, TJoinKind kind)
{
    QStringList others;
    for (const QString& term : TermsOf(condition)) {
        const auto sides = AsEquality(term);
        const auto one = sides ? Resolve(sides->first) : std::nullopt;
        const auto other = sides ? Resolve(sides->second) : std::nullopt;
        if (!one || !other || one->Source == other->Source)
            others.append(term);
        else if (one->Source < other->Source)
            FJoins.append({*one, *other, kind, clause, term});
        else
            FJoins.append({*other, *one, kind, clause, term});
    }
    return others;
}

std::optional<TQueryColumn> TQueryDesign::Resolve(const TColumnName& name) const
{
    QList<TQueryColumn> candidates;
    for (int index = 0; index < FSources.size(); ++index) {
        const TQuerySource& source = FSources[index];
        const auto column = std::ranges::find_if(
            source.Columns, [&](const QString& any) { return SameIdentifierText(any, name.Column); });
        const bool hasColumn = column != source.Columns.end();
        if (name.Qualifier.isEmpty() ? hasColumn : SameIdentifierText(name.Qualifier, source.Name))
            candidates.append({index, hasColumn ? *column : name.Column});
    }
    return candidates.size() == 1 ? std::optional(candidates.first()) : std::nullopt;
}

bool TQueryDesign::Names(const QString& text, int source) const
{
    return std::ranges::any_of(NamedColumns(text), [&](const TColumnName& name) {
        const std::optional<TQueryColumn> column = Resolve(name);
        return column && column->Source == source;
    });
}

QString TQueryDesign::ColumnText(const TQueryColumn& column) const
{
    return QuoteName(FSources.at(column.Source).Name, column.Column);
}

QStringList TQueryDesign::JoinTermsInWhere() const
{
    QStringList terms;
    for (const TQueryJoin& join : FJoins) {
        if (join.Clause == TQueryJoin::InWhere)
            terms.append(join.Term);
    }
    return terms;
}

void TQueryDesign::Change(const std::function<void(TSelectStmt&)>& change)
{
    const std::unique_ptr<TSQLStmt> statement = ParseQuery(FSQL);
    TSelectStmt& select = SelectOf(*statement);
    if (!select.SelectCore->Values.empty())
        throw Exception(Localize("The query builder cannot change a VALUES clause."));
    change(select);
    *this = TQueryDesign(statement->GetText(), FColumnsOf);
}

void TQueryDesign::AddSource(const TQualifiedName& table)
{
    const auto isTaken = [this](const QString& name) {
        return std::ranges::any_of(FSources, [&](const auto& source) { return SameIdentifierText(source.Name, name); });
    };
    QString alias = table.Name;
    for (int number = 1; isTaken(alias); ++number)
        alias = table.Name + QString::number(number);

    auto source = std::make_unique<TSingleSourceTable>();
    source->DatabaseName = table.Schema.isEmpty() ? QString() : QuoteName(table.Schema);
    source->TableName = QuoteName(table.Name);
    source->TableAlias = alias == table.Name ? QString() : QuoteName(alias);
    Change([&](TSelectStmt& select) {
        std::unique_ptr<TJoinSource>& from = select.SelectCore->JoinSource;
        if (!from) {
            from = std::make_unique<TJoinSource>();
            from->SingleSource = std::move(source);
            return;
        }
        TJoinItem& join = *from->Joins.emplace_back(std::make_unique<TJoinItem>());
        join.JoinOp = Comma;
        join.SingleSource = std::move(source);
    });
}

void TQueryDesign::RemoveSource(int source)
{
    const auto names = [&](const QString& text) { return Names(text, source); };
    TQueryRows rows = FRows;
    rows.removeIf([&](const TQueryRow& row) { return names(row.Expression); });
    const bool hasGroups = std::ranges::any_of(rows, &TQueryRow::GroupOrder);
    for (TQueryRow& row : rows) {
        if (names(row.Criteria) || (row.ForGroups && !hasGroups))
            row.Criteria.clear();
    }
    Change([&](TSelectStmt& select) {
        WriteRows(rows, JoinTermsInWhere(), select);
        for (int clause = 0; clause < FSources.size(); ++clause)
            RemoveTerms(*select.SelectCore, clause, names);
        RemoveFromClause(*select.SelectCore, source);
    });
}

void TQueryDesign::AddJoin(const TQueryColumn& one, const TQueryColumn& other)
{
    const auto& [from, to] = one.Source < other.Source ? std::tie(one, other) : std::tie(other, one);
    const auto isSame = [from = from, to = to](const TQueryJoin& join) { return join.From == from && join.To == to; };
    if (one.Source == other.Source || std::ranges::any_of(FJoins, isSame))
        return;
    Change([term = QString(ColumnText(from) + " = " + ColumnText(to)), later = to.Source](TSelectStmt& select) {
        TSelectCore& core = *select.SelectCore;
        const int clause = TakesOn(JoinOf(core, later)) ? later : TQueryJoin::InWhere;
        SetTermsIn(core, clause, TermsIn(core, clause) << term);
    });
}

void TQueryDesign::SetJoinKind(int join, TJoinKind kind)
{
    const TQueryJoin line = FJoins.at(join);
    if (line.Kind == kind)
        return;
    Change([&](TSelectStmt& select) {
        TSelectCore& core = *select.SelectCore;
        const int clause = kind == TJoinKind::Left ? line.To.Source : line.Clause;
        if (!TakesOn(JoinOf(core, clause)))
            throw Exception(Localize("A table that is joined by USING or NATURAL cannot have a further condition."));
        if (clause != line.Clause) {
            RemoveTerms(core, line.Clause, [&](const QString& term) { return term == line.Term; });
            SetTermsIn(core, clause, TermsIn(core, clause) << line.Term);
        }
        JoinOf(core, clause).JoinOp = kind == TJoinKind::Left ? "LEFT JOIN" : "INNER JOIN";
    });
}

void TQueryDesign::RemoveJoin(int join)
{
    const TQueryJoin line = FJoins.at(join);
    Change([&](TSelectStmt& select) {
        RemoveTerms(*select.SelectCore, line.Clause, [&](const QString& term) { return term == line.Term; });
    });
}

void TQueryDesign::SetOutput(const TQueryColumn& column, bool output)
{
    TQueryRows rows = FRows;
    if (output) {
        // A lone star only stood in for the columns that had not been chosen yet.
        if (FRowColumns.size() == 1 && rows.first().FullExpression() == u"*")
            rows.first().Output = false;
        TQueryRow& row = rows.emplaceBack();
        row.Output = true;
        row.Expression = ColumnText(column);
    } else {
        for (qsizetype row = 0; row < FRowColumns.size(); ++row)
            rows[row].Output = FRowColumns[row] != column;
    }
    SetRows(rows);
}

void TQueryDesign::SetRows(const TQueryRows& rows)
{
    Change([&](TSelectStmt& select) { WriteRows(rows, JoinTermsInWhere(), select); });
}
