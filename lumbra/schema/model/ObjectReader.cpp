#include "lumbra/schema/model/ObjectReader.h"

#include "lumbra/core/logging/Logging.h"
#include "lumbra/schema/items/SQLText.h"
#include "lumbra/schema/model/DDLCache.h"
#include "lumbra/sql/Parser.h"
#include "lumbra/sql/SQLBuilder.h"
#include "lumbra/sql/grammar/Scanner.h"
#include "lumbra/sql/model/Tables.h"
#include "lumbra/sql/model/TriggersAndViews.h"
#include "lumbra/sqlite/Database.h"
#include "platform/rtl/Localize.h"

// Each part is filled before it joins its list, so that nobody is told about its every property.

namespace {

/// The reading of one object, in steps that each may fail without stopping the others.
/// The object hears of it as one update.
class TReading {
public:
    template <class Object>
    TReading(Object& object, const TDDLItem& row) : FItem(object), FDesignable(object)
    {
        object.BeginUpdate();
        object.Clear();
        object.SetSQL(row.SQL);
        object.Stored = row.GetStoredObject();
        object.IsIncomplete = std::ranges::any_of(QList{&row} + row.Indexes + row.Triggers, &TDDLItem::IsGarbled);
    }

    template <class Step>
    bool Try(Step step)
    {
        try {
            step();
            return true;
        } catch (const ESQLiteException&) {
            if (!FFailure)
                FFailure = std::current_exception();
        } catch (const Exception&) {
            TLogging::LogFailure("TReading.Try", std::current_exception());
        }
        FDesignable.IsIncomplete = true;
        return false;
    }

