#include "lumbra/sql/model/Tables.h"

#include "lumbra/core/Identifiers.h"
#include "lumbra/core/values/GroupedNumbers.h"
#include "lumbra/core/values/ISO8601Parser.h"
#include "lumbra/sql/SQLBuilder.h"
#include "lumbra/sql/SQLWords.h"
#include "lumbra/sql/grammar/Scanner.h"
#include "platform/rtl/Text.h"

#include <QRegularExpression>

#include <algorithm>
#include <span>

namespace {

/// A word of a type that was quoted because it is a keyword must stay so, or it would become a constraint.
QString TypeWord(const QString& word)
{
    return IsQuotedIdentifier(word) && IsSQLKeyword(UnquoteIdentifier(word)) ? word : QuoteIdentifierIfNeeded(word);
}

bool HasOperatorChar(QStringView text)
{
    return std::any_of(text.begin(), text.end(),
                       [](QChar c) { return QStringView(u"\"$%&'()*+,-./:;<=>?@`|").contains(c); });
}

/// Whether the text is one name, one string or blob, or all inside one pair of parentheses.
bool StandsAlone(QStringView text)
{
    if (IsQuotedIdentifier(text))
        return true;
    const std::vector<TSymbol> tokens = SQLiteScanner().ScanAll(text);
    if (!TSymbolSet{sym::Ident, sym::StringLiteral, sym::BlobLiteral, sym::OpenParen}.Contains(tokens.front().Kind))
        return false;
    int depth = 0;
    const auto last = std::find_if(tokens.begin(), tokens.end() - 1, [&depth](const TSymbol& token) {
        depth += (token.Kind == sym::OpenParen) - (token.Kind == sym::CloseParen);
        return depth == 0;
    });
    return last == tokens.end() - 2;
}

/// As 27/12/2026 or a postcode: in parentheses each row would get the result of a subtraction or division.
bool IsGroupedCode(const QString& text)
{
    static const QRegularExpression groups("^\\s*\\d+([-/]\\d+)+\\s*$");
    return groups.match(text).hasMatch();
}

/// As 00049 or +39, of which SQLite would keep 49 and 39 in a column for texts. One for numbers reads them in quotes
/// too.
bool IsCode(const QString& text)
{
    static const QRegularExpression code("^\\s*(0|\\+)\\d+\\s*$");
    return code.match(text).hasMatch();
}

/// SQLite takes a number in Arabic digits for a word, which would be a text.
QString WithLatinNumbers(const QString& text)
{
    static const QRegularExpression words("[\\p{L}'\"`\\[]");
    return text.contains(words) ? text : WithLatinDigitsAndNoMarks(text);
}

/// The start of a constraint that follows a separator.
TSQLBuilder& WriteConstraintName(TSQLBuilder& sql, const QString& name)
{
    return name.isEmpty() ? sql : sql.AppendKeyword("CONSTRAINT ").AppendIdentifier(name).Append(" ");
}

TSQLBuilder& WriteColumnConstraint(TSQLBuilder& sql, const QString& name, const char* keyword)
{
    return WriteConstraintName(sql.Append(" "), name).AppendKeyword(keyword);
}

void WriteConflictClause(TSQLBuilder& sql, const QString& resolution)
{
    sql.AppendOptionalKeyword(" ON CONFLICT ", resolution);
}

template <class List>
void WriteTableConstraints(TSQLBuilder& sql, const List& constraints)
{
    for (const auto& constraint : constraints)
        sql.Append(", ").NewIndentedLine().Append(constraint);
}

enum class TIndexLayout { SingleLine, MultiLine };

void WriteIndex(TSQLBuilder& sql, const TCreateIndexStmt& index, TIndexLayout layout)
{
    sql.AppendKeyword("CREATE ").AppendKeywordIf(index.Unique, "UNIQUE ").AppendKeyword("INDEX ");
    sql.AppendKeywordIf(index.IfNotExists, "IF NOT EXISTS ");
    sql.AppendQualifier(index.DatabaseName).AppendIdentifier(index.IndexName);
    if (layout == TIndexLayout::MultiLine)
        sql.NewLine();
    else
        sql.Append(" ");
    sql.AppendKeyword("ON ").AppendIdentifier(index.TableName);
    sql.Append("(").AppendCompactLines(index.Columns, sql.GetIndentWidth()).Append(")");
}

} // namespace

QString TTypeName::GetName() const
{
    return Trim(Names.join(u' '));
}

