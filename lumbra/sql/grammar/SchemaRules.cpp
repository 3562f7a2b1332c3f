#include "lumbra/sql/grammar/BaseParser.h"

namespace {

constexpr TSymbolSet TriggerStepStarts = {sym::Replace, sym::With,   sym::Delete, sym::Insert,
                                          sym::Update,  sym::Values, sym::Select};

} // namespace

std::unique_ptr<TSQLStmt> TSQLiteBaseParser::CreateStmt()
{
    Expect(sym::Create);
    if (At({sym::Unique, sym::Index}))
        return CreateIndexStmt();
    if (At(sym::Virtual))
        return CreateVirtualTableStmt();

    const bool temp = Accept(sym::Temp);
    const bool temporary = !temp && Accept(sym::Temporary);
    std::unique_ptr<TCreateTemporaryStmt> statement;
    switch (CurrentInputSymbol()) {
    case sym::Table: statement = CreateTableStmt(); break;
    case sym::Trigger: statement = CreateTriggerStmt(); break;
    case sym::View: statement = CreateViewStmt(); break;
    default: SynError(temp || temporary ? InvalidTemporaryObject : InvalidCreateStmt); return nullptr;
    }
    statement->Temp = temp;
    statement->Temporary = temporary;
    return statement;
}

/// The word for the kind of object, an optional IF NOT EXISTS and the name.
QString TSQLiteBaseParser::CreatedName(TCreateStmt& statement, int kind)
{
    Expect(kind);
    statement.IfNotExists = Accept(sym::If);
    if (statement.IfNotExists) {
        Expect(sym::Not);
        Expect(sym::Exists);
    }
    return QualifiedName(statement.DatabaseName);
}

std::unique_ptr<TCreateIndexStmt> TSQLiteBaseParser::CreateIndexStmt()
{
    auto index = std::make_unique<TCreateIndexStmt>();
    index->Unique = Accept(sym::Unique);
    index->IndexName = CreatedName(*index, sym::Index);
    Expect(sym::On);
    index->TableName = Ident();
    index->Columns = EnclosedListOf(&TSQLiteBaseParser::IndexedColumn);
    if (Accept(sym::Where))
        index->Where = Expr();
    return index;
}

std::unique_ptr<TCreateViewStmt> TSQLiteBaseParser::CreateViewStmt()
{
    auto view = std::make_unique<TCreateViewStmt>();
    view->ViewName = CreatedName(*view, sym::View);
    view->Columns = OptionalEnclosedNames();
    Expect(sym::As);
    std::unique_ptr<TSQLStmt> query = SelectOrWith();
    if (view->Columns.isEmpty())
        KeepColumnNames(query.get());
    view->SetSelectStmt(std::move(query));
    return view;
}

std::unique_ptr<TCreateTriggerStmt> TSQLiteBaseParser::CreateTriggerStmt()
{
    auto trigger = std::make_unique<TCreateTriggerStmt>();
    trigger->TriggerName = CreatedName(*trigger, sym::Trigger);

    const bool insteadOf = At(sym::Instead);
    trigger->WhenClause = TakeIf({sym::Before, sym::After, sym::Instead});
    if (insteadOf)
        TakeNextWord(trigger->WhenClause, {sym::Of}, sym::Of);

    const bool onUpdate = At(sym::Update);
    trigger->DatabaseEvent = TakeIf({sym::Delete, sym::Insert, sym::Update});
    if (onUpdate && At(sym::Of)) {
        trigger->DatabaseEvent += u' ' + Take();
        trigger->Columns = Names();
    }

    Expect(sym::On);
    trigger->TableName = QualifiedName(trigger->TableDatabaseName);
    if (At(sym::For)) {
        trigger->TriggerAction = Take();
        TakeNextWord(trigger->TriggerAction, {sym::Each}, sym::Each);
        TakeNextWord(trigger->TriggerAction, {sym::Row, sym::Statement}, InvalidCreateTriggerStmt);
    }
    if (Accept(sym::When))
        trigger->WhenExpression = Expr();
    TriggerBody(*trigger);
    return trigger;
}

void TSQLiteBaseParser::TriggerBody(TCreateTriggerStmt& trigger)
{
    const qsizetype start = CurrentSymbol().End();
    TSQLStmtList statements;
    Expect(sym::Begin);
    while (At(TriggerStepStarts)) {
        statements.push_back(SqlStmt());
        Expect(sym::Semicolon);
    }
    trigger.SetStatements(std::move(statements));
    trigger.BodySource = GetSource().sliced(start, NextSymbol().Pos - start);
    Expect(sym::End);
}

std::unique_ptr<TCreateVirtualTableStmt> TSQLiteBaseParser::CreateVirtualTableStmt()
{
    auto table = std::make_unique<TCreateVirtualTableStmt>();
    Expect(sym::Virtual);
    table->TableName = CreatedName(*table, sym::Table);
    Expect(sym::Using);
    table->ModuleName = Ident();
    if (Accept(sym::OpenParen)) {
        do
            table->Arguments += ModuleArgument();
        while (Accept(sym::Comma));
        Expect(sym::CloseParen);
    }
    return table;
}

/// The same stretch of the source that SQLite hands to the module, which may mind every blank in it.
QString TSQLiteBaseParser::ModuleArgument()
{
    TSymbol argument{.Kind = sym::NoSymbol, .Pos = NextSymbol().Pos};
    for (int depth = 0; !At({sym::NoSymbol, sym::Eof}) && (depth > 0 || !At({sym::Comma, sym::CloseParen})); Get()) {
        depth += At(sym::OpenParen) - At(sym::CloseParen);
        argument.Len = NextSymbol().End() - argument.Pos;
    }
    KeepVerbatim(argument);
    return TextOf(argument).toString();
}

/// Starts at the word for the kind of object.
template <class Statement>
std::unique_ptr<TSQLStmt> TSQLiteBaseParser::DropOf(QString Statement::*name)
{
    auto drop = std::make_unique<Statement>();
    Get();
    drop->IfExists = Accept(sym::If);
    if (drop->IfExists)
        Expect(sym::Exists);
    (*drop).*name = QualifiedName(drop->DatabaseName);
    return drop;
}

std::unique_ptr<TSQLStmt> TSQLiteBaseParser::DropStmt()
{
    Expect(sym::Drop);
    switch (CurrentInputSymbol()) {
    case sym::Index: return DropOf(&TDropIndexStmt::IndexName);
    case sym::Table: return DropOf(&TDropTableStmt::TableName);
    case sym::Trigger: return DropOf(&TDropTriggerStmt::TriggerName);
    case sym::View: return DropOf(&TDropViewStmt::ViewName);
    default: SynError(InvalidDropStmt); return nullptr;
    }
}
