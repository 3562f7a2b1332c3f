// The routines of Parser.h that make one SQL text of another.

#include "lumbra/sql/Parser.h"

#include "lumbra/core/Identifiers.h"
#include "lumbra/sql/grammar/LenientParse.h"
#include "platform/rtl/Exceptions.h"
#include "platform/rtl/Text.h"

namespace {

/// The comments of a text, handed out from front to back. Those between two tokens stay together, as written.
class TCommentReader {
public:
    /// Comments inside the `verbatim` stretches are passed over: they are written back with those.
    TCommentReader(QStringView sql, std::span<const TSymbol> verbatim)
        : FSQL(sql), FTokens(ScanWithoutSlashComments(sql)), FVerbatim(verbatim)
    {}

    /// Those not taken yet that stand before the token with that index, or before the end for the number of tokens.
    QStringList TakeBefore(std::size_t token)
    {
        QStringList comments;
        for (; FNextGap <= token; ++FNextGap) {
            const qsizetype start = FNextGap == 0 ? 0 : FTokens[FNextGap - 1].End();
            const qsizetype end = FNextGap < FTokens.size() ? FTokens[FNextGap].Pos : FSQL.size();
            const QStringView gap = FSQL.sliced(start, end - start);
            if ((gap.contains(u'-') || gap.contains(u'/')) && !IsVerbatim(start))
                comments += Trim(gap);
        }
        return comments;
    }

    QStringList TakeRest() { return TakeBefore(FTokens.size()); }

    /// A block comment that is never closed would swallow whatever is put behind it.
    bool EndsInOpenComment() const
    {
        const QStringView gap = FSQL.sliced(FTokens.back().End());
        const qsizetype opener = gap.lastIndexOf(u"/*");
        return opener >= 0 && gap.indexOf(u"*/", opener + 2) < 0;
    }

private:
    bool IsVerbatim(qsizetype position) const
    {
        const auto endsBefore = [position](const TSymbol& stretch) { return stretch.End() <= position; };
        const auto stretch = std::partition_point(FVerbatim.begin(), FVerbatim.end(), endsBefore);
        return stretch != FVerbatim.end() && stretch->Pos <= position;
    }

    QStringView FSQL;
    std::vector<TSymbol> FTokens;
    std::span<const TSymbol> FVerbatim;
    std::size_t FNextGap = 0;
};

void AppendComments(QString& script, const QStringList& comments)
{
    for (const QString& comment : comments)
        script += comment + CrLf;
}

std::size_t IndexOfSymbolAt(std::span<const TSymbol> symbols, qsizetype position)
{
    const auto isBefore = [position](const TSymbol& symbol) { return symbol.Pos < position; };
    return std::partition_point(symbols.begin(), symbols.end(), isBefore) - symbols.begin();
}

/// A field may have the name of a keyword, like `action`; a string in a filter is never a field.
bool CanBeField(const TSQLiteBaseParser& parser, const TSymbol& symbol)
{
    return symbol.Kind != sym::StringLiteral && parser.IsName(symbol);
}

/// The operator that tests for NULL in place of a comparison with it; empty for any other token.
QStringView NullTestFor(int comparison)
{
    return comparison == sym::Equal ? u"IS" : comparison == sym::LessGreater ? u"IS NOT" : QStringView();
}

} // namespace

QString FormatSQL(const QString& sql)
{
    const std::unique_ptr<TSQLiteBaseParser> parser = ParseLeniently(sql);
    if (!parser->GetSuccessful())
        throw Exception(parser->GetErrorMessage());

    const std::span<const TSymbol> symbols = parser->GetSymbols();
    // A text that had to be rebuilt has lost all its comments, also those inside a module's arguments.
    const bool wasRebuilt = parser->GetSource() != sql;
    TCommentReader reader(sql, wasRebuilt ? std::span<const TSymbol>() : parser->GetVerbatimStretches());
    QString script;
    auto statementEnd = parser->GetStatementEnds().begin();
    for (const auto& statement : parser->GetSQLList()) {
        std::size_t end = IndexOfSymbolAt(symbols, *statementEnd++);
        if (end == symbols.size() && reader.EndsInOpenComment())
            --end;
        AppendComments(script, reader.TakeBefore(end));
        script += statement->GetText() + u';' + CrLf + CrLf;
    }
    AppendComments(script, reader.TakeRest());
    return script;
}

QString TSQLiteParser::PostProcessBuilderOutput() const
{
    if (GetSQLCommand() != scSelect)
        return FormatSQL(FSQL);

    const std::span<const TSymbol> symbols = Parsed().GetSymbols();
    const auto isQualifier = [&](std::size_t index) {
        return index + 2 < symbols.size() && Parsed().IsName(symbols[index]) && symbols[index + 1].Kind == sym::Dot;
    };
    QString sql = GetPreprocessedSQL();
    // From the back, so that the positions still to come stay valid.
    bool qualifiesStar = false;
    for (std::size_t i = symbols.size(); i-- > 0;) {
        if (!isQualifier(i))
            continue;
        if (qualifiesStar && isQualifier(i + 2))
            sql.remove(symbols[i].Pos, symbols[i + 2].Pos - symbols[i].Pos);
        else
            qualifiesStar = symbols[i + 2].Kind == sym::Star;
    }
    return FormatSQL(sql == GetPreprocessedSQL() ? FSQL : sql);
}

QString AddStatementTerminator(const QString& sql)
{
    return sql.endsWith(u';') ? sql : sql + u';';
}

QString ConvertFilterToSQL(const QString& filter, const QStringList& excludedNames)
{
    const QString prefix = "select * from mytable where ";
    const std::unique_ptr<TSQLiteBaseParser> parser = ParseLeniently(prefix + filter);
    const QStringView sql = parser->GetSource();
    const std::span<const TSymbol> symbols = parser->GetSymbols();

    QString condition;
    qsizetype copied = prefix.size();
    for (std::size_t i = IndexOfSymbolAt(symbols, copied); i < symbols.size(); ++i) {
        const TSymbol& symbol = symbols[i];
        if (CanBeField(*parser, symbol) && ContainsQualifiedName(excludedNames, parser->TextOf(symbol).toString()))
            return {};
        const QStringView nullTest = NullTestFor(symbol.Kind);
        if (nullTest.isEmpty() || i + 1 == symbols.size() || symbols[i + 1].Kind != sym::Null)
            continue;
        // Unlike the sign that it replaces, the word needs blanks around it.
        condition.append(sql.sliced(copied, symbol.Pos - copied)).append(symbols[i - 1].End() == symbol.Pos ? " " : "");
        condition.append(nullTest).append(symbol.End() == symbols[i + 1].Pos ? " " : "");
        copied = symbol.End();
    }
    return condition.append(sql.mid(copied));
}
