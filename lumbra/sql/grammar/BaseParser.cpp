#include "lumbra/sql/grammar/BaseParser.h"

#include "lumbra/sql/KeyMasking.h"
#include "lumbra/sql/SQLWords.h"
#include "lumbra/sql/grammar/Scanner.h"
#include "platform/rtl/Text.h"

#include <iterator>

namespace {

/// SQLite lets expressions nest 1,000 deep. Here expressions, WITH and the parentheses of FROM are counted:
/// every cycle of rules passes through one of them.
constexpr int MaxNesting = 1100;

constexpr TSymbolSet StatementStarts = {
    sym::Explain, sym::Alter,  sym::Analyze, sym::Attach,  sym::Begin,     sym::Commit, sym::End,    sym::Rollback,
    sym::Replace, sym::Create, sym::With,    sym::Delete,  sym::Insert,    sym::Update, sym::Values, sym::Detach,
    sym::Drop,    sym::Pragma, sym::Reindex, sym::Release, sym::Savepoint, sym::Select, sym::Vacuum};

/// Each rule with the lowest of its error codes, in rising order.
constexpr std::pair<TRuleError, const char*> RuleNames[] = {
    {InvalidOperandInner, "operand_inner"},
    {InvalidOperand, "operand"},
    {InvalidWindowDefn, "window_defn"},
    {InvalidSelectCore, "select_core"},
    {InvalidRaiseFunction, "raise_function"},
    {InvalidJoinConstraint, "join_constraint"},
    {InvalidJoinOp, "join_op"},
    {InvalidDeferrableClause, "deferrable_clause"},
    {InvalidForeignKeyRule, "foreign_key_rule"},
    {InvalidTableConstraint, "table_constraint"},
    {InvalidCreateTriggerStmt, "create_trigger_stmt"},
    {InvalidCreateTableStmt, "create_table_stmt"},
    {InvalidCompoundOperator, "compound_operator"},
    {InvalidLiteralValue, "literal_value"},
    {InvalidSignedNumber, "signed_number"},
    {InvalidExpr, "expr"},
    {InvalidConflictClause, "conflict_clause"},
    {InvalidDefaultValue, "column_constraint"},
    {InvalidWithStmt, "with_stmt"},
    {InvalidUpdateStmt, "update_stmt"},
    {InvalidInsertStmt, "insert_stmt"},
    {InvalidExplainStmt, "explain_stmt"},
    {InvalidDropStmt, "drop_stmt"},
    {InvalidTemporaryObject, "create_stmt"},
    {InvalidCommitStmt, "commit_stmt"},
    {InvalidAttachStmt, "attach_stmt"},
    {InvalidAlterTableStmt, "alter_table_stmt"},
    {InvalidSqlStmt, "sql_stmt"},
};

} // namespace

TSQLiteBaseParser::TSQLiteBaseParser(const QString& sql) : TCocoRGrammar(SQLiteScanner(), MaxNesting)
{
    SetSource(sql);
    if (!sql.isEmpty())
        Execute();
}

std::unique_ptr<TSQLStmt> TSQLiteBaseParser::TakeSingleStatement()
{
    return GetSuccessful() && FSQLList.size() == 1 ? std::move(TakeSQLList().front()) : nullptr;
}

QString TSQLiteBaseParser::GetErrorMessage() const
{
    return GetSuccessful() ? QString() : WriteErrorListing(MaskKeys(GetSource()), GetErrorList());
}

QString TSQLiteBaseParser::GetFriendlyErrorMessage() const
{
    return ShortenErrorListing(GetErrorMessage());
}

QString TSQLiteBaseParser::ErrorStr(int errorCode, const QString& data) const
{
    if (errorCode < 0 || errorCode > InvalidSqlStmt)
        return TCocoRGrammar::ErrorStr(errorCode, data);
    if (errorCode <= sym::NoSymbol) {
        const QString text = QString::fromLatin1(sym::Texts[errorCode].data());
        return (sym::HasFixedText(errorCode) ? u'"' + text + u'"' : text) + " expected";
    }
    const auto rule = std::find_if(std::rbegin(RuleNames), std::rend(RuleNames),
                                   [errorCode](const auto& entry) { return entry.first <= errorCode; });
    return QString("invalid ") + rule->second;
}

