#include "lumbra/schema/design/MeaningCheck.h"

#include "lumbra/schema/design/Dependants.h"
#include "lumbra/schema/design/DesignChecks.h"
#include "lumbra/schema/design/Planning.h"
#include "lumbra/schema/design/StoredTriggers.h"
#include "lumbra/schema/items/SQLText.h"
#include "lumbra/sqlite/Database.h"
#include "lumbra/sqlite/UndoScope.h"
#include "platform/rtl/Localize.h"

#include <QSet>

namespace {

const QString TrialSavepoint = QStringLiteral("lumbra_design_trial");
const QString UnusedPrefix = QStringLiteral("_lumbra_unused_");
/// In place of the program that updates a column which only the stand-in has.
const QByteArray Unjudged = "unjudged";

constexpr const char* OtherColumn = "The design was not applied, because %s or one of its triggers uses something that "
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
/// Pragmas are no tables yet in the library that encrypts, so this cannot be one query.
QList<QList<qsizetype>> ReadKeys(TDLSQLiteDatabase& database, const TQualifiedName& table, const QStringList& columns)
{
    const auto pragma = [&](const char* name, const QString& argument) {
        return database.GetRecordSet(SchemaPragmaSQL(table.Schema, name, argument));
    };
    QList<QStringList> names{ReadTableShape(database, table.Schema, table.Name).PrimaryKeyNames()};
    const TRecordSet indexes = pragma("index_list", table.Name);
    for (qsizetype row = 0; row < indexes.GetRecordCount(); ++row) {
        if (indexes.GetValueByName(row, "unique") == u"1")
            names.append(pragma("index_info", indexes.GetValueByName(row, "name")).GetColumn("name"));
    }

    QList<QList<qsizetype>> keys;
    for (const QStringList& keyNames : std::as_const(names)) {
        QList<qsizetype> key;
        for (const QString& name : keyNames)
            key.append(columns.indexOf(name));
        // An indexed expression has no name.
        if (!key.isEmpty() && !key.contains(-1))
            keys.append(key);
    }
    return keys;
}

bool SortsStarByNumber(const TDDLItem* object)
{
    const auto sorts = [](const TDDLItem* item) { return SelectsStar(item->SQL) && HasNumberedTerm(item->SQL); };
    return (object->ItemType == TDDLItemType::View && sorts(object)) || std::ranges::any_of(object->Triggers, sorts);
}

} // namespace

/// Puts tables or views without rows in the designed object's place, one after the other, until PutBack.
/// After a failure the object comes back by itself.
class TMeaningCheck::TStandIn {
public:
    TStandIn(const TMeaningCheck& check, const TQualifiedName& name, const TStoredTriggers& presentTriggers)
        : FCheck(check), FDatabase(check.FDatabase), FName(name), FUndo(FDatabase)
    {
        FDatabase.Execute(GenerateSavepointSQL(TrialSavepoint));
        if (IsView())
            return;
        for (const TStoredTrigger& trigger : presentTriggers)
            FDatabase.Execute(trigger.DropSQL());
        // Dropping would touch every page of the table.
        FDatabase.Execute(LegacyAlterTableSQL({}, TSwitch::On));
        FDatabase.Execute(GenerateRenameTableByNameSQL(QuoteName(FName), UnusedPrefix + "table"));
        // An older library works out the columns of views anew only when a table is dropped.
        FDatabase.Execute(CreateTableSQL(FCheck.FFormerColumns));
    }

    QList<TPrograms> CompileWith(const QStringList& columns, const TStoredTriggers& triggers)
    {
        FDatabase.Execute((IsView() ? "DROP VIEW " : "DROP TABLE ") + QuoteName(FName));
        FDatabase.Execute(IsView() ? CreateViewSQL(columns) : CreateTableSQL(columns));
        for (const TStoredTrigger& trigger : triggers)
            ExecuteOne(FDatabase, trigger.CreateSQL());
        return FCheck.Compile(FName);
    }

