#include "lumbra/schema/design/DesignChecks.h"

#include "lumbra/schema/design/Dependants.h"
#include "lumbra/schema/model/VirtualTables.h"
#include "lumbra/sqlite/Database.h"
#include "platform/rtl/Localize.h"

#include <QRegularExpression>

namespace {

/// Other programs bring their own functions, collations and modules.
bool IsBrokenReference(const QString& objection)
{
    static const QRegularExpression other("no such (function|collation|module)|foreign key mismatch");
    return !objection.isEmpty() && !objection.contains(other);
}

/// What the foreign keys of a table refer to, in small letters.
QStringList ParentsOf(TDLSQLiteDatabase& database, const TQualifiedName& table)
{
    QStringList names =
        database.GetRecordSet(SchemaPragmaSQL(table.Schema, "foreign_key_list", table.Name)).GetColumn("table");
    std::ranges::transform(names, names.begin(), LowerCase);
    return names;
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
        const QStringList parents = ParentsOf(database, item.GetQualifiedName());
        // SQLite cannot be asked about a table whose name is garbled.
        if ((item.IsGarbled && parents.isEmpty()) || parents.contains(LowerCase(parent.Name)))
            children.append(item.GetQualifiedName());
    }
    return children;
}

void CheckReferencesFollow(TDLSQLiteDatabase& database, const TDesignChange& change,
                           const QList<TQualifiedName>& children)
{
    const QString& formerName = change.Former->Name.Name;
    if (SameText(formerName, change.Name.Name))
        return;
    for (const TQualifiedName& table : QList{change.Name} + children) {
        if (ParentsOf(database, table).contains(LowerCase(formerName)))
            throw EDesignRefused(
                Localize("The design was not applied, because a foreign key of %s would still refer to "
                         "%s. Change the name first, by itself, while foreign_keys is on.",
                         DisplayName(table), DisplayName(change.Former->Name)));
    }
}

TForeignKeyCheck::TForeignKeyCheck(TDLSQLiteDatabase& database, const TDesignChange& change,
                                   QList<TQualifiedName> children)
    : FDatabase(database), FName(change.Name), FChildren(std::move(children))
{
    const TQualifiedName& formerName = change.Former ? change.Former->Name : change.Name;
    if (change.Former) {
        FOwnBefore = Examine(formerName, formerName.Name);
        for (const QString& column : ReadTableShape(database, formerName.Schema, formerName.Name).PrimaryKeyNames())
            FFormerKey.append(change.RenamedColumns.value(column, column));
    }
    for (const TQualifiedName& child : std::as_const(FChildren))
        FChildrenBefore.append(Examine(child, formerName.Name));
}

void TForeignKeyCheck::Verify() const
{
    Compare(FName, FOwnBefore, Examine(FName, FName.Name));
    for (qsizetype index = 0; index < FChildren.size(); ++index)
        Compare(FChildren[index], FChildrenBefore[index], Examine(FChildren[index], FName.Name));
    if (FFormerKey.isEmpty() || FFormerKey == ReadTableShape(FDatabase, FName.Schema, FName.Name).PrimaryKeyNames())
        return;
    // Where the new key has the same values in other rows, nothing is violated, yet the children have other parents.
    for (const TQualifiedName& child : QList{FName} + FChildren) {
        if (HasRowsUnderImpliedKey(child))
            throw EDesignRefused(Localize("The design was not applied, because rows of %s refer to whatever is the "
                                          "primary key of %s, and would get other parents.",
                                          DisplayName(child), DisplayName(FName)));
    }
}

