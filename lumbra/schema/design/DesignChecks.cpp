#include "lumbra/schema/design/DesignChecks.h"

#include "lumbra/schema/model/DDLCache.h"
#include "lumbra/sqlite/Database.h"
#include "platform/rtl/Localize.h"

#include <QRegularExpression>
#include <QSet>

namespace {

/// Whether a text may name the object. A quote inside the name is doubled there, so only its start is sure.
bool MayName(const QString& sql, const QString& name)
{
    static const QRegularExpression quote("[\"'`]");
    return sql.contains(name.left(name.indexOf(quote)), Qt::CaseInsensitive);
}

/// What SQLite says against the statement that `attempt` runs; empty when it has nothing.
/// Failures that say nothing about the statement, such as a locked or damaged file, pass.
QString Objection(const std::function<void()>& attempt)
{
    try {
        attempt();
        return {};
    } catch (const ESQLiteException& failure) {
        if (failure.ErrorCode() != SQLITE_ERROR)
            throw;
        return failure.Message().section(CrLf, 0, 0);
    }
}

/// Other programs bring their own functions, collations and modules, and a view needs no trigger for every event.
bool IsBrokenReference(const QString& objection)
{
    static const QRegularExpression other("no such (function|collation|module)|cannot modify|foreign key mismatch");
    return !objection.isEmpty() && !objection.contains(other);
}

/// Preparing them compiles the object and every trigger of it. They begin with EXPLAIN, so that nobody who reads the
/// SQL log takes them for statements that ran.
QStringList ExplainedUses(TDLSQLiteDatabase& database, const TQualifiedName& object)
{
    QStringList assignments;
    // A broken view has no columns to tell, and is found by its own query.
    Objection([&] {
        for (const TTableShape::TColumn& column : ReadTableColumns(database, object.Schema, object.Name)) {
            if (!column.Generated)
                assignments.append(QuoteName(column.Name) + " = null");
        }
    });
    const QString name = QuoteName(object);
    return {"explain select * from " + name, "explain insert into " + name + " default values",
            "explain delete from " + name, "explain update " + name + " set " + assignments.join(u", ")};
}

/// The object itself, the views that build on it however indirectly, and whatever else may use one of these.
QList<const TDDLItem*> FindDependants(const TDDLInternalCache& schema, const TDDLItem& object)
{
    QList<const TDDLItem*> dependants{&object};
    QSet<const TDDLItem*> found{&object};
    for (QStringList names{object.Name}; !names.isEmpty();) {
        const auto uses = [name = names.takeLast()](const TDDLItem* item) { return MayName(item->SQL, name); };
        for (const TDDLItem& item : schema.Items()) {
            const bool reads = item.ItemType == TDDLItemType::View || item.ItemType == TDDLItemType::VirtualTable;
            if (found.contains(&item) ||
                !((reads && uses(&item)) || std::any_of(item.Triggers.begin(), item.Triggers.end(), uses)))
                continue;
            dependants.append(&item);
            found.insert(&item);
            if (reads)
                names.append(item.Name);
        }
    }
    return dependants;
}

} // namespace

QList<TQualifiedName> FindChildTables(TDLSQLiteDatabase& database, const TDDLInternalCache& schema,
                                      const TQualifiedName& parent)
{
    QList<TQualifiedName> children;
    for (const TDDLItem& item : schema.Items()) {
        if (item.ItemType != TDDLItemType::Table || !SameText(item.DatabaseName, parent.Schema) ||
            SameText(item.Name, parent.Name) || !item.SQL.contains(u"references", Qt::CaseInsensitive) ||
            !MayName(item.SQL, parent.Name))
            continue;
        const QStringList parents =
            database.GetRecordSet(SchemaPragmaSQL(parent.Schema, "foreign_key_list", item.Name)).GetColumn("table");
        if (std::any_of(parents.begin(), parents.end(), [&](const QString& n) { return SameText(n, parent.Name); }))
            children.append(item.GetQualifiedName());
    }
    return children;
}

TForeignKeyCheck::TForeignKeyCheck(TDLSQLiteDatabase& database, const TDesignChange& change,
                                   QList<TQualifiedName> children)
    : FDatabase(database), FName(change.Name), FChildren(std::move(children))
{
    const TQualifiedName& formerName = change.Former ? change.Former->Name : change.Name;
    if (change.Former)
        FOwnBefore = Examine(formerName, formerName.Name);
    for (const TQualifiedName& child : std::as_const(FChildren))
        FChildrenBefore.append(Examine(child, formerName.Name));
}

void TForeignKeyCheck::Verify() const
{
    Compare(FName, FOwnBefore, Examine(FName, FName.Name));
    for (qsizetype index = 0; index < FChildren.size(); ++index)
        Compare(FChildren[index], FChildrenBefore[index], Examine(FChildren[index], FName.Name));
}

TForeignKeyCheck::TFindings TForeignKeyCheck::Examine(const TQualifiedName& table, const QString& designedName) const
{
    constexpr int ParentColumn = 2;
    TFindings findings;
    findings.Mismatch = Objection([&] {
        const auto rows = FDatabase.PrepareSQL(SchemaPragmaSQL(table.Schema, "foreign_key_check", table.Name));
        while (rows->Step()) {
            const QString parent = rows->ColumnText(ParentColumn);
            ++(SameText(parent, designedName) ? findings.ViolationsOfDesigned : findings.Violations[LowerCase(parent)]);
        }
    });
    return findings;
}