    /// The format takes the object's name and SQLite's first refusal.
    void Finish(const char* failureFormat)
    {
        FItem.RefreshDDL();
        FDesignable.EndUpdate();
        if (FFailure)
            throw Exception(Localize(failureFormat, FItem.GetName(), ExceptionMessage(FFailure)), FFailure);
    }

private:
    TMetadataBaseItem& FItem;
    TDesignable& FDesignable;
    std::exception_ptr FFailure;
};

constexpr const char* TableFailure = "Error refreshing schema for table \"%s\": %s";
constexpr const char* ViewFailure = "Error refreshing schema for view \"%s\": %s";

template <class Statement>
std::unique_ptr<Statement> Parse(const QString& sql)
{
    std::unique_ptr<TSQLStmt> statement = ParseSQL(sql);
    CheckedCast<Statement>(statement.get());
    return std::unique_ptr<Statement>(static_cast<Statement*>(statement.release()));
}

QString TextOf(const std::unique_ptr<TExpr>& expression)
{
    return expression && !expression->Items.empty() ? expression->GetText() : QString();
}

void ReadFields(TZentObjectList<TBaseFieldInfo>& fields, const TQualifiedName& name, TDLSQLiteDatabase& database)
{
    const auto numberText = [](int number) { return number == 0 ? QString() : QString::number(number); };
    fields.Clear();
    for (const TTableShape::TColumn& column : ReadTableColumns(database, name.Schema, name.Name)) {
        auto field = std::make_unique<TSQLiteFieldInfo>();
        field->SetFieldName(column.Name);
        field->StoredName = column.Name;
        if (!column.DeclaredType.isEmpty()) {
            const TMappedType type = database.SQLStrToDataType(column.DeclaredType);
            field->SetSQLType(type.TypeName);
            field->SetSize(numberText(type.Size));
            field->SetPrecision(numberText(type.Precision));
        }
        field->SetNotNull(column.NotNull);
        field->SetDefaultValue(column.DefaultValue);
        fields.Add(std::move(field));
    }
}

template <class Entry, class Listed>
void AddEntries(TZentObjectList<Listed>& entries, const TSQLElements<TIndexColumn>& columns)
{
    for (const auto& column : columns) {
        auto entry = std::make_unique<Entry>();
        entry->SetExpression(TextOf(column->Expr));
        entry->SetFieldName(UnquoteIdentifier(column->ColumnName));
        entry->SetCollate(UnquoteIdentifier(column->Collation));
        entry->SetSortOrder(UpperCase(column->OrderDir));
        entries.Add(std::move(entry));
    }
}

std::unique_ptr<TSQLiteFieldInfo> MakeField(const TColumnDef& column)
{
    auto field = std::make_unique<TSQLiteFieldInfo>();
    field->SetFieldName(UnquoteIdentifier(column.ColumnName));
    field->StoredName = field->GetFieldName();
    field->SetSQLType(column.TypeName.GetName());
    field->SetSize(column.TypeName.Size);
    field->SetPrecision(column.TypeName.Precision);
    field->SetNotNull(column.NotNull);
    field->SetNotNullConstraintName(UnquoteIdentifier(column.NotNullConstraintName));
    field->SetNotNullConflictClause(UpperCase(column.NotNullConflictClause));
    field->SetUnique(column.Unique);
    field->SetUniqueConstraintName(UnquoteIdentifier(column.UniqueConstraintName));
    field->SetUniqueConflictClause(UpperCase(column.UniqueConflictClause));
    field->SetCollateConstraintName(UnquoteIdentifier(column.CollateConstraintName));
    field->SetCollateValue(column.CollateValue);
    field->SetDefaultConstraintName(UnquoteIdentifier(column.DefaultConstraintName));
    field->SetDefaultValue(column.DefaultValue.toString());
    return field;
}

void AddForeignKey(TSQLiteTableInfo& table, const TForeignKeyConstraint& constraint, const QStringList& columns)
{
    const TForeignKeyClause& clause = *constraint.ForeignKeyClause;
    auto key = std::make_unique<TSQLiteForeignKeyInfo>();
    key->SetConstraintName(UnquoteIdentifier(constraint.ConstraintName));
    key->GetChildKey()->SetLines(UnquoteIdentifierList(columns));
    key->SetParentTableName(UnquoteIdentifier(clause.ParentTable));
    key->GetParentKey()->SetLines(UnquoteIdentifierList(clause.ParentColumns));
    key->SetOnDeleteAction(clause.OnDeleteAction);
    key->SetOnUpdateAction(clause.OnUpdateAction);
    key->SetMatchIdentifier(clause.MatchIdentifier);
    key->SetDeferrable(clause.Deferrable);
    key->SetInitially(clause.Initially);
    table.GetForeignKeys()->Add(std::move(key));
}

void AddChecks(TSQLiteTableInfo& table, const TSQLElements<TCheckConstraint>& constraints)
{
    for (const auto& constraint : constraints) {
        auto check = std::make_unique<TSQLiteCheckConstraintInfo>();
        check->SetConstraintName(UnquoteIdentifier(constraint->ConstraintName));
        check->SetExpression(TextOf(constraint->Expr));
        table.GetCheckConstraints()->Add(std::move(check));
    }
}

template <class Declaration>
void SetPrimaryKeyOptions(TSQLiteTableInfo& table, const Declaration& declaration)
{
    table.SetPrimaryKeyConstraintName(UnquoteIdentifier(declaration.PrimaryKeyConstraintName));
    table.SetPrimaryKeyConflictClause(UpperCase(declaration.PrimaryKeyConflictClause));
}

void AddColumn(TSQLiteTableInfo& table, const TColumnDef& column)
{
    const TSQLiteFieldInfo* field = table.GetFields()->Add(MakeField(column));
    if (column.PrimaryKey) {
        auto entry = std::make_unique<TSQLitePrimaryKeyFieldInfo>();
        entry->SetFieldName(field->GetFieldName());
        entry->SetSortOrder(UpperCase(column.PrimaryKeyOrderDir));
        entry->SetAutoincrement(column.PrimaryKeyAutoincrement);
        entry->DescendsAtColumn = entry->GetSortOrder() == u"DESC";
        table.GetPrimaryKeyColumns()->Add(std::move(entry));
        SetPrimaryKeyOptions(table, column);
    }
    for (const auto& key : column.ForeignKeys)
        AddForeignKey(table, *key, {column.ColumnName});
    AddChecks(table, column.CheckConstraints);
}

void AddTableConstraints(TSQLiteTableInfo& table, const TCreateTableStmt& statement)
{
    if (!statement.PrimaryKeyColumns.empty()) {
        AddEntries<TSQLitePrimaryKeyFieldInfo>(*table.GetPrimaryKeyColumns(), statement.PrimaryKeyColumns);
        SetPrimaryKeyOptions(table, statement);
        table.UniquesBeforePrimaryKey = statement.UniquesBeforePrimaryKey;
    }
    for (const auto& key : statement.ForeignKeys)
        AddForeignKey(table, *key, key->Columns);
    AddChecks(table, statement.CheckConstraints);
    for (const auto& constraint : statement.UniqueConstraints) {
        auto unique = std::make_unique<TSQLiteUniqueConstraintInfo>();
        unique->SetConstraintName(UnquoteIdentifier(constraint->ConstraintName));
        unique->SetConflictClause(UpperCase(constraint->ConflictClause));
        AddEntries<TSQLiteIndexFieldInfo>(*unique->GetFields(), constraint->Columns);
        table.GetUniqueConstraints()->Add(std::move(unique));
    }
}

void ShowKeysAtFields(const TSQLiteTableInfo& table)
{
    for (const TSQLitePrimaryKeyFieldInfo* entry : *table.GetPrimaryKeyColumns()) {
        if (TBaseFieldInfo* field = table.FieldByName(entry->GetFieldName()))
            field->SetPKDisplay(true);
    }
    for (const TSQLiteForeignKeyInfo* key : *table.GetForeignKeys()) {
        const QStringList& children = key->GetChildKey()->Lines();
        const QStringList& parents = key->GetParentKey()->Lines();
        for (qsizetype index = 0; children.size() == parents.size() && index < children.size(); ++index) {
            auto* field = static_cast<TSQLiteFieldInfo*>(table.FieldByName(children[index]));
            if (!field)
                continue;
            const QString parent =
                QuoteNameIfNeeded(key->GetParentTableName()) + u'.' + QuoteNameIfNeeded(parents[index]);
            field->SetFKDisplay(field->GetFKDisplay().isEmpty() ? parent : field->GetFKDisplay() + ", " + parent);
        }
    }
}

void ParseTableSQL(TSQLiteTableInfo& table)
{
    const auto statement = Parse<TCreateTableStmt>(table.GetSQL());
    if (statement->AsSelectStmt)
        throw Exception(Localize("Could not extract column information"));
    table.SetWithoutRowID(statement->WithoutRowid);
    for (const auto& column : statement->ColumnDefs)
        AddColumn(table, *column);
    AddTableConstraints(table, *statement);
    ShowKeysAtFields(table);
}

void ParseIndexSQL(TSQLiteIndexInfo& index)
{
    const auto statement = Parse<TCreateIndexStmt>(index.GetSQL());
    index.SetUnique(statement->Unique);
    index.SetWhere(TextOf(statement->Where));
    AddEntries<TSQLiteIndexFieldInfo>(*index.GetIndexFields(), statement->Columns);
}

/// Statements hold no comments, so a body that has some is taken as it was written. Those in front of BEGIN go first.
QString BodyOf(const TCreateTriggerStmt& trigger)
{
    const QStringView source = trigger.BodySource;
    if (!HoldsComment(source))
        return trigger.GetTriggerBody();
    const TSymbol begin = SQLiteScanner().Scan(source, 0);
    return Trim(UnindentLines(source.first(begin.Pos)) + CrLf + UnindentLines(source.sliced(begin.End())));
}

void ParseTriggerSQL(TSQLiteTriggerInfo& trigger)
{
    const auto statement = Parse<TCreateTriggerStmt>(trigger.GetSQL());
    trigger.SetDatabaseEvent(UpperCase(statement->DatabaseEvent));
    trigger.GetColumns()->SetLines(UnquoteIdentifierList(statement->Columns));
    trigger.SetTriggerBody(BodyOf(*statement));
    trigger.SetWhenClause(UpperCase(statement->WhenClause));
    trigger.SetTriggerAction(UpperCase(statement->TriggerAction));
    trigger.SetWhenExpression(TextOf(statement->WhenExpression));
}

void ParseViewSQL(TSQLiteViewInfo& view)
{
    const auto statement = Parse<TCreateViewStmt>(view.GetSQL());
    view.SetAsClause(ViewQuery(view.GetSQL()));
    view.GetColumns()->SetLines(UnquoteIdentifierList(statement->Columns));
    view.UsedTableNames = TSQLiteParser(view.GetAsClause()).GetTableNames();
}

void ParseVirtualTableSQL(TSQLiteVirtualTableInfo& table)
{
    QStringList arguments;
    for (const auto statement = Parse<TCreateVirtualTableStmt>(table.GetSQL());
         const QString& argument : statement->Arguments) {
        arguments.append(JoinLines(argument));
        if (SplitLines(arguments.back()).size() > 1)
            throw Exception(Localize("A module argument has a line break inside quotes"));
    }
    table.SetModuleArguments(Trim(arguments.join(CrLf)));
}

void ReadIndexes(TSQLiteTableInfo& table, const TDDLItem& row, TReading& reading)
{
    for (const TDDLItem* indexRow : row.Indexes) {
        if (indexRow->SQL.isEmpty())
            continue;
        auto index = std::make_unique<TSQLiteIndexInfo>();
        index->SetIndexName(indexRow->GetShortName());
        index->SetSQL(indexRow->SQL);
        reading.Try([&] { ParseIndexSQL(*index); });
        table.GetIndexes()->Add(std::move(index));
    }
}

template <class Listed>
void ReadTriggers(TZentObjectList<Listed>& triggers, const TDDLItem& row, TReading& reading)
{
    for (const TDDLItem* triggerRow : row.Triggers) {
        auto trigger = std::make_unique<TSQLiteTriggerInfo>();
        trigger->SetTriggerName(triggerRow->GetShortName());
        trigger->SetIsTemporary(IsTempSchema(triggerRow->DatabaseName));
        trigger->SetSQL(triggerRow->SQL);
        reading.Try([&] { ParseTriggerSQL(*trigger); });
        triggers.Add(std::move(trigger));
    }
}

} // namespace

