#include "lumbra/schema/design/MeaningCheck.h"

#include "lumbra/schema/design/Dependants.h"
#include "lumbra/schema/design/Planning.h"
#include "lumbra/schema/items/SQLText.h"
#include "lumbra/sqlite/Database.h"
#include "platform/rtl/Guard.h"
#include "platform/rtl/Localize.h"

#include <QSet>

namespace {

const QString TrialSavepoint = QStringLiteral("lumbra_design_trial");
const QString UnusedPrefix = QStringLiteral("_lumbra_unused_");
/// In place of the program that updates a column which only the stand-in has.
const QByteArray Unjudged = "unjudged";

constexpr const char* OtherColumn = "The design was not applied, because %s or one of its triggers uses a column that "
                                    "is deleted or renamed, and would then do something else.";
constexpr const char* NewColumn = "The design was not applied, because %s or one of its triggers would take a new "
                                  "column for something that it uses now.";
constexpr const char* OtherPosition = "The design was not applied, because %s or one of its triggers depends on the "
                                      "order of the columns.";

QStringList Disguised(QStringList names)
{
    for (QString& name : names)
        name.prepend(UnusedPrefix);
    return names;
}

QStringList ColumnNames(TDLSQLiteDatabase& database, const TQualifiedName& object)
{
    QStringList names;
    Objection([&] {
        for (const TTableShape::TColumn& column : ReadTableColumns(database, object.Schema, object.Name))
            names.append(column.Name);
    });
    return names;
}

/// The positions of the columns of each key: without them an upsert does not compile.
QList<QList<qsizetype>> ReadKeys(TDLSQLiteDatabase& database, const TQualifiedName& table)
{
    const QStringList lists = database.GetValues(
        "select group_concat(cid) from pragma_table_info(?1, ?2) where pk union select group_concat(c.cid) from "
        "pragma_index_list(?1, ?2) i, pragma_index_info(i.name, ?2) c where i.\"unique\" group by i.name having "
        "min(c.cid) >= 0",
        {table.Name, table.Schema});
    QList<QList<qsizetype>> keys;
    for (const QString& list : lists) {
        if (list.isEmpty())
            continue;
        QList<qsizetype>& key = keys.emplace_back();
        for (const QString& position : list.split(u','))
            key.append(position.toInt());
    }
    return keys;
}

/// The instructions, without what tells where in the file a table lies and without the names in messages.
QByteArray ReadProgram(TDLSQLiteDatabase& database, const QString& explain)
{
    static const QSet<QString> placeBound{"OpenRead", "OpenWrite", "ReopenIdx", "TableLock", "Transaction", "Clear"};
    enum { Opcode = 1, P1, P2, P3 };
    QByteArray program;
    Objection([&] {
        for (const auto rows = database.PrepareSQL(explain); rows->Step();) {
            const QString opcode = rows->ColumnText(Opcode);
            program += opcode.toLatin1();
            if (placeBound.contains(opcode))
                continue;
            for (const int operand : {P1, P2, P3})
                program += ' ' + QByteArray::number(rows->ColumnInteger(operand));
        }
    });
    return program;
}

bool SortsStarByNumber(const TDDLItem* object)
{
    const auto sorts = [](const TDDLItem* item) { return HasStarAndNumberedTerm(item->SQL); };
    return (object->ItemType == TDDLItemType::View && sorts(object)) || std::ranges::any_of(object->Triggers, sorts);
}

} // namespace

/// While it lives, the object is out of the way and its name free for tables or views without rows.
class TMeaningCheck::TStandIn {
public:
    Q_DISABLE_COPY_MOVE(TStandIn)

    TStandIn(const TMeaningCheck& check, const TDDLItem& object)
        : FCheck(check), FDatabase(check.FDatabase), FName(object.GetQualifiedName()), FObject(object)
    {
        FDatabase.Execute(GenerateSavepointSQL(TrialSavepoint));
    }

    ~TStandIn()
    {
        if (FDatabase.GetInTransaction())
            Guard([this] {
                FDatabase.Execute(GenerateRollbackToSQL(TrialSavepoint));
                FDatabase.Execute(GenerateReleaseSQL(TrialSavepoint));
            });
    }

