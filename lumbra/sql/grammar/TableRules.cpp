#include "lumbra/sql/grammar/BaseParser.h"

#include "lumbra/core/Identifiers.h"
#include "lumbra/sql/SQLBuilder.h"
#include "lumbra/sql/grammar/Scanner.h"
#include "platform/rtl/Text.h"

namespace {

constexpr TSymbolSet Directions = {sym::Asc, sym::Desc};
constexpr TSymbolSet ColumnConstraintStarts = {sym::Constraint, sym::Primary, sym::Not,     sym::Null,      sym::Unique,
                                               sym::Check,      sym::Default, sym::Collate, sym::References};
/// AS is among them so that the generated column `a INT AS (1)` doesn't pass for a type with a size.
constexpr TSymbolSet NoTypeWords = ColumnConstraintStarts | TSymbolSet{sym::TrueWord, sym::FalseWord, sym::As};
constexpr TSymbolSet IndexedNameFollowers =
    Directions | TSymbolSet{sym::Collate, sym::CloseParen, sym::Comma, sym::Autoincrement};

/// The column that a key of one plain entry stands for; null for any other key.
TColumnDef* FindSoleKeyColumn(const TCreateTableStmt& table, const TSQLElements<TIndexColumn>& key)
{
    if (key.size() != 1 || key.front()->Expr)
        return nullptr;
    for (const auto& column : table.ColumnDefs) {
        if (SameIdentifier(column->ColumnName, key.front()->ColumnName))
            return column.get();
    }
    return nullptr;
}

/// A later clause of the same constraint replaces an earlier one, but a missing clause doesn't.
void SetIfGiven(QString& target, const QString& value)
{
    if (!value.isEmpty())
        target = value;
}

} // namespace

std::unique_ptr<TCreateTableStmt> TSQLiteBaseParser::CreateTableStmt()
{
    auto table = std::make_unique<TCreateTableStmt>();
    table->TableName = CreatedName(*table, sym::Table);
    if (Accept(sym::As)) {
        table->AsSelectStmt = SelectOrWith();
        KeepColumnNames(table->AsSelectStmt.get());
        return table;
    }
    if (!Accept(sym::OpenParen)) {
        SynError(InvalidCreateTableStmt);
        return table;
    }

    table->ColumnDefs.push_back(ColumnDef());
    while (Accept(sym::Comma)) {
        if (!At(TableConstraintStarts)) {
            table->ColumnDefs.push_back(ColumnDef());
            continue;
        }
        while (At(TableConstraintStarts))
            TableConstraint(*table);
    }
    Expect(sym::CloseParen);
    table->WithoutRowid = Accept(sym::Without);
    if (table->WithoutRowid)
        Ident();
    return table;
}

std::unique_ptr<TColumnDef> TSQLiteBaseParser::ColumnDef()
{
    auto column = std::make_unique<TColumnDef>();
    column->ColumnName = Ident();
    TypeName(column->TypeName);
    while (At(ColumnConstraintStarts))
        ColumnConstraint(*column);
    return column;
}

void TSQLiteBaseParser::TypeName(TTypeName& type)
{
    while (!At(NoTypeWords) && AtName())
        type.Names += Ident();
    if (type.Names.isEmpty() || !Accept(sym::OpenParen))
        return;
    type.Size = SignedNumber();
    if (Accept(sym::Comma))
        type.Precision = SignedNumber();
    Expect(sym::CloseParen);
}

