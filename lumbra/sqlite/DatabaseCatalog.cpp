#include "lumbra/sqlite/Database.h"

#include "lumbra/core/Identifiers.h"
#include "lumbra/core/logging/Logging.h"
#include "lumbra/sql/Parser.h"
#include "lumbra/sqlite/ShadowTables.h"
#include "platform/rtl/Format.h"
#include "platform/rtl/Text.h"

#include <QCollator>

namespace {

// Not LIKE, to which "_" and "%" in a name are wildcards. NOCASE folds just what SQLite folds in names.
const QString NameIs = "name = ? collate nocase";
const QString NotSystem = " and substr(lower(name), 1, 7) <> 'sqlite_'";
const QStringList CatalogTables = {"sqlite_master", "sqlite_temp_master"};

bool IsTemp(const QString& schema)
{
    return SameText(schema, "temp");
}

QString CatalogOf(const QString& schema)
{
    return IsTemp(schema) ? "sqlite_temp_master" : QuoteName(SchemaOrMain(schema), "sqlite_master");
}

std::pair<QString, QString> CatalogKey(const QString& schema, const QString& name)
{
    return {LowerCase(SchemaOrMain(schema)), LowerCase(name)};
}

QString SchemaOfObject(const QString& ownerName, const QString& objectName)
{
    return SplitQualifiedName(ownerName.isEmpty() ? objectName : ownerName).Schema;
}

/// The module of the virtual table that keeps its data there; empty for any other table.
QString ModuleOfShadowTable(TDLSQLiteDatabase& database, const QString& tableName)
{
    const TQualifiedName table = SplitQualifiedName(tableName);
    const std::optional<TShadowName> shadow = SplitShadowName(table.Name);
    const QStringList modules = shadow ? ModulesWithShadow(shadow->Ending) : QStringList();
    if (modules.isEmpty())
        return {};
    const QString module = database.GetModuleName(QuoteName(table.Schema, shadow->VirtualTable));
    return modules.contains(module) ? module : QString();
}

/// The tokens that follow the first occurrence of a keyword; a quoted name is never taken for it.
QStringList WordsAfter(const QString& ddl, QStringView keyword, qsizetype count)
{
    const ISQLiteParser parser = TSQLiteParser::GetParser(ddl);
    const QList<TTokenInfo>& tokens = parser->GetTokens();
    const auto isKeyword = [&](const TTokenInfo& token) { return SameText(QStringView(token.CurrentString), keyword); };
    const qsizetype position = std::find_if(tokens.begin(), tokens.end(), isKeyword) - tokens.begin();
    QStringList words;
    for (qsizetype offset = 1; offset <= count; ++offset)
        words.append(tokens.value(position + offset).CurrentString);
    return words;
}

QStringList SortedDisplayNames(const QString& schema, QStringList names, const TNameListOptions& options)
{
    QCollator collator;
    collator.setCaseSensitivity(Qt::CaseInsensitive);
    std::sort(names.begin(), names.end(), collator);
    const bool qualify = options.Qualify && !SameText(SchemaOrMain(schema), "main");
    const QString prefix = qualify ? QuoteNameIfNeeded(schema) + '.' : QString();
    for (QString& name : names)
        name = prefix + QuoteNameIfNeeded(name);
    return names;
}

} // namespace

QStringList TDLSQLiteDatabase::QueryCatalog(const QString& schema, const QString& select, const QString& condition,
                                            const QVariantList& values)
{
    CheckConnected();
    if (!FindSchema(schema))
        return {};
    return GetValues(Format("select %s from %s where %s", select, CatalogOf(schema), condition), values);
}

QStringList TDLSQLiteDatabase::GetObjectNames(const QString& schema, const QString& type,
                                              const TNameListOptions& options)
{
    const QString condition = "type = ?" + (options.System ? QString() : NotSystem);
    return SortedDisplayNames(schema, QueryCatalog(schema, "name", condition, {type}), options);
}

QStringList TDLSQLiteDatabase::GetTableNames(const QString& schema, const TNameListOptions& options)
{
    const auto trace = TLogging::BeginProc("TDLSQLiteDatabase.GetTableNames_1");
    CheckConnected();
    if (!FindSchema(schema))
        return {};
    // All texts at once: the catalog has no index, so asking table by table would read it again and again.
    const TRecordSet tables = GetRecordSet("select name, sql from " + CatalogOf(schema) + " where type = 'table'");
    for (const QStringList& table : tables.GetRecs())
        FDDLCache.insert(CatalogKey(schema, table.front()), table.back());

    QStringList ordinary;
    QStringList special;
    for (const QString& name : tables.GetColumn("name")) {
        const QString table = QuoteName(schema, name);
        const bool isShadow = IsFtsShadowTable(table) || IsRtreeShadowTable(table);
        if ((options.System || !IsSystemTable(table)) && (options.Shadow || !isShadow))
            (isShadow || IsVirtualTable(table) ? special : ordinary).append(name);
    }
    return (options.System && !IsTemp(schema) ? CatalogTables : QStringList()) +
           SortedDisplayNames(schema, ordinary, options) + SortedDisplayNames(schema, special, options);
}

