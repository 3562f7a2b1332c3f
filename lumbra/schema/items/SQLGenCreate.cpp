#include "lumbra/schema/items/SQLGen.h"

#include "lumbra/schema/items/SQLText.h"
#include "lumbra/sql/SQLBuilder.h"
#include "lumbra/sql/model/Tables.h"
#include "lumbra/sql/model/TriggersAndViews.h"

// The CREATE statements. The object model takes [a] for a quoted a, so every name is quoted before it goes there.

namespace {

QString QuoteOptionalName(const QString& name)
{
    return name.isEmpty() ? name : QuoteName(name);
}

QString Requoted(const QString& displayName)
{
    return QuoteName(UnquoteIdentifier(displayName));
}

QStringList QuoteNames(const TStringList* names)
{
    QStringList quoted;
    for (const QString& name : names->Lines())
        quoted.append(QuoteName(name));
    return quoted;
}

/// A temporary object is in "temp", whatever its name says.
template <class Object>
TQualifiedName PlaceOf(const Object& object)
{
    const TQualifiedName name = SplitObjectName(object.GetName());
    return object.GetIsTemporary() ? TQualifiedName{TempSchemaName, name.Name} : name;
}

/// Sets the schema, and answers the name.
template <class Object>
QString SetUpCreate(TCreateTemporaryStmt& statement, const Object& object)
{
    const TQualifiedName name = SplitObjectName(object.GetName());
    statement.Temporary = object.GetIsTemporary();
    if (!statement.Temporary || IsTempSchema(name.Schema))
        statement.DatabaseName = QuoteName(name.Schema);
    return QuoteName(name.Name);
}

/// Not parsed: the user may be halfway through typing it, or use what only SQLite knows.
std::unique_ptr<TExpr> Verbatim(const QString& text)
{
    auto expression = std::make_unique<TExpr>();
    if (const QString trimmed = Trim(text); !trimmed.isEmpty())
        expression->Add(stUnknown, CloseLineComment(trimmed));
    return expression;
}

/// The words keep their quotes, and a blank inside those divides nothing.
QStringList TypeWords(const QString& type)
{
    // Typed with its size. Quoted word by word, the quotes in between would become part of the type.
    if (type.endsWith(u')'))
        return {type};
    QStringList words;
    for (qsizetype position = 0; position < type.size();) {
        const qsizetype start = position;
        ExtractListItem(type, position, u' ');
        if (position - 1 > start)
            words.append(type.sliced(start, position - 1 - start));
    }
    return words;
}

TColumnDef& AddColumn(TCreateTableStmt& statement, const TBaseFieldInfo& field)
{
    TColumnDef& column = *statement.ColumnDefs.emplace_back(std::make_unique<TColumnDef>());
    column.ColumnName = QuoteName(field.GetFieldName());
    column.TypeName.Names = TypeWords(field.GetSQLType());
    column.TypeName.Size = field.GetSize();
    column.TypeName.Precision = field.GetPrecision();
    return column;
}

void SetColumnConstraints(TColumnDef& column, const TSQLiteFieldInfo& field)
{
    column.NotNull = field.GetNotNull();
    column.NotNullConstraintName = QuoteOptionalName(field.GetNotNullConstraintName());
    column.NotNullConflictClause = field.GetNotNullConflictClause();
    column.Unique = field.GetUnique();
    column.UniqueConstraintName = QuoteOptionalName(field.GetUniqueConstraintName());
    column.UniqueConflictClause = field.GetUniqueConflictClause();
    const QString& collation = field.GetCollateValue();
    column.CollateValue = collation.isEmpty() || IsPlainIdentifier(collation) ? collation : Requoted(collation);
    column.CollateConstraintName = QuoteOptionalName(field.GetCollateConstraintName());
    column.DefaultValue = field.GetDefaultValue();
    column.DefaultConstraintName = QuoteOptionalName(field.GetDefaultConstraintName());
}

TSQLElements<TIndexColumn> IndexColumns(const TZentObjectListBase* entries)
{
    TSQLElements<TIndexColumn> columns;
    for (const TBaseIndexFieldInfo* entry : ItemsAs<TBaseIndexFieldInfo>(entries)) {
        TIndexColumn& column = *columns.emplace_back(std::make_unique<TIndexColumn>());
        column.ColumnName = QuoteName(entry->GetFieldName());
        column.OrderDir = entry->GetSortOrder();
        if (const auto* sqliteEntry = qobject_cast<const TSQLiteIndexFieldInfo*>(entry)) {
            column.Collation = QuoteOptionalName(sqliteEntry->GetCollate());
            if (!sqliteEntry->GetExpression().isEmpty())
                column.Expr = Verbatim(sqliteEntry->GetExpression());
        }
    }
    return columns;
}

/// -1 when the table has no such column. The constraint then stands behind the columns, where SQLite refuses it:
/// left out, it would be lost without a word.
int ColumnIndex(const TSQLiteTableInfo& table, const QString& name)
{
    return table.GetFields()->IndexOf(table.GetFields()->FindFirst(
        [&](const TBaseFieldInfo* field) { return SameText(field->GetFieldName(), name); }));
}

bool KeysDifferOnConflict(const TSQLiteTableInfo& table)
{
    const auto differs = [&](const QString& clause) { return clause != table.GetPrimaryKeyConflictClause(); };
    return table.GetUniqueConstraints()->FindFirst([&](auto* key) { return differs(key->GetConflictClause()); }) ||
           std::ranges::any_of(table.SQLiteFields(), [&](const TSQLiteFieldInfo* field) {
               return field->GetUnique() && differs(field->GetUniqueConflictClause());
           });
}

/// The column at which the primary key is written, or -1.
int PrimaryKeyColumnIndex(const TSQLiteTableInfo& table)
{
    if (table.GetPrimaryKeyColumns()->Count() != 1)
        return -1;
    const TSQLitePrimaryKeyFieldInfo& entry = *table.GetPrimaryKeyColumns()->GetItems(0);
    const bool needsTableLevel = (table.UniquesBeforePrimaryKey && KeysDifferOnConflict(table)) ||
                                 !entry.GetCollate().isEmpty() ||
                                 (SameText(entry.GetSortOrder(), u"DESC") && !entry.DescendsAtColumn);
    const int index = entry.GetExpression().isEmpty() ? ColumnIndex(table, entry.GetFieldName()) : -1;
    // Only a column has a place for AUTOINCREMENT, and to a row id neither collation nor direction mean anything.
    const bool isCounted = index >= 0 && entry.GetAutoincrement() &&
                           SameIdentifier(table.GetFields()->GetItems(index)->GetSQLType(), "INTEGER");
    return needsTableLevel && !isCounted ? -1 : index;
}

void AddPrimaryKey(TCreateTableStmt& statement, const TSQLiteTableInfo& table)
{
    const QString name = QuoteOptionalName(table.GetPrimaryKeyConstraintName());
    const int index = PrimaryKeyColumnIndex(table);
    if (index < 0) {
        statement.PrimaryKeyColumns = IndexColumns(table.GetPrimaryKeyColumns());
        statement.UniquesBeforePrimaryKey = table.UniquesBeforePrimaryKey.value_or(0);
        statement.PrimaryKeyConstraintName = name;
        statement.PrimaryKeyConflictClause = table.GetPrimaryKeyConflictClause();
        return;
    }
    TColumnDef& column = *statement.ColumnDefs[index];
    column.PrimaryKey = true;
    column.PrimaryKeyConstraintName = name;
    column.PrimaryKeyConflictClause = table.GetPrimaryKeyConflictClause();
    column.PrimaryKeyAutoincrement = HasAutoincrement(table);
    const QString& order = table.GetPrimaryKeyColumns()->GetItems(0)->GetSortOrder();
    if (!column.PrimaryKeyAutoincrement || !SameText(order, u"DESC"))
        column.PrimaryKeyOrderDir = order;
}

template <class Constraint>
Constraint& AddReference(TSQLElements<Constraint>& constraints, const TSQLiteForeignKeyInfo& key)
{
    auto clause = std::make_unique<TForeignKeyClause>();
    clause->ParentTable = QuoteName(key.GetParentTableName());
    if (!key.ImpliesParentKey())
        clause->ParentColumns = QuoteNames(key.GetParentKey());
    clause->OnDeleteAction = key.GetOnDeleteAction();
    clause->OnUpdateAction = key.GetOnUpdateAction();
    clause->MatchIdentifier = key.GetMatchIdentifier();
    clause->Deferrable = key.GetDeferrable();
    clause->Initially = key.GetInitially();
    constraints.push_back(std::make_unique<Constraint>(QuoteOptionalName(key.GetConstraintName())));
    constraints.back()->ForeignKeyClause = std::move(clause);
    return *constraints.back();
}

/// SQLite runs the actions of the keys to one parent by their order: one may remove the row that another objects to.
bool OrderMatters(const TSQLiteForeignKeyInfo& a, const TSQLiteForeignKeyInfo& b)
{
    return SameText(a.GetParentTableName(), b.GetParentTableName()) &&
           (a.GetOnDeleteAction() != b.GetOnDeleteAction() || a.GetOnUpdateAction() != b.GetOnUpdateAction());
}

/// A key of one column is written there, unless it would overtake one that must stay before it.
void AddForeignKeys(TCreateTableStmt& statement, const TSQLiteTableInfo& table)
{
    struct TWritten {
        const TSQLiteForeignKeyInfo* Key;
        int Place;
    };
    const int behindColumns = table.GetFields()->Count();
    QList<TWritten> written;
    for (const TSQLiteForeignKeyInfo* key : *table.GetForeignKeys()) {
        const QStringList& columns = key->GetChildKey()->Lines();
        const int index = columns.size() == 1 ? ColumnIndex(table, columns.front()) : -1;
        const auto isOvertaken = [&](const TWritten& w) { return w.Place > index && OrderMatters(*w.Key, *key); };
        if (index >= 0 && std::none_of(written.begin(), written.end(), isOvertaken)) {
            AddReference(statement.ColumnDefs[index]->ForeignKeys, *key);
            written.append({key, index});
        } else if (!columns.isEmpty()) {
            AddReference(statement.ForeignKeys, *key).Columns = QuoteNames(key->GetChildKey());
            written.append({key, behindColumns});
        }
    }
}

void AddTableConstraints(TCreateTableStmt& statement, const TSQLiteTableInfo& table)
{
    AddPrimaryKey(statement, table);
    AddForeignKeys(statement, table);
    for (const TSQLiteCheckConstraintInfo* check : *table.GetCheckConstraints()) {
        auto constraint = std::make_unique<TCheckConstraint>(QuoteOptionalName(check->GetConstraintName()));
        // The object model trims the text, and with it the line break that ends a comment.
        const QString text = Trim(check->GetExpression());
        constraint->ExprText = CloseLineComment(text) == text ? text : text + CrLf + "/**/";
        statement.CheckConstraints.push_back(std::move(constraint));
    }
    for (const TSQLiteUniqueConstraintInfo* unique : *table.GetUniqueConstraints()) {
        auto constraint = std::make_unique<TUniqueTableConstraint>(QuoteOptionalName(unique->GetConstraintName()));
        constraint->Columns = IndexColumns(unique->GetFields());
        constraint->ConflictClause = unique->GetConflictClause();
        statement.UniqueConstraints.push_back(std::move(constraint));
    }
}

void SetUpIndex(TCreateIndexStmt& statement, const TBaseIndexInfo& index)
{
    statement.IndexName = Requoted(index.GetIndexName());
    statement.Unique = index.GetOptions().testFlag(ixUnique);
    statement.Columns = IndexColumns(index.GetIndexFields());
}

} // namespace

