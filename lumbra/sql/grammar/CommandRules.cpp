#include "lumbra/sql/grammar/BaseParser.h"

std::unique_ptr<TExplainStmt> TSQLiteBaseParser::ExplainStmt()
{
    auto explain = std::make_unique<TExplainStmt>();
    Expect(sym::Explain);
    explain->QueryPlan = Accept(sym::Query);
    if (explain->QueryPlan)
        Expect(sym::Plan);
    explain->Statement = ExplainableStmt(InvalidExplainStmt);
    return explain;
}

std::unique_ptr<TBeginStmt> TSQLiteBaseParser::BeginStmt()
{
    auto begin = std::make_unique<TBeginStmt>();
    Expect(sym::Begin);
    begin->TransactionKind = TakeIf({sym::Deferred, sym::Immediate, sym::Exclusive});
    begin->FullForm = Accept(sym::Transaction);
    return begin;
}

std::unique_ptr<TCommitStmt> TSQLiteBaseParser::CommitStmt()
{
    auto commit = std::make_unique<TCommitStmt>(At(sym::End) ? scEnd : scCommit);
    Get();
    commit->FullForm = Accept(sym::Transaction);
    return commit;
}

std::unique_ptr<TRollbackStmt> TSQLiteBaseParser::RollbackStmt()
{
    auto rollback = std::make_unique<TRollbackStmt>();
    Expect(sym::Rollback);
    rollback->FullForm = Accept(sym::Transaction);
    if (Accept(sym::To)) {
        rollback->FullSavepoint = Accept(sym::Savepoint);
        rollback->SavepointName = Ident();
    }
    return rollback;
}

std::unique_ptr<TSavepointStmt> TSQLiteBaseParser::SavepointStmt()
{
    auto savepoint = std::make_unique<TSavepointStmt>();
    savepoint->SavepointName = IdentAfter(sym::Savepoint);
    return savepoint;
}

std::unique_ptr<TReleaseStmt> TSQLiteBaseParser::ReleaseStmt()
{
    auto release = std::make_unique<TReleaseStmt>();
    Expect(sym::Release);
    release->FullForm = Accept(sym::Savepoint);
    release->SavepointName = Ident();
    return release;
}

std::unique_ptr<TAttachStmt> TSQLiteBaseParser::AttachStmt()
{
    auto attach = std::make_unique<TAttachStmt>();
    Expect(sym::Attach);
    attach->FullForm = Accept(sym::Database);
    const bool isDoubleQuoted = At(sym::Ident) && LookAheadString().startsWith(u'"');
    attach->FileName = isDoubleQuoted ? Take() : TakeOneOf({sym::StringLiteral}, sym::StringLiteral);
    Expect(sym::As);
    attach->DatabaseName = Ident();
    if (Accept(sym::Key)) {
        // x and two quotes around pairs of digits make an odd length.
        const bool isWholeBytes = At(sym::BlobLiteral) && NextSymbol().Len % 2 == 1;
        if (isWholeBytes || At(sym::StringLiteral))
            attach->SetEncryptionKey(Take());
        else
            SynError(InvalidAttachStmt);
    }
    return attach;
}

std::unique_ptr<TDetachStmt> TSQLiteBaseParser::DetachStmt()
{
    auto detach = std::make_unique<TDetachStmt>();
    Expect(sym::Detach);
    detach->FullForm = Accept(sym::Database);
    detach->DatabaseName = Ident();
    return detach;
}

std::unique_ptr<TAnalyzeStmt> TSQLiteBaseParser::AnalyzeStmt()
{
    auto analyze = std::make_unique<TAnalyzeStmt>();
    Expect(sym::Analyze);
    if (!AtStatementEnd()) {
        analyze->DatabaseName = Ident();
        analyze->TableName = IdentAfter(sym::Dot);
    }
    return analyze;
}

std::unique_ptr<TReindexStmt> TSQLiteBaseParser::ReindexStmt()
{
    auto reindex = std::make_unique<TReindexStmt>();
    Expect(sym::Reindex);
    if (!AtStatementEnd())
        reindex->ObjectName = QualifiedName(reindex->DatabaseName);
    return reindex;
}

std::unique_ptr<TPragmaStmt> TSQLiteBaseParser::PragmaStmt()
{
    auto pragma = std::make_unique<TPragmaStmt>();
    Expect(sym::Pragma);
    pragma->PragmaName = QualifiedName(pragma->DatabaseName);
    pragma->UseParen = Accept(sym::OpenParen);
    if (pragma->UseParen || Accept(sym::Equal))
        pragma->Value = PragmaValue();
    if (pragma->UseParen)
        Expect(sym::CloseParen);
    return pragma;
}

QString TSQLiteBaseParser::PragmaValue()
{
    if (At({sym::Plus, sym::Minus}))
        return SignedNumber();
    if (!AtStatementEnd() && !At(sym::NoSymbol))
        return Take();
    SynError(InvalidLiteralValue);
    return {};
}

std::unique_ptr<TVacuumStmt> TSQLiteBaseParser::VacuumStmt()
{
    auto vacuum = std::make_unique<TVacuumStmt>();
    Expect(sym::Vacuum);
    if (!At(sym::Into) && AtName())
        vacuum->SchemaName = Ident();
    if (Accept(sym::Into))
        vacuum->FileName = TakeOneOf({sym::StringLiteral}, sym::StringLiteral);
    return vacuum;
}