QStringList TDLSQLiteDatabase::GetViewNames(const QString& schema, const TNameListOptions& options)
{
    return GetObjectNames(schema, "view", options);
}

QStringList TDLSQLiteDatabase::GetIndexNames(const QString& schema, const TNameListOptions& options)
{
    return GetObjectNames(schema, "index", options);
}

QStringList TDLSQLiteDatabase::GetTriggerNames(const QString& schema, const TNameListOptions& options)
{
    return GetObjectNames(schema, "trigger", options);
}

QStringList TDLSQLiteDatabase::GetNamesOfAllSchemas(TNameLister list, TSystemObjects system)
{
    QStringList names;
    for (const QString& schema : GetDatabaseNames())
        names += (this->*list)(schema, {.System = system == TSystemObjects::Include, .Qualify = true});
    // Every schema lists the catalog tables under the same names.
    names.removeDuplicates();
    return names;
}

QStringList TDLSQLiteDatabase::GetTableNames(TSystemObjects system)
{
    const auto trace = TLogging::BeginProc("TDLSQLiteDatabase.GetTableNames_2");
    return GetNamesOfAllSchemas(&TDLSQLiteDatabase::GetTableNames, system);
}

QStringList TDLSQLiteDatabase::GetViewNames()
{
    return GetNamesOfAllSchemas(&TDLSQLiteDatabase::GetViewNames, TSystemObjects::Skip);
}

QStringList TDLSQLiteDatabase::GetIndexNames(TSystemObjects system)
{
    return GetNamesOfAllSchemas(&TDLSQLiteDatabase::GetIndexNames, system);
}

QStringList TDLSQLiteDatabase::GetTriggerNames()
{
    return GetNamesOfAllSchemas(&TDLSQLiteDatabase::GetTriggerNames, TSystemObjects::Skip);
}

QStringList TDLSQLiteDatabase::GetNamesOnTable(const QString& schema, const QString& type, const QString& table)
{
    return SortedDisplayNames(
        schema, QueryCatalog(schema, "name", "type = ? and tbl_name = ? collate nocase", {type, table}), {});
}

QStringList TDLSQLiteDatabase::GetIndexNames(const QString& tableName)
{
    const TQualifiedName table = SplitQualifiedName(tableName);
    return GetNamesOnTable(table.Schema, "index", table.Name);
}

QStringList TDLSQLiteDatabase::GetTriggerNames(const QString& tableName)
{
    const TQualifiedName table = SplitQualifiedName(tableName);
    return IsTemp(table.Schema) ? QStringList() : GetNamesOnTable(table.Schema, "trigger", table.Name);
}

QStringList TDLSQLiteDatabase::GetTemporaryTriggerNames(const QString& tableName)
{
    const TQualifiedName table = SplitQualifiedName(tableName);
    QStringList names = GetNamesOnTable("temp", "trigger", table.Name);
    // The catalog gives only the table's name, which several schemas may have.
    names.removeIf([&](const QString& name) {
        const QStringList target = WordsAfter(GetTriggerDDL("temp." + name, name, false), u"on", 2);
        const QString schema = target.back() == u"." ? UnquoteIdentifier(target.front()) : FindSchemaOf(table.Name);
        return !SameText(schema, SchemaOrMain(table.Schema));
    });
    return names;
}

QString TDLSQLiteDatabase::GetStoredDDL(const QString& schema, const QString& name)
{
    CheckConnected();
    const TCatalogKey key = CatalogKey(schema, name);
    if (const auto cached = FDDLCache.constFind(key); cached != FDDLCache.cend())
        return *cached;
    // A trigger may have the name of a table.
    const QString ddl = QueryCatalog(schema, "sql", NameIs + " order by type = 'trigger'", {name}).value(0);
    FDDLCache.insert(key, ddl);
    return ddl;
}

QString TDLSQLiteDatabase::GetObjectDDL(const QString& ownerName, const QString& objectName)
{
    return GetStoredDDL(SchemaOfObject(ownerName, objectName), SplitQualifiedName(objectName).Name);
}

QString TDLSQLiteDatabase::GetTriggerDDL(const QString& ownerName, const QString& objectName, bool isTemporary)
{
    const QString schema = isTemporary ? "temp" : SchemaOfObject(ownerName, objectName);
    return QueryCatalog(schema, "sql", "type = 'trigger' and " + NameIs, {SplitQualifiedName(objectName).Name})
        .value(0);
}