bool HasAutoincrement(const TSQLiteTableInfo& table)
{
    const int index = PrimaryKeyColumnIndex(table);
    return index >= 0 && table.GetPrimaryKeyColumns()->GetItems(0)->GetAutoincrement() &&
           SameIdentifier(table.GetFields()->GetItems(index)->GetSQLType(), "INTEGER");
}

QStringList SplitModuleArguments(const QString& moduleArguments)
{
    QStringList arguments = SplitLines(moduleArguments);
    arguments.removeIf([](const QString& argument) { return Trim(argument).isEmpty(); });
    return arguments;
}

QString GenerateCreateTableSQL(const TBaseTableInfo& table, TNotNull notNull, const QString& tableName)
{
    TCreateTableStmt statement;
    statement.Temporary = table.GetIsTemporary();
    statement.TableName = Requoted(tableName.isEmpty() ? table.GetTableName() : tableName);
    for (const TBaseFieldInfo* field : *table.GetFields())
        AddColumn(statement, *field).NotNull = field->GetNotNull() && notNull == TNotNull::Keep;
    return statement.GetText();
}

QString GenerateCreateIndexSQL(const TBaseTableInfo& table, const TBaseIndexInfo& index, const QString& tableName)
{
    TCreateIndexStmt statement;
    SetUpIndex(statement, index);
    statement.TableName = Requoted(tableName.isEmpty() ? table.GetTableName() : tableName);
    return statement.GetText();
}

