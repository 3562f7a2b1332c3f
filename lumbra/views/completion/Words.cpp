#include "lumbra/views/completion/Words.h"

#include "lumbra/sqlite/Pragmas.h"

namespace Completion {

namespace {

using enum TSQLTokenType;

struct TWord {
    TSQLTokenType Type;
    const char* Text;
};

// clang-format off
constexpr TWord Commands[] = {
    {stAlterTable, "ALTER TABLE"}, {stAnalyze, "ANALYZE"}, {stAttach, "ATTACH DATABASE"}, {stBegin, "BEGIN"},
    {stCommit, "COMMIT"}, {stCreateIndex, "CREATE INDEX"}, {stCreateTable, "CREATE TABLE"},
    {stCreateTable, "CREATE TEMPORARY TABLE"}, {stCreateTrigger, "CREATE TRIGGER"},
    {stCreateTrigger, "CREATE TEMPORARY TRIGGER"}, {stCreateView, "CREATE VIEW"},
    {stCreateView, "CREATE TEMPORARY VIEW"}, {stCreateVirtualTable, "CREATE VIRTUAL TABLE"}, {stDelete, "DELETE"},
    {stDetach, "DETACH DATABASE"}, {stDropIndex, "DROP INDEX"}, {stDropTable, "DROP TABLE"},
    {stDropTrigger, "DROP TRIGGER"}, {stDropView, "DROP VIEW"}, {stEnd, "END"}, {stExplain, "EXPLAIN"},
    {stInsert, "INSERT"}, {stPragma, "PRAGMA"}, {stReindex, "REINDEX"}, {stRelease, "RELEASE"}, {stReplace, "REPLACE"},
    {stRollback, "ROLLBACK"}, {stSavepoint, "SAVEPOINT"}, {stSelect, "SELECT"}, {stUpdate, "UPDATE"},
    {stVacuum, "VACUUM"},
};

constexpr TWord Keywords[] = {
    {stAbort, "ABORT"}, {stAdd, "ADD"}, {stAddColumn, "ADD COLUMN"}, {stAfter, "AFTER"}, {stAll, "ALL"},
    {stAlter, "ALTER"}, {stAnd, "AND"}, {stAs, "AS"}, {stAscending, "ASC"}, {stAutoincrement, "AUTOINCREMENT"},
    {stAvg, "AVG"}, {stBefore, "BEFORE"}, {stBetween, "BETWEEN"}, {stBy, "BY"}, {stCascade, "CASCADE"},
    {stCase, "CASE"}, {stCast, "CAST"}, {stCheck, "CHECK"}, {stCollate, "COLLATE"}, {stColumn, "COLUMN"},
    {stComma, ","}, {stConflict, "CONFLICT"}, {stConstraint, "CONSTRAINT"}, {stCount, "COUNT"}, {stCreate, "CREATE"},
    {stCURRENT_DATE, "CURRENT_DATE"}, {stCURRENT_TIME, "CURRENT_TIME"}, {stCURRENT_TIMESTAMP, "CURRENT_TIMESTAMP"},
    {stDatabase, "DATABASE"}, {stDefault, "DEFAULT"}, {stDefaultValues, "DEFAULT VALUES"},
    {stDeferrable, "DEFERRABLE"}, {stDeferred, "DEFERRED"}, {stDescending, "DESC"}, {stDistinct, "DISTINCT"},
    {stDot, "."}, {stDrop, "DROP"}, {stEach, "EACH"}, {stElse, "ELSE"}, {stEscape, "ESCAPE"}, {stExcept, "EXCEPT"},
    {stExclusive, "EXCLUSIVE"}, {stExists, "EXISTS"}, {stFail, "FAIL"}, {stFor, "FOR"}, {stForEachRow, "FOR EACH ROW"},
    {stForEachStatement, "FOR EACH STATEMENT"}, {stForeign, "FOREIGN"}, {stForeignKey, "FOREIGN KEY"},
    {stForUpdate, "FOR UPDATE"}, {stFrom, "FROM"}, {stFull, "FULL"}, {stGlob, "GLOB"}, {stGroup, "GROUP"},
    {stGroupBy, "GROUP BY"}, {stHaving, "HAVING"}, {stIf, "IF"}, {stIfExists, "IF EXISTS"},
    {stIfNotExists, "IF NOT EXISTS"}, {stIgnore, "IGNORE"}, {stImmediate, "IMMEDIATE"}, {stIn, "IN"},
    {stIndex, "INDEX"}, {stIndexed, "INDEXED"}, {stIndexedBy, "INDEXED BY"}, {stInitially, "INITIALLY"},
    {stInitiallyDeferred, "INITIALLY DEFERRED"}, {stInitiallyImmediate, "INITIALLY IMMEDIATE"}, {stInner, "INNER"},
    {stInstead, "INSTEAD"}, {stInsteadOf, "INSTEAD OF"}, {stIntersect, "INTERSECT"}, {stInto, "INTO"}, {stIs, "IS"},
    {stIsNotNull, "IS NOT NULL"}, {stIsNull, "IS NULL"}, {stJoin, "JOIN"}, {stKey, "KEY"}, {stLeft, "LEFT"},
    {stLike, "LIKE"}, {stLimit, "LIMIT"}, {stLoadExtension, "LOAD_EXTENSION"}, {stMatch, "MATCH"}, {stMax, "MAX"},
    {stMin, "MIN"}, {stNatural, "NATURAL"}, {stNo, "NO"}, {stNoAction, "NO ACTION"}, {stNot, "NOT"},
    {stNotDeferrable, "NOT DEFERRABLE"}, {stNotIndexed, "NOT INDEXED"}, {stNotNull, "NOT NULL"}, {stNull, "NULL"},
    {stOf, "OF"}, {stOffset, "OFFSET"}, {stOn, "ON"}, {stOnConflict, "ON CONFLICT"}, {stOnConflictClause, "ROLLBACK"},
    {stOnConflictClause, "ABORT"}, {stOnConflictClause, "FAIL"}, {stOnConflictClause, "IGNORE"},
    {stOnConflictClause, "REPLACE"}, {stOnDelete, "ON DELETE"}, {stOnDeleteAction, "SET NULL"},
    {stOnDeleteAction, "SET DEFAULT"}, {stOnDeleteAction, "CASCADE"}, {stOnDeleteAction, "RESTRICT"},
    {stOnDeleteAction, "NO ACTION"}, {stOnUpdate, "ON UPDATE"}, {stOnUpdateAction, "SET NULL"},
    {stOnUpdateAction, "SET DEFAULT"}, {stOnUpdateAction, "CASCADE"}, {stOnUpdateAction, "RESTRICT"},
    {stOnUpdateAction, "NO ACTION"}, {stOr, "OR"}, {stOrder, "ORDER"}, {stOrderBy, "ORDER BY"}, {stOuter, "OUTER"},
    {stPlan, "PLAN"}, {stPrimary, "PRIMARY"}, {stPrimaryKey, "PRIMARY KEY"}, {stQuery, "QUERY"},
    {stQueryPlan, "QUERY PLAN"}, {stRaise, "RAISE"}, {stReferences, "REFERENCES"}, {stRegexp, "REGEXP"},
    {stRename, "RENAME"}, {stRenameTo, "RENAME TO"}, {stRestrict, "RESTRICT"}, {stRight, "RIGHT"}, {stRow, "ROW"},
    {stSet, "SET"}, {stSetDefault, "SET DEFAULT"}, {stSetNull, "SET NULL"}, {stSum, "SUM"}, {stTable, "TABLE"},
    {stTemp, "TEMP"}, {stTemporary, "TEMPORARY"}, {stThen, "THEN"}, {stTo, "TO"}, {stTotal, "TOTAL"},
    {stTransaction, "TRANSACTION"}, {stTrigger, "TRIGGER"}, {stUnion, "UNION"}, {stUnique, "UNIQUE"},
    {stUpdateOf, "UPDATE OF"}, {stUsing, "USING"}, {stValue, "NULL"}, {stValues, "VALUES"}, {stView, "VIEW"},
    {stVirtual, "VIRTUAL"}, {stWhen, "WHEN"}, {stWhere, "WHERE"},
};

constexpr const char* TypeNames[] = {
    "AUTOINC", "BIGINT", "BINARY", "BLOB", "BLOB_TEXT", "BOOL", "BOOLEAN", "CHAR", "CLOB", "CURRENCY", "DATE",
    "DATETEXT", "DATETIME", "DEC", "DECIMAL", "DOUBLE", "DOUBLE PRECISION", "FLOAT", "GRAPHIC", "GUID", "INT", "INT64",
    "INTEGER", "LARGEINT", "MEMO", "MONEY", "NCHAR", "NTEXT", "NUMBER", "NUMERIC", "NVARCHAR", "NVARCHAR2", "RAW",
    "REAL", "SMALLINT", "SMALLMONEY", "TEXT", "TIME", "TIMESTAMP", "TINYINT", "VARBINARY", "VARCHAR", "VARCHAR2",
    "WORD",
};
// clang-format on

} // namespace

void AddFixedWords(const TTokenTypes& types, QList<TProposalItem>& items)
{
    const auto add = [&](TSQLTokenType type, const QString& category, const QString& text) {
        if (types.Contains(type))
            items.append({TPriority::Word, category, text, text});
    };
    for (const TWord& word : Commands)
        add(word.Type, QStringLiteral("command"), word.Text);
    for (const TWord& word : Keywords)
        add(word.Type, QStringLiteral("keyword"), word.Text);
    for (const char* name : TypeNames)
        add(stFieldType, QStringLiteral("type"), name);
    for (const QString& name : PragmaNames())
        add(stPragmaName, QStringLiteral("pragma"), name);
    add(stAllFields, QStringLiteral("field"), "*");
    add(stEntryPoint, QStringLiteral("entry point"), "'sqlite3_extension_init'");
}

} // namespace Completion
