#include "lumbra/schema/items/SQLText.h"

#include "lumbra/core/Identifiers.h"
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

QString CloseLineComment(const QString& sql)
{
    return QStringView(sql).sliced(sql.lastIndexOf(u'\n') + 1).contains(u"--") ? sql + CrLf : sql;
}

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

QString TriggerTargetSchema(const QString& storedSQL)
{
    const TSymbol first = SymbolAfter(storedSQL, FindSymbol(storedSQL, {sym::On}));
    return SymbolAfter(storedSQL, first).Kind == sym::Dot ? UnquoteIdentifier(first.TextIn(storedSQL).toString())
                                                          : QString();
}

QString VirtualTableModule(const QString& storedSQL)
{
    return UnquoteIdentifier(SymbolAfter(storedSQL, FindSymbol(storedSQL, {sym::Using})).TextIn(storedSQL).toString());
}

QString ViewQuery(const QString& storedSQL)
{
    return Trim(QStringView(storedSQL).sliced(FindSymbol(storedSQL, {sym::As}).End()));
}