void TSQLiteBaseParser::Parse()
{
    FSQLList.clear();
    FStatementEnds.clear();
    FVerbatimStretches.clear();
    do {
        if (auto statement = SqlStmt()) {
            FSQLList.push_back(std::move(statement));
            FStatementEnds.push_back(NextSymbol().Pos);
        }
    } while (Accept(sym::Semicolon) && At(StatementStarts));
    Expect(sym::Eof);
}

std::unique_ptr<TSQLStmt> TSQLiteBaseParser::SqlStmt()
{
    return At(sym::Explain) ? ExplainStmt() : ExplainableStmt(InvalidSqlStmt);
}

std::unique_ptr<TSQLStmt> TSQLiteBaseParser::ExplainableStmt(TRuleError otherwise)
{
    switch (CurrentInputSymbol()) {
    case sym::Alter: return AlterTableStmt();
    case sym::Analyze: return AnalyzeStmt();
    case sym::Attach: return AttachStmt();
    case sym::Begin: return BeginStmt();
    case sym::Commit:
    case sym::End: return CommitStmt();
    case sym::Create: return CreateStmt();
    case sym::Detach: return DetachStmt();
    case sym::Drop: return DropStmt();
    case sym::Pragma: return PragmaStmt();
    case sym::Reindex: return ReindexStmt();
    case sym::Release: return ReleaseStmt();
    case sym::Rollback: return RollbackStmt();
    case sym::Savepoint: return SavepointStmt();
    case sym::Vacuum: return VacuumStmt();
    case sym::With: return WithStmt();
    default: return QueryOrChangeStmt(otherwise);
    }
}

std::unique_ptr<TSQLStmt> TSQLiteBaseParser::QueryOrChangeStmt(TRuleError otherwise)
{
    switch (CurrentInputSymbol()) {
    case sym::Select:
    case sym::Values: return SelectStmt();
    case sym::Insert:
    case sym::Replace: return InsertStmt();
    case sym::Update: return UpdateStmt();
    case sym::Delete: return DeleteStmt();
    default: SynError(otherwise); return nullptr;
    }
}

bool TSQLiteBaseParser::IsName(const TSymbol& symbol) const
{
    return symbol.Kind != sym::NoSymbol && IsValidIdentifier(TextOf(symbol));
}

/// For the few words that have no terminal of their own.
bool TSQLiteBaseParser::AtWord(QStringView word, std::size_t distance) const
{
    return SameText(TextOf(NextSymbol(distance)), word);
}

/// Consumes any token and answers it as written.
QString TSQLiteBaseParser::Take()
{
    Get();
    // Most keywords and all operators are written as the table has them, and can then share one string.
    static const auto shared = [] {
        std::array<QString, sym::Texts.size()> texts;
        for (std::size_t i = 0; i < texts.size(); ++i)
            texts[i] = QString::fromLatin1(sym::Texts[i].data());
        return texts;
    }();
    const QString& usual = shared[CurrentSymbol().Kind];
    return usual == LexString() ? usual : LexString().toString();
}

QString TSQLiteBaseParser::TakeOneOf(const TSymbolSet& kinds, int otherwise)
{
    if (!At(kinds))
        SynError(otherwise);
    return TakeIf(kinds);
}

void TSQLiteBaseParser::TakeNextWord(QString& words, const TSymbolSet& kinds, int otherwise)
{
    if (const QString word = TakeOneOf(kinds, otherwise); !word.isEmpty())
        words += words.isEmpty() ? word : u' ' + word;
}

/// Takes whatever comes: which keywords cannot be a name is for the calling rule to decide.
QString TSQLiteBaseParser::Ident()
{
    Get();
    if (!IsName(CurrentSymbol()))
        SynError(sym::Ident);
    return LexString().toString();
}

QString TSQLiteBaseParser::QualifiedName(QString& databaseName)
{
    QString name = Ident();
    if (Accept(sym::Dot))
        databaseName = std::exchange(name, Ident());
    return name;
}

QStringList TSQLiteBaseParser::Names()
{
    QStringList names;
    do
        names += Ident();
    while (Accept(sym::Comma));
    return names;
}

QStringList TSQLiteBaseParser::EnclosedNames()
{
    Expect(sym::OpenParen);
    QStringList names = Names();
    Expect(sym::CloseParen);
    return names;
}

QString TSQLiteBaseParser::SignedNumber()
{
    const QString sign = TakeIf({sym::Plus, sym::Minus});
    return sign + TakeOneOf({sym::IntegerLiteral, sym::FloatingPointLiteral}, InvalidSignedNumber);
}