    QList<TPrograms> CompileWith(const QStringList& columns, const QList<const TDDLItem*>& triggers)
    {
        FreeName();
        FDatabase.Execute(IsView() ? CreateViewSQL(columns) : CreateTableSQL(columns));
        for (const TDDLItem* trigger : triggers)
            FDatabase.Execute(TriggerInSchema(trigger->SQL, trigger->DatabaseName));
        return FCheck.Compile(FName);
    }

private:
    bool IsView() const { return FObject.ItemType == TDDLItemType::View; }

    void FreeName()
    {
        if (std::exchange(FIsAside, true) || IsView())
            return FDatabase.Execute((IsView() ? "DROP VIEW " : "DROP TABLE ") + QuoteName(FName));
        for (const TDDLItem* trigger : FObject.Triggers)
            FDatabase.Execute("DROP TRIGGER " + QuoteName(trigger->GetQualifiedName()));
        // Dropping would touch every page of the table.
        FDatabase.Execute(LegacyAlterTableSQL({}, TSwitch::On));
        FDatabase.Execute(GenerateRenameTableByNameSQL(QuoteName(FName), UnusedPrefix + "table"));
    }

    QString CreateViewSQL(const QStringList& columns) const
    {
        QStringList values;
        for (const QString& column : columns)
            values.append(QString::number(values.size()) + " AS " + QuoteName(column));
        return "CREATE VIEW " + QuoteName(FName) + " AS SELECT " + values.join(u',');
    }

    QString CreateTableSQL(const QStringList& columns) const
    {
        QString definitions = JoinQuotedNames(columns);
        for (const QList<qsizetype>& key : FCheck.FKeys) {
            QStringList names;
            for (const qsizetype position : key)
                names.append(columns[position]);
            definitions += ", UNIQUE(" + JoinQuotedNames(names) + ')';
        }
        return "CREATE TABLE " + QuoteName(FName) + '(' + definitions + ')';
    }

    const TMeaningCheck& FCheck;
    TDLSQLiteDatabase& FDatabase;
    const TQualifiedName FName;
    const TDDLItem& FObject;
    bool FIsAside = false;
};

TMeaningCheck::TMeaningCheck(TDLSQLiteDatabase& database, const TDDLInternalCache& schema, const TDesignChange& change)
    : FDatabase(database), FChange(change)
{
    const TDDLItem* object = change.Former ? schema.Find(change.Former->Name) : nullptr;
    if (!object || !(change.BuildsTable || !change.RenamedColumns.isEmpty() || object->ItemType == TDDLItemType::View))
        return;
    FDependants = FindDependants(schema, *object);
    FDependants.removeIf([&](auto* item) { return item != object && item->ItemType == TDDLItemType::VirtualTable; });
    if (FDependants.size() == 1 && object->Triggers.isEmpty())
        return;
    FFormerColumns = ColumnNames(database, change.Former->Name);
    if (FFormerColumns.isEmpty())
        return;
    FKeys = ReadKeys(database, change.Former->Name);

    const QList<const TDDLItem*> triggers = TriggersNamed(*object, change.KeptTriggers.Former);
    TStandIn standIn(*this, *object);
    FBefore = standIn.CompileWith(FFormerColumns, triggers);
    // What goes by position counts the columns, and so fails with one more.
    const QList<TPrograms> wider = standIn.CompileWith(FFormerColumns + QStringList{UnusedPrefix}, triggers);
    const auto stillCompiles = [](const QByteArray& a, const QByteArray& b) { return a.isEmpty() || !b.isEmpty(); };
    for (qsizetype index = 0; index < FDependants.size() && !FGoesByPosition; ++index) {
        if (!std::ranges::equal(FBefore[index].first(UseCount), wider[index].first(UseCount), stillCompiles) ||
            SortsStarByNumber(FDependants[index]))
            FGoesByPosition = FDependants[index];
    }
}

