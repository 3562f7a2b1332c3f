#include "lumbra/schema/items/SQLText.h"

#include "lumbra/core/Identifiers.h"
#include "lumbra/schema/items/Identifier.h"
#include "lumbra/sql/SQLBuilder.h"
#include "lumbra/sql/grammar/Scanner.h"

namespace {

TSymbol SymbolAfter(const QString& sql, const TSymbol& symbol)
{
    return SQLiteScanner().Scan(sql, symbol.End());
}

/// The end of the text when there is none.
TSymbol FindSymbol(const QString& sql, TSymbolSet kinds)
{
    TSymbol symbol = SQLiteScanner().Scan(sql, 0);
    while (symbol.Kind != sym::Eof && !kinds.Contains(symbol.Kind))
        symbol = SymbolAfter(sql, symbol);
    return symbol;
}

TSymbol CreatedName(const QString& storedSQL)
{
    return SymbolAfter(storedSQL, FindSymbol(storedSQL, {sym::Table, sym::Index, sym::Trigger, sym::View}));
}

} // namespace

QString ScriptLine(const QString& sql)
{
    return CloseLineComment(sql) + u';' + CrLf;
}

QString ReplaceColumnNames(const QString& expression,
                           const std::function<std::optional<QString>(const QString& name)>& replace)
{
    constexpr TSymbolSet BeforeOtherNames = {sym::Collate, sym::As};
    constexpr TSymbolSet AfterOtherNames = {sym::OpenParen, sym::Dot};
    QString result;
    qsizetype copied = 0;
    TSymbol before;
    for (TSymbol symbol = SQLiteScanner().Scan(expression, 0); symbol.Kind != sym::Eof;) {
        const TSymbol after = SymbolAfter(expression, symbol);
        if (symbol.Kind == sym::Ident && !BeforeOtherNames.Contains(before.Kind) &&
            !AfterOtherNames.Contains(after.Kind)) {
            if (const std::optional<QString> text = replace(UnquoteIdentifier(symbol.TextIn(expression).toString()))) {
                result += expression.sliced(copied, symbol.Pos - copied) + *text;
                copied = symbol.End();
            }
        }
        before = std::exchange(symbol, after);
    }
    return result + expression.sliced(copied);
}

QString WithoutTerminator(const QString& sql)
{
    const TSymbol terminator = FindSymbol(sql, {sym::Semicolon});
    const bool isLast = terminator.Kind == sym::Semicolon && SymbolAfter(sql, terminator).Kind == sym::Eof;
    return Trim(isLast ? sql.first(terminator.Pos) : sql);
}

bool SelectsStar(const QString& sql)
{
    constexpr TSymbolSet BeforeColumn = {sym::Select, sym::Distinct, sym::All, sym::Comma, sym::Dot};
    const auto symbols = SQLiteScanner().ScanAll(sql);
    return std::ranges::adjacent_find(symbols, [&](const TSymbol& before, const TSymbol& symbol) {
               return symbol.Kind == sym::Star && BeforeColumn.Contains(before.Kind);
           }) != symbols.end();
}

bool HasNumberedTerm(const QString& sql)
{
    // For each open parenthesis, whether the terms of an ORDER BY or GROUP BY have begun in it.
    QList<bool> inTerms{false};
    bool beginsTerm = false;
    for (const TSymbol& symbol : SQLiteScanner().ScanAll(sql)) {
        if (symbol.Kind == sym::IntegerLiteral && beginsTerm)
            return true;
        if (symbol.Kind == sym::OpenParen)
            inTerms.append(false);
        else if (symbol.Kind == sym::CloseParen && inTerms.size() > 1)
            inTerms.removeLast();
        else if (TSymbolSet{sym::By, sym::Limit, sym::Select, sym::Semicolon}.Contains(symbol.Kind))
            inTerms.last() = symbol.Kind == sym::By;
        // To SQLite, (1) and +1 are numbers of columns too.
        if (symbol.Kind != sym::OpenParen && symbol.Kind != sym::Plus)
            beginsTerm = inTerms.last() && (symbol.Kind == sym::By || symbol.Kind == sym::Comma);
    }
    return false;
}

QString JoinLines(const QString& sql)
{
    QString result;
    qsizetype copied = 0;
    for (TSymbol symbol = SQLiteScanner().Scan(sql, 0); symbol.Kind != sym::Eof; symbol = SymbolAfter(sql, symbol)) {
        const QString gap = sql.sliced(copied, symbol.Pos - copied);
        result += gap.contains(u'\n') || gap.contains(u'\r') ? " " : gap;
        result += symbol.TextIn(sql);
        copied = symbol.End();
    }
    return result;
}

QString WithCreatedName(const QString& storedSQL, const QString& name)
{
    const TSymbol created = CreatedName(storedSQL);
    return QString(storedSQL).replace(created.Pos, created.Len, name);
}

QString InSchema(const QString& storedSQL, const QString& schema)
{
    return QString(storedSQL).insert(CreatedName(storedSQL).Pos, QuoteName(schema) + u'.');
}

QString TriggerInSchema(const QString& storedSQL, const QString& schema)
{
    const QString target = TriggerTargetSchema(storedSQL);
    if (target.isEmpty() || SameText(target, schema) || IsTempSchema(schema))
        return InSchema(storedSQL, schema);
    const TSymbol first = SymbolAfter(storedSQL, FindSymbol(storedSQL, {sym::On}));
    return InSchema(QString(storedSQL).remove(first.Pos, SymbolAfter(storedSQL, first).End() - first.Pos), schema);
}

QString TriggerTargetSchema(const QString& storedSQL)
{
    const TSymbol first = SymbolAfter(storedSQL, FindSymbol(storedSQL, {sym::On}));
    return SymbolAfter(storedSQL, first).Kind == sym::Dot ? UnquoteIdentifier(first.TextIn(storedSQL).toString())
                                                          : QString();
}

QString TriggerEvent(const QString& storedSQL)
{
    return UpperCase(FindSymbol(storedSQL, {sym::Insert, sym::Delete, sym::Update}).TextIn(storedSQL).toString());
}

QString VirtualTableModule(const QString& storedSQL)
{
    return UnquoteIdentifier(SymbolAfter(storedSQL, FindSymbol(storedSQL, {sym::Using})).TextIn(storedSQL).toString());
}

QString ViewQuery(const QString& storedSQL)
{
    return Trim(QStringView(storedSQL).sliced(FindSymbol(storedSQL, {sym::As}).End()));
}
