#include "lumbra/sql/grammar/BaseParser.h"

namespace {

constexpr TSymbolSet Resolutions = {sym::Rollback, sym::Abort, sym::Fail, sym::Ignore, sym::Replace};

} // namespace

std::unique_ptr<TInsertStmt> TSQLiteBaseParser::InsertStmt()
{
    auto insert = std::make_unique<TInsertStmt>();
    insert->InsertKind = Take();
    if (CurrentSymbol().Kind == sym::Insert)
        OrResolution(insert->InsertKind, InvalidInsertStmt);
    Expect(sym::Into);
    insert->TableName = QualifiedName(insert->DatabaseName);
    insert->Alias = IdentAfter(sym::As);
    if (Accept(sym::Default)) {
        Expect(sym::Values);
        insert->DefaultValues = true;
    } else {
        insert->Columns = OptionalEnclosedNames();
        insert->SelectStmt = SelectOrWith();
    }
    if (Accept(sym::On))
        Upsert(*insert);
    return insert;
}

/// Behind its ON.
void TSQLiteBaseParser::Upsert(TInsertStmt& insert)
{
    Expect(sym::Conflict);
    insert.HasUpsert = true;
    if (At(sym::OpenParen)) {
        insert.IndexedColumns = EnclosedListOf(&TSQLiteBaseParser::IndexedColumn);
        insert.ConflictWhereExpr = ExprAfter(sym::Where);
    }
    Expect(sym::Do);
    if (Accept(sym::Nothing)) {
        insert.Nothing = true;
    } else if (Accept(sym::Update)) {
        Expect(sym::Set);
        insert.UpdateList = ListOf(&TSQLiteBaseParser::UpdateItem);
        insert.UpdateWhereExpr = ExprAfter(sym::Where);
    } else {
        SynError(InvalidUpsertAction);
    }
}

std::unique_ptr<TUpdateStmt> TSQLiteBaseParser::UpdateStmt()
{
    auto update = std::make_unique<TUpdateStmt>();
    update->UpdateKind = Take();
    OrResolution(update->UpdateKind, InvalidUpdateStmt);
    update->QualifiedTableName = QualifiedTableName();
    Expect(sym::Set);
    update->UpdateList = ListOf(&TSQLiteBaseParser::UpdateItem);
    update->WhereExpression = ExprAfter(sym::Where);
    OrderAndLimit(*update);
    return update;
}

/// Reads exactly one value for each column, so that even a half-read item can be written.
std::unique_ptr<TUpdateItem> TSQLiteBaseParser::UpdateItem()
{
    auto item = std::make_unique<TUpdateItem>();
    item->UseColumnList = At(sym::OpenParen);
    item->Columns = item->UseColumnList ? EnclosedNames() : QStringList{Ident()};
    Expect(sym::Equal);
    if (!item->UseColumnList) {
        item->Values.push_back(Expr());
        return item;
    }

    Expect(sym::OpenParen);
    // The model has no place for a query here, and `(SELECT -1, 2)` would pass as using a column named SELECT.
    if (AtQuery())
        SynError(InvalidOperandInner);
    item->Values.push_back(Expr());
    while (std::ssize(item->Values) < item->Columns.size())
        item->Values.push_back(Expect(sym::Comma) ? Expr() : nullptr);
    Expect(sym::CloseParen);
    return item;
}

std::unique_ptr<TDeleteStmt> TSQLiteBaseParser::DeleteStmt()
{
    auto deletion = std::make_unique<TDeleteStmt>();
    Expect(sym::Delete);
    Expect(sym::From);
    deletion->QualifiedTableName = QualifiedTableName();
    deletion->WhereExpression = ExprAfter(sym::Where);
    OrderAndLimit(*deletion);
    return deletion;
}

std::unique_ptr<TQualifiedTableName> TSQLiteBaseParser::QualifiedTableName()
{
    auto name = std::make_unique<TQualifiedTableName>();
    name->TableName = QualifiedName(name->DatabaseName);
    IndexHint(name->IndexedBy, name->NotIndexed);
    return name;
}

/// Adds an optional OR IGNORE and the like to the statement's first word.
void TSQLiteBaseParser::OrResolution(QString& kind, TRuleError otherwise)
{
    if (!At(sym::Or))
        return;
    kind += u' ' + Take();
    TakeNextWord(kind, Resolutions, otherwise);
}

/// The resolution of an optional ON CONFLICT behind a constraint.
QString TSQLiteBaseParser::ConflictClause()
{
    if (!Accept(sym::On))
        return {};
    Expect(sym::Conflict);
    return TakeOneOf(Resolutions, InvalidConflictClause);
}