    /// Not left to the destructor, which cannot raise: the design would go on with the stand-in, and lose every row.
    void PutBack() { FUndo.Undo(); }

private:
    bool IsView() const { return FCheck.FDependants.front()->ItemType == TDDLItemType::View; }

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
    TUndoScope FUndo;
};

TMeaningCheck::TMeaningCheck(TDLSQLiteDatabase& database, const TDDLInternalCache& schema, const TDesignChange& change)
    : FDatabase(database), FChange(change)
{
    const TDDLItem* object = change.Former ? schema.Find(change.Former->Name) : nullptr;
    // What is garbled can only be renamed, and no stand-in could be given its triggers.
    if (!object || std::ranges::any_of(QList{object} + object->Triggers, &TDDLItem::IsGarbled))
        return;
    FDependants = FindDependants(schema, *object);
    FDependants.removeIf([&](auto* item) { return item != object && item->ItemType == TDDLItemType::VirtualTable; });
    if (FDependants.size() == 1 && object->Triggers.isEmpty())
        return;
    FFormerColumns = ColumnNames(database, change.Former->Name);
    if (FFormerColumns.isEmpty())
        return;
    FKeys = ReadKeys(database, change.Former->Name, FFormerColumns);
    CompileFormerState();
}

void TMeaningCheck::CompileFormerState()
{
    const TStoredTriggers triggers = ReadTriggers(FDatabase, FChange.Former->Name);
    const TStoredTriggers kept = TriggersNamed(triggers, FChange.KeptTriggers.Former);
    TStandIn standIn(*this, FChange.Former->Name, triggers);
    FBefore = standIn.CompileWith(FFormerColumns, kept);
    // What goes by position counts the columns, and so fails with one more.
    const QList<TPrograms> wider = standIn.CompileWith(FFormerColumns + QStringList{UnusedPrefix}, kept);
    standIn.PutBack();

    const auto stillCompiles = [](const TProgram& a, const TProgram& b) {
        return a.Code.isEmpty() || !b.Code.isEmpty();
    };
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
    CompareWithStandIn(columns);
    FindUnjudgedTexts().Verify(Outcome(columns));
}

void TMeaningCheck::CompareWithStandIn(const TColumns& columns) const
{
    const TStoredTriggers triggers = ReadTriggers(FDatabase, FChange.Name);
    const TStoredTriggers kept = TriggersNamed(triggers, FChange.KeptTriggers.Designed);
    TStandIn standIn(*this, FChange.Name, triggers);
    // In another schema, the programs would open one more file.
    if (!ChangesSchema(FChange))
        RefuseUnlessSame(FBefore, standIn.CompileWith(columns.Former, kept), OtherColumn);
    if (!columns.Added.isEmpty()) {
        const QList<TPrograms> without = standIn.CompileWith(columns.Former + Disguised(columns.Added), kept);
        RefuseUnlessSame(without, standIn.CompileWith(columns.Former + columns.Added, kept), NewColumn);
    }
    // A trigger that was edited too may still name a deleted column.
    if (!columns.Deleted.isEmpty() && (kept.size() < triggers.size() || ChangesSchema(FChange))) {
        QStringList restored = columns.Former;
        for (const QString& name : columns.Deleted)
            restored[restored.indexOf(UnusedPrefix + name)] = name;
        const QList<TPrograms> with = standIn.CompileWith(restored + columns.Added, triggers);
        RefuseUnlessSame(with, standIn.CompileWith(columns.Former + columns.Added, triggers), OtherColumn);
    }
    standIn.PutBack();
}