void ReadObject(TSQLiteTableInfo& table, const TDDLItem& row, TDLSQLiteDatabase& database)
{
    TReading reading(table, row);
    table.SetTableName(row.GetShortName());
    table.SetIsShadow(row.IsShadow);
    table.SetIsTemporary(IsTempSchema(row.DatabaseName));
    table.SetIsSystemTable(row.IsSystem());
    if (!reading.Try([&] { ParseTableSQL(table); }))
        reading.Try([&] { ReadFields(*table.GetFields(), row.GetQualifiedName(), database); });
    ReadIndexes(table, row, reading);
    ReadTriggers(*table.GetTriggers(), row, reading);
    reading.Finish(TableFailure);
}

void ReadObject(TSQLiteViewInfo& view, const TDDLItem& row, TDLSQLiteDatabase& /*database*/)
{
    TReading reading(view, row);
    view.SetViewName(row.GetShortName());
    view.SetIsTemporary(IsTempSchema(row.DatabaseName));
    view.GetColumns()->Clear();
    reading.Try([&] { ParseViewSQL(view); });
    ReadTriggers(*view.GetTriggers(), row, reading);
    reading.Finish(ViewFailure);
}

void ReadObject(TSQLiteVirtualTableInfo& table, const TDDLItem& row, TDLSQLiteDatabase& database)
{
    TReading reading(table, row);
    table.SetTableName(row.GetShortName());
    table.SetModuleName(row.ModuleName);
    reading.Try([&] { ParseVirtualTableSQL(table); });
    reading.Try([&] { ReadFields(*table.GetFields(), row.GetQualifiedName(), database); });
    reading.Finish(TableFailure);
}

void ReadViewFields(TSQLiteViewInfo& view, TDLSQLiteDatabase& database)
{
    try {
        ReadFields(*view.GetFields(), view.Stored->Name, database);
    } catch (const ESQLiteException&) {
        TLogging::LogFailure("ReadViewFields", std::current_exception());
    }
}
