#pragma once

#include "lumbra/sql/grammar/RuleErrors.h"
#include "lumbra/sql/grammar/Terminals.h"
#include "lumbra/sql/model/Commands.h"
#include "lumbra/sql/model/DataChanges.h"
#include "lumbra/sql/model/TriggersAndViews.h"
#include "platform/parsing/Grammar.h"

/// The grammar of SQLite as far as the object model can hold it: parses one text into statements.
/// It never raises for bad SQL. It records the errors and keeps the statements, half read as they may be.
/// Whatever the model would lose when it is written back must be an error here.
/// The rules stand in the `…Rules.cpp` files; each starts at the first token of what it reads.
class TSQLiteBaseParser final : public TCocoRGrammar {
public:
    /// The empty text has neither statements nor errors; blanks or comments alone are an error.
    explicit TSQLiteBaseParser(const QString& sql);

    const TSQLStmtList& GetSQLList() const { return FSQLList; }
    /// For each statement, the position of the token behind it.
    const std::vector<qsizetype>& GetStatementEnds() const { return FStatementEnds; }
    /// What the statements hold exactly as it was written, comments included, in the order of the text.
    std::span<const TSymbol> GetVerbatimStretches() const { return FVerbatimStretches; }
    TSQLStmtList TakeSQLList() { return std::move(FSQLList); }
    /// Null unless the text is exactly one statement without errors.
    std::unique_ptr<TSQLStmt> TakeSingleStatement();

    /// The error listing with its keys masked, and its short form.
    QString GetErrorMessage() const;
    QString GetFriendlyErrorMessage() const;
    QString ErrorStr(int errorCode, const QString& data) const override;

    /// Whether the token can be a name. Keywords and string literals can.
    bool IsName(const TSymbol& symbol) const;

private:
    /// What ends an expression besides a token that cannot go on with it.
    enum class TExprEnd {
        Natural,
        /// The lower bound of a BETWEEN.
        AndOr,
        /// An ordering term, which holds its last collation itself.
        LastCollate
    };

    /// What followed an operand.
    enum class TOperator { None, Postfix, Infix, InfixWithEscape };

    // BaseParser.cpp
    void Parse() override;
    std::unique_ptr<TSQLStmt> SqlStmt();
    std::unique_ptr<TSQLStmt> ExplainableStmt(TRuleError otherwise);
    std::unique_ptr<TSQLStmt> QueryOrChangeStmt(TRuleError otherwise);
    bool AtName() const { return IsName(NextSymbol()); }
    bool AtWord(QStringView word, std::size_t distance = 0) const;
    bool AtStatementEnd() const { return At(sym::Semicolon) || At(sym::Eof); }
    QString Take();
    QString TakeIf(const TSymbolSet& kinds) { return At(kinds) ? Take() : QString(); }
    QString TakeOneOf(const TSymbolSet& kinds, int otherwise);
    void TakeNextWord(QString& words, const TSymbolSet& kinds, int otherwise);
    QString Ident();
    QString IdentAfter(int keyword) { return Accept(keyword) ? Ident() : QString(); }
    QString QualifiedName(QString& databaseName);
    QStringList Names();
    QStringList EnclosedNames();
    QStringList OptionalEnclosedNames() { return At(sym::OpenParen) ? EnclosedNames() : QStringList(); }
    QString SignedNumber();

    /// One or more of what the rule reads, separated by commas.
    template <class Element>
    TSQLElements<Element> ListOf(std::unique_ptr<Element> (TSQLiteBaseParser::*rule)())
    {
        TSQLElements<Element> elements;
        do
            elements.push_back((this->*rule)());
        while (Accept(sym::Comma));
        return elements;
    }

    template <class Element>
    TSQLElements<Element> EnclosedListOf(std::unique_ptr<Element> (TSQLiteBaseParser::*rule)())
    {
        Expect(sym::OpenParen);
        TSQLElements<Element> elements = ListOf(rule);
        Expect(sym::CloseParen);
        return elements;
    }

    // ExpressionRules.cpp
    std::unique_ptr<TExpr> Expr() { return ExprUpTo(TExprEnd::Natural); }
    std::unique_ptr<TExpr> ExprAfter(int keyword) { return Accept(keyword) ? Expr() : nullptr; }
    std::unique_ptr<TExpr> EnclosedExpr();
    std::unique_ptr<TExpr> ExprUpTo(TExprEnd end);
    void Operand(TExpr& expr);
    void OperandInner(TExpr& expr);
    TOperator Operator(TExpr& expr, TExprEnd end);
    TOperator NegatableOperator(TExpr& expr);
    void InList(TExpr& expr);
    void Row(TExpr& expr);
    void Cast(TExpr& expr);
    void Case(TExpr& expr);
    void FunctionCall(TExpr& expr);
    void ColumnReference(TExpr& expr);
    std::unique_ptr<TRaise> RaiseFunction();
    std::unique_ptr<TWindowDefn> WindowDefn();
    void FrameBound(TWindowDefn& window, int unboundedSide, TRuleError otherwise);
    std::unique_ptr<TOrderingTerm> OrderingTerm();
    void AddExprs(TSQLList& list);
    bool AddIf(TSQLList& list, TSQLToken token, const TSymbolSet& kinds);
    void AddExpected(TSQLList& list, TSQLToken token, int kind);

