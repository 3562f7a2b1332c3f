#include "lumbra/ui/highlighters/SqlDialects.h"

namespace SqlSyntax {
namespace {

constexpr QStringView SQLiteTypes = u"INTEGER,REAL,TEXT,BLOB";

constexpr QStringView SQLiteFunctions =
    u"abs,avg,changes,char,coalesce,count,date,datetime,group_concat,hex,ifnull,instr,julianday,last_insert_rowid,"
    u"length,likelihood,likely,load_extension,lower,ltrim,max,min,nullif,printf,quote,random,randomblob,round,"
    u"row_number,rtrim,soundex,sqlite_compileoption_get,sqlite_compileoption_used,sqlite_source_id,sqlite_version,"
    u"strftime,substr,sum,time,total,total_changes,trim,typeof,unicode,unlikely,upper,zeroblob";

constexpr QStringView SQLiteKeywords =
    u"ABORT,ACTION,ADD,AFTER,ALL,ALTER,ANALYZE,AND,AS,ASC,ATTACH,AUTOINCREMENT,BEFORE,BEGIN,BETWEEN,BY,CASCADE,CASE,"
    u"CAST,CHECK,COLLATE,COLUMN,COMMIT,CONFLICT,CONSTRAINT,CREATE,CROSS,CURRENT,CURRENT_DATE,CURRENT_TIME,"
    u"CURRENT_TIMESTAMP,DATABASE,DEFAULT,DEFERRABLE,DEFERRED,DELETE,DESC,DETACH,DISTINCT,DROP,EACH,ELSE,END,ESCAPE,"
    u"EXCEPT,EXCLUSIVE,EXISTS,EXPLAIN,FAIL,FILTER,FOLLOWING,FOR,FOREIGN,FROM,FULL,GLOB,GROUP,HAVING,IF,IGNORE,"
    u"IMMEDIATE,IN,INDEX,INDEXED,INITIALLY,INNER,INSERT,INSTEAD,INTERSECT,INTO,IS,ISNULL,JOIN,KEY,LEFT,LIKE,LIMIT,"
    u"MATCH,NATURAL,NO,NOT,NOTNULL,NULL,OF,OFFSET,ON,OR,ORDER,OUTER,OVER,PARTITION,PLAN,PRAGMA,PRECEDING,PRIMARY,"
    u"QUERY,RAISE,RANGE,RECURSIVE,REFERENCES,REGEXP,REINDEX,RELEASE,RENAME,REPLACE,RESTRICT,RIGHT,ROLLBACK,ROW,ROWS,"
    u"SAVEPOINT,SELECT,SET,TABLE,TEMP,TEMPORARY,THEN,TO,TRANSACTION,TRIGGER,UNBOUNDED,UNION,UNIQUE,UPDATE,USING,"
    u"VACUUM,VALUES,VIEW,VIRTUAL,WHEN,WHERE,WINDOW,WITH,WITHOUT";

constexpr QStringView CommonTypes =
    u"BIGINT,CHAR,CHARACTER,DATE,DECIMAL,DOUBLE,FLOAT,INT,INTEGER,NUMERIC,REAL,SMALLINT,TIME,TIMESTAMP,VARCHAR";

constexpr QStringView CommonFunctions = u"AVG,CAST,COALESCE,COUNT,LOWER,MAX,MIN,NULLIF,SUBSTRING,SUM,TRIM,UPPER";

constexpr QStringView InterbaseFunctions = u"AVG,CAST,COUNT,GEN_ID,MAX,MIN,SUM,UPPER";

constexpr QStringView CommonKeywords =
    u"ADD,ALL,ALTER,AND,ANY,AS,ASC,AUTHORIZATION,BEGIN,BETWEEN,BY,CASCADE,CASE,CHECK,CLOSE,COLLATE,COLUMN,COMMIT,"
    u"CONSTRAINT,CREATE,CROSS,CURRENT,CURSOR,DECLARE,DEFAULT,DELETE,DESC,DISTINCT,DROP,ELSE,END,ESCAPE,EXCEPT,"
    u"EXECUTE,EXISTS,FETCH,FOR,FOREIGN,FROM,FULL,GRANT,GROUP,HAVING,IN,INDEX,INNER,INSERT,INTERSECT,INTO,IS,JOIN,"
    u"KEY,LEFT,LIKE,NATURAL,NOT,NULL,OF,ON,OPEN,OR,ORDER,OUTER,PRIMARY,PROCEDURE,REFERENCES,REVOKE,RIGHT,ROLLBACK,"
    u"SCHEMA,SELECT,SET,SOME,TABLE,THEN,TO,TRANSACTION,TRIGGER,UNION,UNIQUE,UPDATE,USING,VALUES,VIEW,WHEN,WHERE,"
    u"WITH";

} // namespace

QStringView WordsOf(TSQLDialect dialect, TtkTokenKind kind)
{
    const bool isSQLite = dialect == sqlSQLite;
    if (kind == tkKey)
        return isSQLite ? SQLiteKeywords : CommonKeywords;
    if (dialect == sqlStandard || dialect == sqlSybase)
        return {};
    switch (kind) {
    case tkDatatype: return isSQLite ? SQLiteTypes : CommonTypes;
    case tkFunction:
        return isSQLite ? SQLiteFunctions : dialect == sqlInterbase6 ? InterbaseFunctions : CommonFunctions;
    case tkComment: return dialect == sqlOracle ? u"REM,REMA,REMAR,REMARK" : u"";
    default: return {};
    }
}

QStringView ExtraIdentChars(TSQLDialect dialect)
{
    switch (dialect) {
    case sqlStandard: return u"-";
    case sqlOracle: return u"#$";
    case sqlNexus: return u"#$!^{}~";
    case sqlMSSQL7:
    case sqlMSSQL2K: return u"@";
    default: return {};
    }
}

} // namespace SqlSyntax
