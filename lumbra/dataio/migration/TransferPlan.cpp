#include "lumbra/dataio/migration/TransferPlan.h"

#include "lumbra/schema/design/Dependants.h"
#include "lumbra/schema/design/Planning.h"
#include "lumbra/schema/items/SQLGen.h"
#include "lumbra/schema/items/SQLText.h"
#include "lumbra/schema/model/DDLCache.h"
#include "lumbra/schema/model/DependencyOrder.h"
#include "lumbra/schema/model/VirtualTables.h"
#include "lumbra/sqlite/Database.h"
#include "platform/rtl/Localize.h"

namespace {

TObjectKind KindOf(const TMetadataBaseItem& object)
{
    if (qobject_cast<const TSQLiteVirtualTableInfo*>(&object))
        return TObjectKind::VirtualTable;
    return qobject_cast<const TBaseViewInfo*>(&object) ? TObjectKind::View : TObjectKind::Table;
}

QList<const TObjectOption*> SortObjectOptions(const TObjectOptions& options)
{
    QList<TMetadataBaseItem*> objects;
    QHash<const TMetadataBaseItem*, const TObjectOption*> optionOf;
    for (const TObjectOption& option : options) {
        if (!option.GetSource())
            throw Exception(Localize("%s no longer exists in the source database.", option.GetDest()->GetName()));
        objects.append(option.GetSource());
        optionOf.insert(option.GetSource(), &option);
    }
    // SQLite takes tables that refer to each other in any order.
    SortMetadataByDependencies(objects);
    QList<const TObjectOption*> sorted;
    for (const TMetadataBaseItem* object : std::as_const(objects))
        sorted.append(optionOf.value(object));
    return sorted;
}

/// Turns options into statements, from the texts that the source stores.
class TPlanner {
public:
    explicit TPlanner(TDLSQLiteDatabase& source) : FCatalog(source) {}

    TPlannedObject Plan(const TObjectOption& option) const
    {
        const TMetadataBaseItem& source = *option.GetSource();
        const TMetadataBaseItem& dest = *option.GetDest();
        TPlannedObject object{KindOf(source), SplitObjectName(source.GetName())};
        const TDDLItem* stored = FCatalog.Find(object.Name);
        if (!stored)
            throw Exception(Localize("%s no longer exists in the source database.", source.GetName()));

        object.IncludeData = option.IncludeData && object.Kind != TObjectKind::View;
        // Rows too: in double quotes, the garbled name of a column would be read in place of its values.
        if (option.IncludeStructure || object.IncludeData)
            CheckReadable(*stored);
        if (option.IncludeStructure) {
            object.KeepsKey = option.IncludeConstraints;
            object.CreateSQL = object.KeepsKey ? InSchema(stored->SQL, object.Name.Schema) : BareTableSQL(dest);
            object.IndexSQL = Statements(IndexesOf(dest), IndexesOf(source), *stored, stored->Indexes);
        }
        const QStringList triggers = Statements(TriggersOf(dest), TriggersOf(source), *stored, stored->Triggers);
        for (qsizetype index = 0; index < triggers.size(); ++index)
            object.Triggers.append(
                {TriggerName(*ItemsAs<TBaseTriggerInfo>(TriggersOf(dest))[index], object.Name.Schema),
                 triggers[index]});
        return object;
    }

private:
    static void CheckReadable(const TDDLItem& item)
    {
        if (item.IsGarbled)
            throw Exception(
                Localize("%s cannot be transferred: its definition is not valid UTF-8.", item.GetShortName()));
    }

    static QString BareTableSQL(const TMetadataBaseItem& dest)
    {
        const auto table = CloneObject(CheckedCast<const TSQLiteTableInfo>(&dest));
        Assert(!table->IsIncomplete, "A table that is only partly known cannot be generated");
        // The clause needs a primary key.
        table->SetWithoutRowID(false);
        return GenerateSQLiteCreateTableSQL(*table, TConstraints::LeaveOut);
    }

    static TQualifiedName TriggerName(const TBaseTriggerInfo& trigger, const QString& schema)
    {
        return {trigger.GetIsTemporary() ? TempSchemaName : schema, UnquoteIdentifier(trigger.GetName())};
    }