/// One trigger that does not compile hides all others of its table and event.
TUnjudgedTexts TMeaningCheck::FindUnjudgedTexts() const
{
    TUnjudgedTexts texts(FDependants);
    for (qsizetype index = 0; index < FDependants.size(); ++index) {
        const TDDLItem& owner = *FDependants[index];
        QList<const TDDLItem*> items = owner.Triggers;
        if (index == 0)
            items.removeIf([&](const TDDLItem* item) { return !FChange.KeptTriggers.Former.contains(item->Name); });
        else if (owner.ItemType == TDDLItemType::View)
            items.append(&owner);
        for (const TDDLItem* item : std::as_const(items)) {
            if (const TProgram& program = FBefore[index][UseThatCompiles(*item)]; program.Code.isEmpty())
                texts.Add(*item, owner, program.Objection);
        }
    }
    return texts;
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
        if (paired.contains(index))
            continue;
        columns.Added.append(present[index]);
        // In a view or a virtual table, that is how a column is renamed.
        columns.Moved |= index < FFormerColumns.size() && FDependants.front()->ItemType == TDDLItemType::Table;
    }
    return columns;
}

TColumnOutcome TMeaningCheck::Outcome(const TColumns& columns) const
{
    TColumnOutcome outcome{.Deleted = {}, .NewNames = columns.Added + FChange.RenamedColumns.values()};
    outcome.NewNames.removeIf([this](const QString& name) { return FFormerColumns.contains(name); });
    for (qsizetype index = 0; index < FFormerColumns.size(); ++index) {
        if (columns.Former[index].startsWith(UnusedPrefix))
            outcome.Deleted.append(FFormerColumns[index]);
    }
    outcome.Moved = columns.Moved;
    outcome.ChangesCount = columns.Added.size() != outcome.Deleted.size();
    const bool isView = FDependants.front()->ItemType == TDDLItemType::View;
    outcome.LeavesItsName =
        ChangesSchema(FChange) || (isView && !SameText(FChange.Former->Name.Name, FChange.Name.Name));
    return outcome;
}

/// Without what tells where in the file a table lies, and without the names in messages.
TMeaningCheck::TProgram TMeaningCheck::ReadProgram(const QString& explain) const
{
    static const QSet<QString> placeBound{"OpenRead", "OpenWrite", "ReopenIdx", "TableLock", "Transaction", "Clear"};
    enum { Opcode = 1, P1, P2, P3 };
    TProgram program;
    program.Objection = Objection([&] {
        for (const auto rows = FDatabase.PrepareSQL(explain); rows->Step();) {
            const QString opcode = rows->ColumnText(Opcode);
            program.Code += opcode.toLatin1();
            if (placeBound.contains(opcode))
                continue;
            for (const int operand : {P1, P2, P3})
                program.Code += ' ' + QByteArray::number(rows->ColumnInteger(operand));
        }
    });
    return program;
}

QList<TMeaningCheck::TPrograms> TMeaningCheck::Compile(const TQualifiedName& designed) const
{
    QList<TPrograms> programs;
    for (const TDDLItem* dependant : FDependants) {
        const TQualifiedName name = programs.isEmpty() ? designed : dependant->GetQualifiedName();
        TPrograms& uses = programs.emplace_back();
        for (const QString& sql : ExplainedUses(FDatabase, name))
            uses.append(ReadProgram(sql));
        if (dependant->ItemType != TDDLItemType::View || dependant->Triggers.isEmpty())
            continue;
        // An UPDATE OF names the view's columns, and those follow the renamed columns of a table.
        for (const QString& column : ColumnNames(FDatabase, name)) {
            const QString sql = "explain update " + QuoteName(name) + " set " + QuoteName(column) + " = null";
            uses.append(column.startsWith(UnusedPrefix) ? TProgram{Unjudged} : ReadProgram(sql));
        }
    }
    return programs;
}

void TMeaningCheck::RefuseUnlessSame(const QList<TPrograms>& expected, const QList<TPrograms>& found,
                                     const char* reason) const
{
    const auto agree = [](const TProgram& a, const TProgram& b) {
        return a.Code == b.Code || a.Code.isEmpty() || a.Code == Unjudged || b.Code == Unjudged;
    };
    for (qsizetype index = 0; index < FDependants.size(); ++index) {
        const qsizetype count = std::min(expected[index].size(), found[index].size());
        if (!std::ranges::equal(expected[index].first(count), found[index].first(count), agree))
            throw EDesignRefused(Localize(reason, FDependants[index]->GetShortName()));
    }
}