QString GenerateSQLiteCreateTableSQL(const TSQLiteTableInfo& table, TConstraints constraints)
{
    TCreateTableStmt statement;
    statement.TableName = SetUpCreate(statement, table);
    statement.WithoutRowid = table.GetWithoutRowID();
    for (const TSQLiteFieldInfo* field : table.SQLiteFields()) {
        TColumnDef& column = AddColumn(statement, *field);
        if (constraints == TConstraints::Keep)
            SetColumnConstraints(column, *field);
    }
    if (constraints == TConstraints::Keep)
        AddTableConstraints(statement, table);
    return statement.GetText();
}

QString GenerateSQLiteCreateIndexSQL(const TSQLiteTableInfo& table, const TSQLiteIndexInfo& index)
{
    const TQualifiedName place = PlaceOf(table);
    TCreateIndexStmt statement;
    SetUpIndex(statement, index);
    statement.DatabaseName = QuoteName(place.Schema);
    statement.TableName = QuoteName(place.Name);
    statement.Where = Verbatim(index.GetWhere());
    return statement.GetText();
}

QString GenerateCreateTriggerSQL(const QString& tableName, const TSQLiteTriggerInfo& trigger)
{
    if (Trim(trigger.GetTriggerBody()).isEmpty())
        return {};
    const TQualifiedName table = SplitObjectName(tableName);
    TCreateTriggerStmt statement;
    statement.Temporary = trigger.GetIsTemporary() || IsTempSchema(table.Schema);
    statement.TriggerName = Requoted(trigger.GetTriggerName());
    statement.DatabaseName = QuoteName(table.Schema);
    statement.TableName = QuoteName(table.Name);
    statement.Columns = QuoteNames(trigger.GetColumns());
    statement.WhenClause = trigger.GetWhenClause();
    statement.DatabaseEvent = trigger.GetDatabaseEvent();
    statement.TriggerAction = trigger.GetTriggerAction();
    statement.WhenExpression = Verbatim(trigger.GetWhenExpression());
    statement.SetTriggerBody(trigger.GetTriggerBody());
    return statement.GetText();
}

