#include "lumbra/sql/KeyMasking.h"

#include "lumbra/core/Identifiers.h"
#include "lumbra/sql/grammar/Scanner.h"
#include "platform/rtl/Text.h"

namespace {

/// Walks over the tokens of a script without keeping them: the text may be a dump of any size.
class TKeyFinder {
public:
    explicit TKeyFinder(QStringView sql) : FSQL(sql), FToken(SQLiteScanner().Scan(sql, 0)) {}

    /// The stretches of the text that are keys, in order.
    std::vector<TSymbol> FindAll()
    {
        while (FToken.Kind != sym::Eof) {
            const int word = Take().Kind;
            if (word == sym::Attach)
                ReadAttach();
            else if (word == sym::Pragma)
                ReadPragma();
        }
        return FKeys;
    }

private:
    TSymbol Take() { return std::exchange(FToken, SQLiteScanner().Scan(FSQL, FToken.End())); }
    bool AtStatementEnd() const { return FToken.Kind == sym::Eof || FToken.Kind == sym::Semicolon; }

    void ReadAttach()
    {
        // The alias may itself be the word "key".
        for (int previous = sym::Attach; !AtStatementEnd(); previous = Take().Kind) {
            if (FToken.Kind == sym::Key && previous != sym::As) {
                Take();
                ReadKey(sym::Semicolon);
                return;
            }
        }
    }

    void ReadPragma()
    {
        TSymbol name = Take();
        if (FToken.Kind == sym::Dot) {
            Take();
            name = Take();
        }
        static const QStringList keyPragmas = {"key", "rekey", "hexkey", "hexrekey", "textkey", "textrekey"};
        if (!keyPragmas.contains(LowerCase(UnquoteIdentifier(name.TextIn(FSQL).toString()))))
            return;
        if (FToken.Kind == sym::OpenParen) {
            Take();
            ReadKey(sym::CloseParen);
            return;
        }
        if (FToken.Kind == sym::Equal || FToken.Kind == sym::EqualEqual)
            Take();
        ReadKey(sym::Semicolon);
    }

    /// All up to the end counts: the key may be an expression, or mistyped.
    void ReadKey(int closer)
    {
        const TSymbol first = FToken;
        TSymbol key{first.Kind, first.Pos, 0};
        while (!AtStatementEnd() && FToken.Kind != closer)
            key.Len = Take().End() - key.Pos;

        const QStringView text = key.TextIn(FSQL);
        const bool isParameter = first.Kind == sym::BindParam && key.Len == first.Len;
        if (!text.isEmpty() && text != u"''" && text != u"\"\"" && !isParameter)
            FKeys.push_back(key);
    }

    QStringView FSQL;
    TSymbol FToken;
    std::vector<TSymbol> FKeys;
};

std::vector<TSymbol> FindKeys(QStringView sql)
{
    // Nearly all statements are ruled out by a search that is far quicker than scanning them.
    return ContainsText(sql, u"key") ? TKeyFinder(sql).FindAll() : std::vector<TSymbol>();
}

} // namespace

bool HoldsKey(QStringView sql)
{
    return !FindKeys(sql).empty();
}

QString ReplaceKeys(const QString& sql, const std::function<QString(const QString& key)>& replace)
{
    const std::vector<TSymbol> keys = FindKeys(sql);
    if (keys.empty())
        return sql;
    QString result;
    qsizetype copied = 0;
    for (const TSymbol& key : keys) {
        result.append(QStringView(sql).sliced(copied, key.Pos - copied)).append(replace(key.TextIn(sql).toString()));
        copied = key.End();
    }
    return result.append(QStringView(sql).sliced(copied));
}

QString MaskKeys(const QString& sql)
{
    return ReplaceKeys(sql, [](const QString&) { return QStringLiteral("'***'"); });
}