void TSQLiteBaseParser::ColumnConstraint(TColumnDef& column)
{
    const QString name = IdentAfter(sym::Constraint);
    if (Accept(sym::Primary)) {
        Expect(sym::Key);
        column.PrimaryKey = true;
        column.PrimaryKeyConstraintName = name;
        column.PrimaryKeyOrderDir = TakeIf(Directions);
        column.PrimaryKeyConflictClause = ConflictClause();
        column.PrimaryKeyAutoincrement = Accept(sym::Autoincrement);
    } else if (At({sym::Not, sym::Null})) {
        NullConstraint(column, name);
    } else if (Accept(sym::Unique)) {
        column.Unique = true;
        column.UniqueConstraintName = name;
        SetIfGiven(column.UniqueConflictClause, ConflictClause());
    } else if (At(sym::Check)) {
        column.CheckConstraints.push_back(CheckConstraint(name));
    } else if (Accept(sym::Default)) {
        column.DefaultConstraintName = name;
        column.DefaultValue = DefaultValue();
    } else if (Accept(sym::Collate)) {
        column.CollateConstraintName = name;
        column.CollateValue = Ident();
    } else if (At(sym::References)) {
        column.ForeignKeys.push_back(std::make_unique<TForeignKeyColumnConstraint>(name));
        column.ForeignKeys.back()->ForeignKeyClause = ForeignKeyClause();
    } else {
        SynError(InvalidColumnConstraint);
    }
}

void TSQLiteBaseParser::NullConstraint(TColumnDef& column, const QString& name)
{
    const bool forbidsNull = Accept(sym::Not);
    if (forbidsNull) {
        column.NotNull = true;
        column.NotNullConstraintName = name;
    }
    Expect(sym::Null);
    column.Null = !column.NotNull;
    // To SQLite only the last NOT NULL counts, also one without a clause; a NULL beside it means nothing.
    if (const QString clause = ConflictClause(); forbidsNull || column.Null)
        column.NotNullConflictClause = clause;
}

QVariant TSQLiteBaseParser::DefaultValue()
{
    switch (CurrentInputSymbol()) {
    case sym::Ident:
    case sym::StringLiteral:
    case sym::BlobLiteral: return Take();
    case sym::IntegerLiteral:
    case sym::FloatingPointLiteral:
    case sym::Plus:
    case sym::Minus: return SignedNumber();
    case sym::Null:
    case sym::CurrentTime:
    case sym::CurrentDate:
    case sym::CurrentTimestamp: return TSQLBuilder::GetAsKeyword(Take());
    case sym::TrueWord:
    case sym::FalseWord: Get(); return CurrentSymbol().Kind == sym::TrueWord;
    case sym::OpenParen: return TSQLBuilder().Append("(").Append(EnclosedExpr()).Append(")").ToString();
    default: SynError(InvalidDefaultValue); return {};
    }
}

void TSQLiteBaseParser::TableConstraint(TCreateTableStmt& table)
{
    const QString name = IdentAfter(sym::Constraint);
    if (Accept(sym::Primary)) {
        Expect(sym::Key);
        TablePrimaryKey(table, name);
    } else if (Accept(sym::Unique)) {
        auto unique = std::make_unique<TUniqueTableConstraint>(name);
        unique->Columns = EnclosedListOf(&TSQLiteBaseParser::IndexedColumn);
        unique->ConflictClause = ConflictClause();
        table.UniqueConstraints.push_back(std::move(unique));
    } else if (At(sym::Check)) {
        table.CheckConstraints.push_back(CheckConstraint(name));
    } else if (Accept(sym::Foreign)) {
        Expect(sym::Key);
        auto key = std::make_unique<TForeignKeyTableConstraint>(name);
        key->Columns = EnclosedNames();
        key->ForeignKeyClause = ForeignKeyClause();
        table.ForeignKeys.push_back(std::move(key));
    } else {
        SynError(InvalidTableConstraint);
    }
}

/// Only a column has a place for AUTOINCREMENT, so such a key moves there. Its direction stays behind: here it
/// means nothing, while at the column DESC would stop the key from being the row id.
void TSQLiteBaseParser::TablePrimaryKey(TCreateTableStmt& table, const QString& name)
{
    Expect(sym::OpenParen);
    TSQLElements<TIndexColumn> key = ListOf(&TSQLiteBaseParser::IndexedColumn);
    TColumnDef* counted = At(sym::Autoincrement) ? FindSoleKeyColumn(table, key) : nullptr;
    if (counted)
        Get();
    Expect(sym::CloseParen);

    if (counted) {
        counted->PrimaryKey = true;
        counted->PrimaryKeyAutoincrement = true;
        counted->PrimaryKeyConstraintName = name;
        counted->PrimaryKeyConflictClause = ConflictClause();
    } else {
        table.PrimaryKeyColumns = std::move(key);
        table.UniquesBeforePrimaryKey = table.UniqueConstraints.size();
        table.PrimaryKeyConstraintName = name;
        table.PrimaryKeyConflictClause = ConflictClause();
    }
}