QString GenerateTableTriggerSQL(const TSQLiteTableInfo& table, const TSQLiteTriggerInfo& trigger)
{
    return GenerateCreateTriggerSQL(QuoteName(PlaceOf(table)), trigger);
}

QString GenerateViewTriggerSQL(const TSQLiteViewInfo& view, const TSQLiteTriggerInfo& trigger)
{
    return GenerateCreateTriggerSQL(QuoteName(PlaceOf(view)), trigger);
}

QString GenerateTableDDL(const TSQLiteTableInfo& table)
{
    QStringList statements{GenerateSQLiteCreateTableSQL(table)};
    for (const TSQLiteIndexInfo* index : table.SQLiteIndexes())
        statements.append(GenerateSQLiteCreateIndexSQL(table, *index));
    for (const TSQLiteTriggerInfo* trigger : table.SQLiteTriggers())
        statements.append(GenerateTableTriggerSQL(table, *trigger));
    return statements.join(";" + CrLf + CrLf) + u';';
}

QString GenerateCreateViewSQL(const TSQLiteViewInfo& view)
{
    TCreateViewStmt statement;
    statement.ViewName = SetUpCreate(statement, view);
    statement.Columns = QuoteNames(view.GetColumns());
    statement.SetSelectSQL(WithoutTerminator(view.GetAsClause()));
    return statement.GetText();
}

QString GenerateCreateVirtualTableSQL(const TSQLiteVirtualTableInfo& table)
{
    const TQualifiedName name = SplitObjectName(table.GetTableName());
    TCreateVirtualTableStmt statement;
    statement.DatabaseName = QuoteName(name.Schema);
    statement.TableName = QuoteName(name.Name);
    statement.ModuleName = QuoteName(table.GetModuleName());
    for (const QString& argument : SplitModuleArguments(table.GetModuleArguments()))
        statement.Arguments.append(CloseLineComment(argument));
    return statement.GetText();
}