    /// For the indexes or triggers that are left in the copy.
    static QStringList Statements(const TObjectList* chosen, const TObjectList* all, const TDDLItem& owner,
                                  const QList<const TDDLItem*>& rows)
    {
        QStringList statements;
        if (!chosen)
            return statements;
        for (const TMetadataBaseItem* item : ItemsAs<TMetadataBaseItem>(chosen)) {
            const auto row = std::ranges::find(rows, UnquoteIdentifier(item->GetName()), &TDDLItem::Name);
            statements.append(StoredStatement(*item, all, owner.DatabaseName));
            if (row == rows.end() || statements.last().isEmpty())
                throw Exception(Localize("%s no longer exists in the source database.", item->GetName()));
            CheckReadable(**row);
        }
        return statements;
    }

    TDDLInternalCache FCatalog;
};

/// A full-text table may need a content table that is gone, or another program's tokenizer or functions.
QString FindObjection(TDLSQLiteDatabase& source, const TPlannedObject& table)
{
    return VirtualTableObjection([&] {
        source.CheckValidSQL("select * from " + QuoteName(table.Name));
        // Only this reads all that the index is built from.
        if (table.IsIndex)
            source.GetStringValue("select count(*) from " + QuoteName(table.Name));
    });
}

TPlannedRows PlanVirtualRows(TDLSQLiteDatabase& source, const TQualifiedName& table, TRowIDs rowIDs)
{
    using enum TPlannedRows::TWay;
    TPlannedRows rows{Copy, VirtualColumns(source, table)};
    if (const std::optional<QString> content = FtsOption(source, table, u"content"))
        return {content->isEmpty() ? Unreadable : Rebuild};
    if (!IsWritableTable(source, table))
        return {None};

    const qsizetype visibleCount = rows.Columns.size();
    if (const QString alias = VirtualRowIDAlias(source, table); rowIDs == TRowIDs::Preserve && !alias.isEmpty())
        rows.Columns.prepend(alias);
    if (const std::optional<QString> language = FtsOption(source, table, u"languageid"))
        rows.Columns.append(*language);
    rows.HasHiddenColumn = rows.Columns.size() > visibleCount;
    return rows;
}

} // namespace

QList<TPlannedObject> PlanTransfer(TDLSQLiteDatabase& source, const TObjectOptions& options)
{
    const TPlanner planner(source);
    QList<TPlannedObject> plan;
    for (const TObjectOption* option : SortObjectOptions(options))
        plan.append(planner.Plan(*option));
    for (TPlannedObject& object : plan) {
        if (object.Kind != TObjectKind::VirtualTable)
            continue;
        object.IsIndex = !FtsOption(source, object.Name, u"content").value_or("").isEmpty();
        object.Objection = FindObjection(source, object);
    }
    return plan;
}

QString VirtualTableObjection(const std::function<void()>& attempt)
{
    try {
        return Objection(attempt);
    } catch (const ESQLiteException& failure) {
        if (failure.ErrorCode() != SQLITE_CORRUPT)
            throw;
        return failure.Message().section(CrLf, 0, 0);
    }
}

bool IsIndexOver(TDLSQLiteDatabase& database, const TQualifiedName& index, const QList<TQualifiedName>& tables)
{
    const TQualifiedName content{index.Schema, FtsOption(database, index, u"content").value_or("")};
    const auto isContent = [&](const TQualifiedName& table) {
        return SameText(table.Schema, content.Schema) &&
               (SameText(table.Name, content.Name) || database.ViewExists(QuoteName(content)));
    };
    return !content.Name.isEmpty() && std::ranges::any_of(tables, isContent);
}

TPlannedRows PlanRows(TDLSQLiteDatabase& source, const TPlannedObject& table, TRowIDs rowIDs)
{
    if (table.Kind == TObjectKind::VirtualTable)
        return PlanVirtualRows(source, table.Name, rowIDs);

    const TTableShape shape = source.GetTableShape(QuoteName(table.Name));
    TPlannedRows rows;
    rows.HasHiddenColumn = rowIDs == TRowIDs::Preserve && !shape.RowIDNames.isEmpty();
    if (rows.HasHiddenColumn)
        rows.Columns.append(shape.RowIDNames.first());
    for (const TTableShape::TColumn& column : shape.Columns) {
        if (!column.Generated)
            rows.Columns.append(column.Name);
    }
    return rows;
}