bool TForeignKeyCheck::HasRowsUnderImpliedKey(const TQualifiedName& child) const
{
    const TRecordSet keys = FDatabase.GetRecordSet(SchemaPragmaSQL(child.Schema, "foreign_key_list", child.Name));
    for (qsizetype row = 0; row < keys.GetRecordCount(); ++row) {
        if (!SameText(keys.GetValueByName(row, "table"), FName.Name) || !keys.GetValueByName(row, "to").isEmpty())
            continue;
        const QString column = QuoteName(keys.GetValueByName(row, "from"));
        if (!FDatabase.GetValues("select 1 from " + QuoteName(child) + " where " + column + " notnull limit 1")
                 .isEmpty())
            return true;
    }
    return false;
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
    : FDatabase(database)
{
    const TDDLItem* object = change.Former ? schema.Find(change.Former->Name) : nullptr;
    if (!object)
        return;
    for (const TDDLItem* item : FindDependants(schema, *object)) {
        TDependant dependant{item->GetQualifiedName(), item->ItemType == TDDLItemType::VirtualTable, item == object};
        dependant.Faults = Examine(dependant);
        if (dependant.IsDesigned)
            dependant.Name = change.Name;
        FDependants.append(dependant);
    }
}

void TDependantsCheck::Verify() const
{
    for (const TDependant& dependant : FDependants) {
        const QStringList faults = Examine(dependant);
        for (qsizetype index = 0; index < faults.size(); ++index) {
            // Whoever designs a view may take its triggers away.
            const bool isDesigned = dependant.IsDesigned && faults[index].contains(u"cannot modify");
            if (dependant.Faults[index].isEmpty() && IsBrokenReference(faults[index]) && !isDesigned)
                throw EDesignRefused(
                    Localize("The design was not applied, because %s or one of its triggers would no longer work: %s",
                             DisplayName(dependant.Name), faults[index]));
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

TFullTextCheck::TFullTextCheck(TDLSQLiteDatabase& database, const TDDLInternalCache& schema,
                               const TDesignChange& change)
    : FDatabase(database)
{
    const TDDLItem* object = change.Former ? schema.Find(change.Former->Name) : nullptr;
    // It takes two renames to give one column the name of another.
    if (!object || !(change.BuildsTable || change.RenamedColumns.size() > 1 || object->ItemType == TDDLItemType::View))
        return;
    const QList<const TDDLItem*> dependants = FindDependants(schema, *object);
    for (const TDDLItem* item : dependants.sliced(1)) {
        if (!StartsText(u"fts", item->ModuleName) || item->IsGarbled)
            continue;
        const TQualifiedName index = item->GetQualifiedName();
        const TDDLItem* content = schema.Find({index.Schema, FtsOption(database, index, u"content").value_or("")});
        if (content != object && !(dependants.contains(content) && content->ItemType == TDDLItemType::View))
            continue;
        if (const std::optional<size_t> hash = HashContent(index))
            FHashes.append({index, *hash});
    }
}

void TFullTextCheck::Verify() const
{
    for (const auto& [index, hash] : FHashes) {
        if (HashContent(index) != hash)
            throw EDesignRefused(Localize("The design was not applied, because the full-text index %s would no longer "
                                          "fit the row ids and texts that it was built from.",
                                          DisplayName(index)));
    }
}

std::optional<size_t> TFullTextCheck::HashContent(const TQualifiedName& index) const
{
    size_t sum = 0;
    const QString objection = Objection([&] {
        for (const auto rows = FDatabase.PrepareSQL("select rowid, * from " + QuoteName(index)); rows->Step();) {
            size_t hash = 0;
            for (int column = 0; column < rows->ColumnCount(); ++column)
                hash = qHashMulti(hash, rows->ColumnUtf8(column));
            sum += hash;
        }
    });
    return objection.isEmpty() ? std::optional(sum) : std::nullopt;
}

void CheckAttachmentsAreKept(TDLSQLiteDatabase& database, const TDDLInternalCache& before, const QString& tableName)
{
    for (const TDDLItem& item : before.Items()) {
        if (item.IsTableOrView() || item.SQL.isEmpty() || !StartsText(QString(tableName + u'_'), item.TableName))
            continue;
        const bool isKept =
            item.ItemType == TDDLItemType::Index
                ? database.GetIndexNames(QuoteName(item.DatabaseName, item.TableName)).contains(item.GetShortName())
                : !database.GetTriggerDDL({}, QuoteName(item.GetQualifiedName()), false).isEmpty();
        if (!isKept)
            throw EDesignRefused(Localize("The design was not applied, because %s would be dropped together with %s.",
                                          item.GetShortName(), QuoteNameIfNeeded(item.TableName)));
    }
}

void ExecuteOne(TDLSQLiteDatabase& database, const QString& sql)
{
    const std::unique_ptr<TSQLHandle> handle = database.PrepareSQL(sql);
    if (!handle->Complete())
        throw EDesignRefused(Localize("The design holds more than one statement where one is expected:") + CrLf + CrLf +
                             sql);
    database.ExecuteNext(*handle);
}

TNoQuotedStrings::TNoQuotedStrings(TDLSQLiteDatabase& database, TWhere where)
    : TConfigScope(database, where == TWhere::Definitions ? SQLITE_DBCONFIG_DQS_DDL : SQLITE_DBCONFIG_DQS_DML, false)
{}