bool TDLSQLiteDatabase::IsTempTrigger(const QString& triggerName)
{
    return CatalogHas("trigger", "temp." + QuoteIdentifier(triggerName));
}

bool TDLSQLiteDatabase::CatalogHas(const QString& type, const QString& objectName)
{
    if (!GetConnected())
        return false;
    const TQualifiedName object = SplitQualifiedName(objectName);
    if (CatalogTables.contains(object.Name, Qt::CaseInsensitive))
        return type == u"table";
    return !QueryCatalog(object.Schema, "name", "type = ? and " + NameIs, {type, object.Name}).isEmpty();
}

bool TDLSQLiteDatabase::ObjectExists(const QString& objectName)
{
    const TQualifiedName object = SplitQualifiedName(objectName);
    return !QueryCatalog(object.Schema, "name", "name = ?", {object.Name}).isEmpty();
}

bool TDLSQLiteDatabase::IsTemporaryTable(const QString& tableName)
{
    return IsTemp(SplitQualifiedName(tableName).Schema);
}

bool TDLSQLiteDatabase::IsSystemTable(const QString& tableName)
{
    return StartsText("sqlite_", SplitQualifiedName(tableName).Name);
}

bool TDLSQLiteDatabase::IsOrdinaryTable(const QString& objectName)
{
    // SQLite writes the first words itself, however they were typed.
    return StartsText("CREATE TABLE", GetObjectDDL({}, objectName));
}

QString TDLSQLiteDatabase::GetModuleName(const QString& tableName)
{
    const auto trace = TLogging::BeginProc("TDLSQLiteDatabase.IsVirtualTable_2");
    const QString ddl = GetObjectDDL({}, tableName);
    if (!StartsText("CREATE VIRTUAL TABLE", ddl))
        return {};
    return LowerCase(UnquoteIdentifier(WordsAfter(ddl, u"using", 1).front()));
}

bool TDLSQLiteDatabase::IsFtsVirtualTable(const QString& tableName)
{
    return IsFtsModule(GetModuleName(tableName));
}

bool TDLSQLiteDatabase::IsFtsShadowTable(const QString& tableName)
{
    const auto trace = TLogging::BeginProc("TDLSQLiteDatabase.IsFtsShadowTable");
    return IsFtsModule(ModuleOfShadowTable(*this, tableName));
}

bool TDLSQLiteDatabase::IsRtreeShadowTable(const QString& tableName)
{
    const auto trace = TLogging::BeginProc("TDLSQLiteDatabase.IsRtreeShadowTable");
    const QString module = ModuleOfShadowTable(*this, tableName);
    return !module.isEmpty() && !IsFtsModule(module);
}

bool TDLSQLiteDatabase::CanModifyTable(const QString& tableName)
{
    return !IsSystemTable(tableName) && !IsFtsShadowTable(tableName) && !IsRtreeShadowTable(tableName);
}

QString TDLSQLiteDatabase::GetUniqueTableName(const QString& schema, const QString& prefix)
{
    for (int number = 1;; ++number) {
        // A view or an index of that name would be in the way too.
        const QString name = prefix + QString::number(number);
        if (QueryCatalog(schema, "name", NameIs, {name}).isEmpty())
            return name;
    }
}

/// The schema in which a statement finds an unqualified name; "main" when none has it.
QString TDLSQLiteDatabase::FindSchemaOf(const QString& name)
{
    for (const QString& schema : QStringList{"temp"} + GetDatabaseNames()) {
        const QString ddl = GetStoredDDL(schema, name);
        if (!ddl.isEmpty() && !StartsText("CREATE TRIGGER", ddl))
            return schema;
    }
    return "main";
}

QString TDLSQLiteDatabase::QuoteTableName(const QString& tableName)
{
    TQualifiedName table = SplitQualifiedName(tableName);
    if (table.Schema.isEmpty() && FindSchema("temp") && !GetStoredDDL("temp", table.Name).isEmpty() &&
        !GetStoredDDL("main", table.Name).isEmpty())
        table.Schema = "main";
    return QuoteName(table.Schema, table.Name);
}

TTableShape TDLSQLiteDatabase::GetTableShape(const QString& tableName)
{
    CheckConnected();
    const TQualifiedName table = SplitQualifiedName(tableName);
    const TCatalogKey key = CatalogKey(table.Schema, table.Name);
    if (!FTableShapes.contains(key) && FindSchema(table.Schema))
        FTableShapes.insert(key, ReadTableShape(*this, SchemaOrMain(table.Schema), table.Name));
    return FTableShapes.value(key);
}