void TMeaningCheck::Verify() const
{
    const TColumns columns = FBefore.isEmpty() ? TColumns() : CompareColumns();
    if (columns.Former.isEmpty())
        return;
    if (columns.Moved && FGoesByPosition)
        throw EDesignRefused(Localize(OtherPosition, FGoesByPosition->GetShortName()));

    const TDDLInternalCache schema(FDatabase);
    const TDDLItem* object = schema.Find(FChange.Name);
    const QList<const TDDLItem*> kept = TriggersNamed(*object, FChange.KeptTriggers.Designed);
    TStandIn standIn(*this, *object);
    // In another schema, the programs would open one more file.
    if (!ChangesSchema(FChange))
        RefuseUnlessSame(FBefore, standIn.CompileWith(columns.Former, kept), OtherColumn);
    if (!columns.Added.isEmpty()) {
        const QList<TPrograms> without = standIn.CompileWith(columns.Former + Disguised(columns.Added), kept);
        RefuseUnlessSame(without, standIn.CompileWith(columns.Former + columns.Added, kept), NewColumn);
    }
    // A trigger that was edited too may still name a deleted column.
    if (!columns.Deleted.isEmpty() && (kept.size() < object->Triggers.size() || ChangesSchema(FChange))) {
        QStringList restored = columns.Former;
        for (const QString& name : columns.Deleted)
            restored[restored.indexOf(UnusedPrefix + name)] = name;
        const QList<TPrograms> with = standIn.CompileWith(restored + columns.Added, object->Triggers);
        RefuseUnlessSame(with, standIn.CompileWith(columns.Former + columns.Added, object->Triggers), OtherColumn);
    }
}

/// A new column that has the name of a deleted one counts as that column.
TMeaningCheck::TColumns TMeaningCheck::CompareColumns() const
{
    const QStringList present = ColumnNames(FDatabase, FChange.Name);
    if (present.isEmpty())
        return {};
    QHash<QString, qsizetype> positions;
    for (qsizetype index = 0; index < present.size(); ++index)
        positions.insert(LowerCase(present[index]), index);
    QSet<QString> takenByRenames;
    for (const QString& name : FChange.RenamedColumns)
        takenByRenames.insert(LowerCase(name));

    TColumns columns;
    QSet<qsizetype> paired;
    for (const QString& former : FFormerColumns) {
        const QString name = FChange.RenamedColumns.value(former, former);
        const bool isTaken = !FChange.RenamedColumns.contains(former) && takenByRenames.contains(LowerCase(name));
        const qsizetype position = isTaken ? -1 : positions.value(LowerCase(name), -1);
        columns.Moved |= position >= 0 && position != columns.Former.size();
        columns.Former.append(position >= 0 ? name : UnusedPrefix + former);
        paired.insert(position);
        if (position < 0 && !isTaken)
            columns.Deleted.append(former);
    }
    for (qsizetype index = 0; index < present.size(); ++index) {
        if (!paired.contains(index))
            columns.Added.append(present[index]);
    }
    return columns;
}

QList<TMeaningCheck::TPrograms> TMeaningCheck::Compile(const TQualifiedName& designed) const
{
    QList<TPrograms> programs;
    for (const TDDLItem* dependant : FDependants) {
        const TQualifiedName name = programs.isEmpty() ? designed : dependant->GetQualifiedName();
        TPrograms& uses = programs.emplace_back();
        for (const QString& sql : ExplainedUses(FDatabase, name))
            uses.append(ReadProgram(FDatabase, sql));
        if (dependant->ItemType != TDDLItemType::View || dependant->Triggers.isEmpty())
            continue;
        // An UPDATE OF names the view's columns, and those follow the renamed columns of a table.
        for (const QString& column : ColumnNames(FDatabase, name)) {
            const QString sql = "explain update " + QuoteName(name) + " set " + QuoteName(column) + " = null";
            uses.append(column.startsWith(UnusedPrefix) ? Unjudged : ReadProgram(FDatabase, sql));
        }
    }
    return programs;
}

void TMeaningCheck::RefuseUnlessSame(const QList<TPrograms>& expected, const QList<TPrograms>& found,
                                     const char* reason) const
{
    const auto agree = [](const QByteArray& a, const QByteArray& b) {
        return a == b || a.isEmpty() || a == Unjudged || b == Unjudged;
    };
    for (qsizetype index = 0; index < FDependants.size(); ++index) {
        const qsizetype count = std::min(expected[index].size(), found[index].size());
        if (!std::ranges::equal(expected[index].first(count), found[index].first(count), agree))
            throw EDesignRefused(Localize(reason, FDependants[index]->GetShortName()));
    }
}