    // QueryRules.cpp
    bool AtQuery() const { return At({sym::Select, sym::Values, sym::With}); }
    std::unique_ptr<TSQLStmt> SelectOrWith();
    std::unique_ptr<TSelectStmt> SelectStmt();
    void OrderAndLimit(TOrderedStmt& statement);
    std::unique_ptr<TSelectCore> SelectCore();
    std::unique_ptr<TWindowDefn> NamedWindowDefn();
    std::unique_ptr<TResultColumn> ResultColumn();
    void KeepColumnNames(TSQLStmt* query);
    void KeepVerbatim(const TSymbol& stretch);
    QString Alias(bool& useAs, const TSymbolSet& alsoNoAlias);
    bool AtJoinWord() const;
    std::unique_ptr<TJoinSource> JoinSource();
    QString JoinOp();
    std::unique_ptr<TJoinConstraint> JoinConstraint();
    std::unique_ptr<TSingleSource> TableOrSubquery();
    std::unique_ptr<TSingleSource> EnclosedSource();
    void IndexHint(QString& indexedBy, bool& notIndexed);
    std::unique_ptr<TWithStmt> WithStmt();
    std::unique_ptr<TCte> Cte();

    // DataChangeRules.cpp
    std::unique_ptr<TInsertStmt> InsertStmt();
    void Upsert(TInsertStmt& insert);
    std::unique_ptr<TUpdateStmt> UpdateStmt();
    std::unique_ptr<TUpdateItem> UpdateItem();
    std::unique_ptr<TDeleteStmt> DeleteStmt();
    std::unique_ptr<TQualifiedTableName> QualifiedTableName();
    void OrResolution(QString& kind, TRuleError otherwise);
    QString ConflictClause();

    // TableRules.cpp
    std::unique_ptr<TCreateTableStmt> CreateTableStmt();
    std::unique_ptr<TColumnDef> ColumnDef();
    void TypeName(TTypeName& type);
    void ColumnConstraint(TColumnDef& column);
    void NullConstraint(TColumnDef& column, const QString& name);
    QVariant DefaultValue();
    void TableConstraint(TCreateTableStmt& table);
    void TablePrimaryKey(TCreateTableStmt& table, const QString& name);
    std::unique_ptr<TCheckConstraint> CheckConstraint(const QString& name);
    std::unique_ptr<TIndexColumn> IndexedColumn();
    std::unique_ptr<TForeignKeyClause> ForeignKeyClause();
    TForeignKeyRule ForeignKeyRule();
    QString ForeignKeyAction();
    void DeferrableClause(TForeignKeyClause& clause);
    std::unique_ptr<TAlterTableStmt> AlterTableStmt();

    // SchemaRules.cpp
    std::unique_ptr<TSQLStmt> CreateStmt();
    QString CreatedName(TCreateStmt& statement, int kind);
    std::unique_ptr<TCreateIndexStmt> CreateIndexStmt();
    std::unique_ptr<TCreateViewStmt> CreateViewStmt();
    std::unique_ptr<TCreateTriggerStmt> CreateTriggerStmt();
    void TriggerBody(TCreateTriggerStmt& trigger);
    std::unique_ptr<TCreateVirtualTableStmt> CreateVirtualTableStmt();
    QString ModuleArgument();
    std::unique_ptr<TSQLStmt> DropStmt();
    template <class Statement>
    std::unique_ptr<TSQLStmt> DropOf(QString Statement::*name);

    // CommandRules.cpp
    std::unique_ptr<TExplainStmt> ExplainStmt();
    std::unique_ptr<TBeginStmt> BeginStmt();
    std::unique_ptr<TCommitStmt> CommitStmt();
    std::unique_ptr<TRollbackStmt> RollbackStmt();
    std::unique_ptr<TSavepointStmt> SavepointStmt();
    std::unique_ptr<TReleaseStmt> ReleaseStmt();
    std::unique_ptr<TAttachStmt> AttachStmt();
    std::unique_ptr<TDetachStmt> DetachStmt();
    std::unique_ptr<TAnalyzeStmt> AnalyzeStmt();
    std::unique_ptr<TReindexStmt> ReindexStmt();
    std::unique_ptr<TPragmaStmt> PragmaStmt();
    QString PragmaValue();
    std::unique_ptr<TVacuumStmt> VacuumStmt();

    TSQLStmtList FSQLList;
    std::vector<qsizetype> FStatementEnds;
    std::vector<TSymbol> FVerbatimStretches;
};
