#include "lumbra/sql/grammar/LenientParse.h"

#include "lumbra/sql/Tokenizer.h"
#include "lumbra/sql/grammar/Scanner.h"

namespace {

constexpr QStringView SlashComment = u"//";

/// Rebuilding may cut a token in two and still parse: x'0A' becomes the column x with the alias '0A'.
bool HasTokensOf(const TSQLiteBaseParser& rebuilt, QStringView sql)
{
    const auto sameText = [&](const TSymbol& a, const TSymbol& b) { return rebuilt.TextOf(a) == b.TextIn(sql); };
    const std::span<const TSymbol> symbols = rebuilt.GetSymbols();
    const std::vector<TSymbol> original = ScanWithoutSlashComments(sql);
    return std::equal(symbols.begin(), symbols.end(), original.begin(), original.end(), sameText);
}

} // namespace

std::unique_ptr<TSQLiteBaseParser> ParseLeniently(const QString& sql)
{
    auto parser = std::make_unique<TSQLiteBaseParser>(sql);
    if (parser->GetSuccessful() || !sql.contains(SlashComment))
        return parser;
    auto rebuilt = std::make_unique<TSQLiteBaseParser>(RebuildSQLFromTokens(sql));
    const bool parses = rebuilt->GetSuccessful() && !rebuilt->GetSQLList().empty();
    return parses && HasTokensOf(*rebuilt, sql) ? std::move(rebuilt) : std::move(parser);
}

std::vector<TSymbol> ScanWithoutSlashComments(QStringView sql)
{
    const auto endsComment = [](QChar c) { return c == u'\t' || c == u'\r' || c == u'\n' || c.isNull(); };
    std::vector<TSymbol> symbols;
    for (TSymbol symbol = SQLiteScanner().Scan(sql, 0); symbol.Kind != sym::Eof;) {
        qsizetype next = symbol.End();
        if (sql.sliced(symbol.Pos).startsWith(SlashComment))
            next = std::find_if(sql.begin() + next, sql.end(), endsComment) - sql.begin();
        else
            symbols.push_back(symbol);
        symbol = SQLiteScanner().Scan(sql, next);
    }
    return symbols;
}
