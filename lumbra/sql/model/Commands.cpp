#include "lumbra/sql/model/Commands.h"

#include "lumbra/core/Identifiers.h"
#include "lumbra/core/SQLLiterals.h"
#include "lumbra/sql/SQLBuilder.h"
#include "lumbra/sql/grammar/Scanner.h"
#include "platform/rtl/Text.h"

namespace {

QString PragmaValueText(const QString& value)
{
    const TSymbol first = SQLiteScanner().Scan(value, 0);
    const bool isBlob = first.Kind == sym::BlobLiteral && first.Len == value.size();
    return isBlob || IsQuotedIdentifier(value) || TryStrToInt64(value) ? value : QuotedStr(value);
}

} // namespace

void TDropStmt::WriteDrop(TSQLBuilder& sql, const char* kind, const QString& name) const
{
    sql.AppendKeyword("DROP ").AppendKeyword(kind).AppendKeywordIf(IfExists, "IF EXISTS ");
    sql.AppendQualifier(DatabaseName).AppendIdentifier(name);
}

void TExplainStmt::Write(TSQLBuilder& sql) const
{
    sql.AppendKeyword("EXPLAIN ").AppendKeywordIf(QueryPlan, "QUERY PLAN ").Append(Statement);
}

void TPragmaStmt::Write(TSQLBuilder& sql) const
{
    sql.AppendKeyword("PRAGMA ").AppendQualifier(DatabaseName).Append(PragmaName);
    if (!Value.isEmpty())
        sql.Append(UseParen ? "(" : " = ").Append(PragmaValueText(Value)).Append(UseParen ? ")" : "");
}

void TAttachStmt::SetEncryptionKey(const QString& value)
{
    const bool isString = value.startsWith(u'\'') && IsQuotedIdentifier(value);
    EncryptionKey = isString ? UnquoteIdentifier(value).toUtf8() : BlobLiteralToBytes(value);
}

void TAttachStmt::Write(TSQLBuilder& sql) const
{
    sql.AppendKeyword("ATTACH ").AppendKeywordIf(FullForm, "DATABASE ").Append(FileName);
    sql.AppendKeyword(" AS ").AppendIdentifier(DatabaseName);
    if (EncryptionKey)
        sql.AppendKeyword(" KEY ").Append(BytesToBlobLiteral(*EncryptionKey));
}

void TDetachStmt::Write(TSQLBuilder& sql) const
{
    sql.AppendKeyword("DETACH ").AppendKeywordIf(FullForm, "DATABASE ").AppendIdentifier(DatabaseName);
}

void TBeginStmt::Write(TSQLBuilder& sql) const
{
    sql.AppendKeyword("BEGIN").AppendOptionalKeyword(" ", TransactionKind).AppendKeywordIf(FullForm, " TRANSACTION");
}

void TCommitStmt::Write(TSQLBuilder& sql) const
{
    sql.AppendKeyword(SQLCommand == scEnd ? "END" : "COMMIT").AppendKeywordIf(FullForm, " TRANSACTION");
}

void TRollbackStmt::Write(TSQLBuilder& sql) const
{
    sql.AppendKeyword("ROLLBACK ").AppendKeywordIf(FullForm, "TRANSACTION ");
    sql.AppendOptionalIdentifier(FullSavepoint ? "TO SAVEPOINT " : "TO ", SavepointName);
}

void TSavepointStmt::Write(TSQLBuilder& sql) const
{
    sql.AppendKeyword("SAVEPOINT ").AppendIdentifier(SavepointName);
}

void TReleaseStmt::Write(TSQLBuilder& sql) const
{
    sql.AppendKeyword("RELEASE ").AppendKeywordIf(FullForm, "SAVEPOINT ").AppendIdentifier(SavepointName);
}

void TVacuumStmt::Write(TSQLBuilder& sql) const
{
    sql.AppendKeyword("VACUUM").AppendOptionalIdentifier(" ", SchemaName).AppendOptionalText(" INTO ", FileName);
}

void TReindexStmt::Write(TSQLBuilder& sql) const
{
    sql.AppendKeyword("REINDEX ").AppendQualifier(DatabaseName).AppendOptionalIdentifier("", ObjectName);
}

void TAnalyzeStmt::Write(TSQLBuilder& sql) const
{
    sql.AppendKeyword("ANALYZE ").AppendOptionalIdentifier("", DatabaseName).AppendOptionalIdentifier(".", TableName);
}