void TTypeName::Write(TSQLBuilder& sql) const
{
    const char* separator = "";
    for (const QString& word : Names)
        sql.Append(std::exchange(separator, " ")).Append(TypeWord(word));
    if (!Size.isEmpty())
        sql.Append("(").Append(Size).AppendOptionalText(", ", Precision).Append(")");
}

TIndexColumn::TIndexColumn(const TIndexColumn& source)
    : TSQLBase(), ColumnName(source.ColumnName), Collation(source.Collation), OrderDir(source.OrderDir)
{
    SetExprText(source.GetExprText());
}

QString TIndexColumn::GetExprText() const
{
    return Expr ? Expr->GetText() : QString();
}

void TIndexColumn::SetExprText(const QString& text)
{
    if (text == GetExprText())
        return;
    auto expression = std::make_unique<TExpr>();
    expression->SetText(text);
    Expr = text.isEmpty() ? nullptr : std::move(expression);
}

void TIndexColumn::Write(TSQLBuilder& sql) const
{
    if (Expr)
        sql.Append(Expr);
    else
        sql.AppendIdentifier(ColumnName);
    sql.AppendOptionalIdentifier(" COLLATE ", Collation).AppendOptionalKeyword(" ", OrderDir);
}

void TForeignKeyClause::ProcessRule(const TForeignKeyRule& rule)
{
    if (rule.When == fkwOnDelete)
        OnDeleteAction = rule.Action;
    else if (rule.When == fkwOnUpdate)
        OnUpdateAction = rule.Action;
    if (!rule.MatchIdentifier.isEmpty())
        MatchIdentifier = rule.MatchIdentifier;
}

void TForeignKeyClause::Write(TSQLBuilder& sql) const
{
    sql.AppendKeyword("REFERENCES ").AppendIdentifier(ParentTable).AppendEnclosed(ParentColumns);
    sql.AppendOptionalKeyword(" ON DELETE ", OnDeleteAction).AppendOptionalKeyword(" ON UPDATE ", OnUpdateAction);
    sql.AppendOptionalKeyword(" MATCH ", MatchIdentifier);
    sql.AppendOptionalKeyword(" ", Deferrable).AppendOptionalKeyword(" INITIALLY ", Initially);
}

void TCheckConstraint::Write(TSQLBuilder& sql) const
{
    WriteConstraintName(sql, ConstraintName).AppendKeyword("CHECK(");
    sql.Append(Trim(Expr ? Expr->GetText() : ExprText)).Append(")");
}

void TForeignKeyColumnConstraint::Write(TSQLBuilder& sql) const
{
    WriteConstraintName(sql, ConstraintName).Append(ForeignKeyClause);
}

void TForeignKeyTableConstraint::Write(TSQLBuilder& sql) const
{
    WriteConstraintName(sql, ConstraintName).AppendKeyword("FOREIGN KEY").AppendEnclosed(Columns);
    sql.Append(" ").Append(ForeignKeyClause);
}

void TUniqueTableConstraint::Write(TSQLBuilder& sql) const
{
    WriteConstraintName(sql, ConstraintName).AppendKeyword("UNIQUE").AppendEnclosed(Columns);
    WriteConflictClause(sql, ConflictClause);
}

void TColumnDef::Write(TSQLBuilder& sql) const
{
    sql.AppendIdentifier(ColumnName);
    if (!TypeName.GetName().isEmpty())
        sql.Append(" ").Append(TypeName);
    if (PrimaryKey) {
        WriteColumnConstraint(sql, PrimaryKeyConstraintName, "PRIMARY KEY").AppendOptionalText(" ", PrimaryKeyOrderDir);
        WriteConflictClause(sql, PrimaryKeyConflictClause);
        sql.AppendKeywordIf(PrimaryKeyAutoincrement, " AUTOINCREMENT");
    }
    if (Null || NotNull) {
        WriteColumnConstraint(sql, NotNullConstraintName, Null ? "NULL" : "NOT NULL");
        WriteConflictClause(sql, NotNullConflictClause);
    }
    if (Unique) {
        WriteColumnConstraint(sql, UniqueConstraintName, "UNIQUE");
        WriteConflictClause(sql, UniqueConflictClause);
    }
    if (const QString text = DefaultValue.toString(); !text.isEmpty()) {
        WriteColumnConstraint(sql, DefaultConstraintName, "DEFAULT ");
        sql.Append(DefaultValue.typeId() == QMetaType::Bool ? sql.GetAsKeyword(text) : DefaultValueText(text));
    }
    if (!CollateValue.isEmpty())
        WriteColumnConstraint(sql, CollateConstraintName, "COLLATE ").Append(CollateValue);
    for (const auto& key : ForeignKeys)
        sql.Append(" ").Append(key);
    for (const auto& check : CheckConstraints)
        sql.Append(" ").Append(check);
}