void TForeignKeyCheck::Compare(const TQualifiedName& table, const TFindings& before, const TFindings& after)
{
    if (!before.Mismatch.isEmpty())
        return;
    if (!after.Mismatch.isEmpty())
        throw EDesignRefused(Localize("The design was not applied, because a foreign key of %s would no longer fit "
                                      "its parent: %s",
                                      DisplayName(table), after.Mismatch));
    qint64 added = std::max<qint64>(after.ViolationsOfDesigned - before.ViolationsOfDesigned, 0);
    for (auto found = after.Violations.begin(); found != after.Violations.end(); ++found)
        added += std::max<qint64>(found.value() - before.Violations.value(found.key()), 0);
    if (added > 0)
        throw EDesignRefused(
            Localize("The design was not applied, because %d row(s) of %s would violate a foreign key.", added,
                     DisplayName(table)));
}

TDependantsCheck::TDependantsCheck(TDLSQLiteDatabase& database, const TDDLInternalCache& schema,
                                   const TDesignChange& change)
    : FDatabase(database), FDroppedColumns(change.DroppedColumns)
{
    const TDDLItem* object = change.Former ? schema.Find(change.Former->Name) : nullptr;
    if (!object)
        return;
    for (const TDDLItem* item : FindDependants(schema, *object)) {
        TDependant dependant{item->GetQualifiedName(), item->ItemType == TDDLItemType::VirtualTable, item == object};
        dependant.Faults = Examine(dependant);
        dependant.DroppedNamesAsTexts = FindDroppedNamesAsTexts(dependant);
        if (dependant.IsDesigned)
            dependant.Name = change.Name;
        FDependants.append(dependant);
    }
}

void TDependantsCheck::Verify() const
{
    for (const TDependant& dependant : FDependants) {
        const auto refuse = [&](const QString& reason) {
            throw EDesignRefused(
                Localize("The design was not applied, because %s or one of its triggers would no longer work: %s",
                         DisplayName(dependant.Name), reason));
        };
        const QStringList faults = Examine(dependant);
        for (qsizetype index = 0; index < faults.size(); ++index) {
            if (dependant.Faults[index].isEmpty() && IsBrokenReference(faults[index]))
                refuse(faults[index]);
        }
        const QStringList texts = FindDroppedNamesAsTexts(dependant);
        for (const QString& text : texts) {
            if (texts.count(text) > dependant.DroppedNamesAsTexts.count(text))
                refuse(Localize("no such column: %s", text));
        }
    }
}

QStringList TDependantsCheck::Examine(const TDependant& dependant) const
{
    // A full-text index looks for the table that holds its content only when it is read.
    if (dependant.IsVirtual) {
        const auto read = [&] { FDatabase.GetValues("select * from " + QuoteName(dependant.Name) + " limit 1"); };
        return {dependant.IsDesigned ? QString() : Objection(read)};
    }

    const QStringList uses = ExplainedUses(FDatabase, dependant.Name);
    QStringList faults;
    const auto prepareAll = [&] {
        for (const QString& sql : uses)
            faults.append(Objection([&] { FDatabase.CheckValidSQL(sql); }));
    };
    prepareAll();
    // In double quotes, the name of a column that is gone turns into a text. What the user writes now may mean one.
    if (!dependant.IsDesigned) {
        const TNoQuotedStrings strict(FDatabase, TNoQuotedStrings::TWhere::Queries);
        prepareAll();
    }
    return faults;
}

/// Reads the compiled statements, for where switching texts in double quotes off tells nothing: an object may have
/// relied on others all along, and RENAME COLUMN rewrites all of them with single quotes.
QStringList TDependantsCheck::FindDroppedNamesAsTexts(const TDependant& dependant) const
{
    constexpr int OpcodeColumn = 1;
    constexpr int TextColumn = 5;
    if (FDroppedColumns.isEmpty() || dependant.IsVirtual)
        return {};
    QStringList texts;
    for (const QString& sql : ExplainedUses(FDatabase, dependant.Name)) {
        // What does not compile is for Examine to judge.
        Objection([&] {
            for (const auto program = FDatabase.PrepareSQL(sql); program->Step();) {
                const QString text = program->ColumnText(TextColumn);
                if (program->ColumnText(OpcodeColumn) == u"String8" &&
                    FDroppedColumns.contains(text, Qt::CaseInsensitive))
                    texts.append(text);
            }
        });
    }
    return texts;
}

TNoQuotedStrings::TNoQuotedStrings(TDLSQLiteDatabase& database, TWhere where)
    : FDatabase(database), FOption(where == TWhere::Definitions ? SQLITE_DBCONFIG_DQS_DDL : SQLITE_DBCONFIG_DQS_DML)
{
    constexpr int OnlyAsk = -1;
    Configure(OnlyAsk, &FFormerValue);
    Configure(0, nullptr);
}

TNoQuotedStrings::~TNoQuotedStrings()
{
    Configure(FFormerValue, nullptr);
}

/// A library too old for the option refuses it, and goes on as it always did.
void TNoQuotedStrings::Configure(int value, int* result) const
{
    FDatabase.GetSQLite3Driver()->sqlite3_db_config(FDatabase.GetHandle(), FOption, value, result);
}
