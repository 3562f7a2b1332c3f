#pragma once

#include "lumbra/sql/InfoRecs.h"
#include "lumbra/sql/grammar/Terminals.h"
#include "lumbra/sql/model/Elements.h"

#include <optional>

class TExtensionList;
class TSQLiteBaseParser;
class TSQLiteParser;

/// A text and what is known about it. It never changes, however long it is kept.
using ISQLiteParser = std::shared_ptr<const TSQLiteParser>;

/// One token of a parsed text.
struct TTokenInfo {
    sym::TTerminal InputSymbol = sym::Eof;
    /// In upper case.
    QString CurrentName;
    /// As written.
    QString CurrentString;
    /// From 0, in `GetPreprocessedSQL`.
    qsizetype Position = 0;
    qsizetype Len = 0;
};

struct TSelectParts {
    QString SelectClause;
    /// From the first FROM on; empty without one.
    QString Tail;
};

/// Answers questions about the statements of one text, which is parsed when the first question needs that.
/// SQL that SQLite accepts often does not parse here. No question raises then: the answers come from the statements
/// as far as they were read, so ask `GetSuccessful` before building anything on them.
/// Names are answered as the text writes them, quotes included. An object belongs to one thread at a time.
class TSQLiteParser {
public:
    explicit TSQLiteParser(QString sql = {});
    ~TSQLiteParser();

    /// The parser of the trimmed text, from a cache of the calling thread.
    static ISQLiteParser GetParser(const QString& sql);

    const QString& GetSQL() const { return FSQL; }
    void SetSQL(const QString& sql);
    /// The text that tokens and errors refer to: `GetSQL`, or its bare tokens if it has "//" comments
    /// and parses without them.
    const QString& GetPreprocessedSQL() const;

    bool GetSuccessful() const;
    /// The numbered listing of the text with its errors, keys masked; empty after a successful parse.
    QString GetErrorMessage() const;
    /// The lines of the listing that lead up to the first error.
    QString GetFriendlyErrorMessage() const;

    /// All tokens of the text, also those behind an error.
    const QList<TTokenInfo>& GetTokens() const;
    const TSQLStmtList& GetSQLList() const;

    /// The kind of the first statement. INSERT, REPLACE, UPDATE and DELETE are told without a parse.
    TSQLCommand GetSQLCommand() const;
    /// The same, but for WITH the kind of the statement behind its tables.
    TSQLCommand GetMainSQLCommand() const;
    /// Null when there is none.
    const TSQLStmt* GetMainStmt() const;
    bool IsSelectSQL() const { return GetMainSQLCommand() == scSelect; }
    bool IsRollbackSQL() const { return GetMainSQLCommand() == scRollback; }
    bool IsAlterSQL() const { return GetMainSQLCommand() == scAlterTable; }
    bool IsExplainSQL() const { return GetMainSQLCommand() == scExplain; }

    /// Of SAVEPOINT, RELEASE and ROLLBACK TO.
    QString GetSavepointName() const;
    /// Of ATTACH and DETACH.
    QString GetDatabaseName() const;
    /// Of ATTACH.
    std::optional<QByteArray> GetEncryptionKey() const;
    bool IsWithoutRowID() const;
    /// The columns of the table constraint PRIMARY KEY, joined by ";". A key written at its column gives nothing.
    QString GetPrimaryKeyColumns() const;

    /// In the order of the text, repeated ones included.
    QStringList GetParams() const;
    bool IsLoadExtension() const;
    /// Adds an entry for each call of load_extension whose file name is a literal.
    void GetExtensionInfo(TExtensionList& extensions) const;

    bool HasOrderBy() const;
    /// The terms behind ORDER BY, joined by ", ".
    QString GetOrderBy() const;
    bool HasExpressionColumns() const;
    /// Plain columns of at most one table: no join, compound, grouping, DISTINCT, WITH or second SELECT.
    bool IsSimpleSelect() const;
    /// The tables in the FROM clauses of the SELECT statements, quoted where needed, repeated ones included.
    QStringList GetTableNames() const;
    QString GetFirstTableName() const { return GetTableNames().value(0); }
    qsizetype GetTableCount() const { return GetTableNames().size(); }
    /// Empty unless the text is a single SELECT.
    TSelectInfo GetFieldInfo() const;
    /// Empty unless the first statement is a SELECT.
    TSelectParts SplitSelectStatement() const;

    /// `FormatSQL` of the text with each schema.table.* cut to table.*, as SQLite wants it. Raises like `FormatSQL`.
    QString PostProcessBuilderOutput() const;

private:
    const TSQLiteBaseParser& Parsed() const;
    std::optional<TSQLCommand> DataChangeCommand() const;
    /// The first statement, if it is of that class. Not for data changes: it spares their parse.
    template <class Statement>
    const Statement* FirstAs() const
    {
        return DataChangeCommand() || GetSQLList().empty() ? nullptr
                                                           : dynamic_cast<const Statement*>(GetSQLList().front().get());
    }

    QString FSQL;
    mutable std::unique_ptr<TSQLiteBaseParser> FParsed;
    mutable std::optional<QList<TTokenInfo>> FTokens;
};

/// The one statement of the text, or null. `message` is then the error listing, or empty for several statements.
std::unique_ptr<TSQLStmt> TryParseSQL(const QString& sql, QString& message);
std::unique_ptr<TSQLStmt> ParseSQLStatement(const QString& sql);
/// Raises "Parsing unsuccessful: " and the listing where the others answer null.
std::unique_ptr<TSQLStmt> ParseSQL(const QString& sql);

/// The script in the program's layout, each comment in front of its statement. Raises the error listing.
QString FormatSQL(const QString& sql);

QString AddStatementTerminator(const QString& sql);

/// A grid's filter as an SQL condition; empty when it uses one of the names, which SQLite cannot compare.
QString ConvertFilterToSQL(const QString& filter, const QStringList& excludedNames);