QString DefaultValueText(const QString& text)
{
    const QString value = WithLatinNumbers(text);
    if (IsCode(value) || ParsePlainDateTime(Trim(value)))
        return QuotedStr(Trim(value));
    return !HasOperatorChar(value) || StandsAlone(value) || IsGroupedCode(value) ? value : u'(' + value + u')';
}

void TCreateTemporaryStmt::WriteCreate(TSQLBuilder& sql, const char* kind) const
{
    sql.AppendKeyword("CREATE ").AppendKeywordIf(IsTemporary(), Temporary ? "TEMPORARY " : "TEMP ");
    sql.AppendKeyword(kind).AppendKeywordIf(IfNotExists, "IF NOT EXISTS ");
}

void TCreateTableStmt::Write(TSQLBuilder& sql) const
{
    WriteCreate(sql, "TABLE ");
    sql.AppendQualifier(DatabaseName).AppendIdentifier(TableName);
    if (AsSelectStmt) {
        sql.AppendKeyword(" AS ").Append(AsSelectStmt);
        return;
    }

    sql.Append("(").AppendCompactLines(ColumnDefs, sql.GetIndentWidth());
    const std::span uniques(UniqueConstraints);
    const auto differs = [this](const auto& key) { return !SameText(key->ConflictClause, PrimaryKeyConflictClause); };
    const bool orderMatters = std::any_of(uniques.begin(), uniques.end(), differs);
    const std::size_t before = orderMatters ? std::min(UniquesBeforePrimaryKey, uniques.size()) : 0;
    WriteTableConstraints(sql, uniques.first(before));
    if (!PrimaryKeyColumns.empty()) {
        WriteConstraintName(sql.Append(", ").NewIndentedLine(), PrimaryKeyConstraintName);
        sql.AppendKeyword("PRIMARY KEY").AppendEnclosed(PrimaryKeyColumns);
        WriteConflictClause(sql, PrimaryKeyConflictClause);
    }
    WriteTableConstraints(sql, ForeignKeys);
    WriteTableConstraints(sql, CheckConstraints);
    WriteTableConstraints(sql, uniques.subspan(before));
    sql.Append(")").AppendKeywordIf(WithoutRowid, " WITHOUT ROWID");
}

void TCreateIndexStmt::Write(TSQLBuilder& sql) const
{
    const bool isPartial = Where && !Where->Items.empty();
    if (Columns.size() == 1 && !isPartial) {
        TSQLBuilder line;
        WriteIndex(line, *this, TIndexLayout::SingleLine);
        if (line.ToString().size() <= IndexLineLimit) {
            sql.Append(line.ToString());
            return;
        }
    }
    WriteIndex(sql, *this, TIndexLayout::MultiLine);
    if (isPartial)
        sql.NewLine().AppendKeyword("WHERE").NewIndentedLine().Append(Where);
}

void TCreateVirtualTableStmt::Write(TSQLBuilder& sql) const
{
    sql.AppendKeyword("CREATE VIRTUAL TABLE ").AppendKeywordIf(IfNotExists, "IF NOT EXISTS ");
    sql.AppendQualifier(DatabaseName).AppendIdentifier(TableName);
    sql.AppendKeyword(" USING ").AppendIdentifier(ModuleName).Append("(");
    if (Arguments.size() == 1) {
        sql.Append(Arguments.front());
    } else if (Arguments.isEmpty()) {
        sql.NewLine();
    } else {
        const char* separator = "";
        for (const QString& argument : Arguments)
            sql.Append(std::exchange(separator, ", ")).NewIndentedLine().Append(argument);
    }
    sql.Append(")");
}

void TAlterTableStmt::Write(TSQLBuilder& sql) const
{
    sql.AppendKeyword("ALTER TABLE ").AppendQualifier(DatabaseName).AppendIdentifier(TableName);
    if (ColumnDef) {
        sql.AppendKeyword(" ADD ").AppendKeywordIf(UseColumn, "COLUMN ").Append(ColumnDef);
    } else if (!NewTableName.isEmpty()) {
        sql.AppendKeyword(" RENAME TO ").AppendIdentifier(NewTableName);
    } else {
        sql.AppendKeyword(" RENAME ").AppendKeywordIf(UseColumn, "COLUMN ").AppendIdentifier(OldColumnName);
        sql.AppendKeyword(" TO ").AppendIdentifier(NewColumnName);
    }
}