std::unique_ptr<TCheckConstraint> TSQLiteBaseParser::CheckConstraint(const QString& name)
{
    auto check = std::make_unique<TCheckConstraint>(name);
    Expect(sym::Check);
    check->Expr = EnclosedExpr();
    return check;
}

std::unique_ptr<TIndexColumn> TSQLiteBaseParser::IndexedColumn()
{
    auto column = std::make_unique<TIndexColumn>();
    if (!At({sym::Null, sym::TrueWord, sym::FalseWord}) && AtName() && IndexedNameFollowers.Contains(Peek().Kind))
        column->ColumnName = Ident();
    else
        column->Expr = Expr();
    column->Collation = IdentAfter(sym::Collate);
    column->OrderDir = TakeIf(Directions);
    return column;
}

std::unique_ptr<TForeignKeyClause> TSQLiteBaseParser::ForeignKeyClause()
{
    auto clause = std::make_unique<TForeignKeyClause>();
    Expect(sym::References);
    clause->ParentTable = Ident();
    clause->ParentColumns = OptionalEnclosedNames();
    while (At({sym::On, sym::Match}))
        clause->ProcessRule(ForeignKeyRule());
    if (At(sym::Deferrable) || (At(sym::Not) && Peek().Kind == sym::Deferrable))
        DeferrableClause(*clause);
    return clause;
}

TForeignKeyRule TSQLiteBaseParser::ForeignKeyRule()
{
    TForeignKeyRule rule;
    if (!Accept(sym::On)) {
        rule.MatchIdentifier = IdentAfter(sym::Match);
        return rule;
    }
    if (Accept(sym::Delete))
        rule.When = fkwOnDelete;
    else if (Accept(sym::Update))
        rule.When = fkwOnUpdate;
    else
        SynError(InvalidForeignKeyRule);
    rule.Action = ForeignKeyAction();
    return rule;
}

QString TSQLiteBaseParser::ForeignKeyAction()
{
    QString action = TakeOneOf({sym::Set, sym::No, sym::Cascade, sym::Restrict}, InvalidForeignKeyAction);
    if (action.isEmpty())
        return {};
    if (CurrentSymbol().Kind == sym::Set)
        TakeNextWord(action, {sym::Null, sym::Default}, InvalidSetAction);
    else if (CurrentSymbol().Kind == sym::No)
        TakeNextWord(action, {sym::Action}, sym::Action);
    return UpperCase(action);
}

void TSQLiteBaseParser::DeferrableClause(TForeignKeyClause& clause)
{
    clause.Deferrable = Accept(sym::Not) ? "NOT DEFERRABLE" : "DEFERRABLE";
    Expect(sym::Deferrable);
    if (Accept(sym::Initially))
        clause.Initially = UpperCase(TakeOneOf({sym::Deferred, sym::Immediate}, InvalidInitialMode));
}

std::unique_ptr<TAlterTableStmt> TSQLiteBaseParser::AlterTableStmt()
{
    auto alter = std::make_unique<TAlterTableStmt>();
    Expect(sym::Alter);
    Expect(sym::Table);
    alter->TableName = QualifiedName(alter->DatabaseName);
    if (Accept(sym::Add)) {
        alter->UseColumn = Accept(sym::Column);
        // Written back, ADD CONSTRAINT c CHECK (…) would add a column named CONSTRAINT.
        if (At(TableConstraintStarts))
            SynError(InvalidAlterTableStmt);
        alter->ColumnDef = ColumnDef();
    } else if (!Accept(sym::Rename)) {
        SynError(InvalidAlterTableStmt);
    } else if (Accept(sym::To)) {
        alter->NewTableName = Ident();
    } else {
        alter->UseColumn = Accept(sym::Column);
        alter->OldColumnName = Ident();
        Expect(sym::To);
        alter->NewColumnName = Ident();
    }
    return alter;
}
