#include "lumbra/shell/sql/DotCommands.h"

#include "lumbra/core/Identifiers.h"
#include "lumbra/shell/common/TypedValues.h"
#include "lumbra/sql/Splitter.h"
#include "lumbra/sql/Tokenizer.h"
#include "lumbra/sqlite/statements/StatementInfo.h"
#include "platform/data/Params.h"
#include "platform/rtl/Exceptions.h"
#include "platform/rtl/Localize.h"
#include "platform/rtl/Text.h"

namespace {

using enum TTokenType;

bool IsLineBreak(QChar c)
{
    return c == u'\n' || c == u'\r';
}

bool BeginsLine(QStringView text, qsizetype at)
{
    while (at > 0 && text[at - 1] <= u' ' && !IsLineBreak(text[at - 1]))
        --at;
    return at == 0 || IsLineBreak(text[at - 1]);
}

/// Walks over whole quotes and comments up to `target`; beyond it when it lies inside one.
qsizetype SkipTo(QStringView text, qsizetype at, qsizetype target)
{
    while (at < target) {
        const QStringView rest = text.sliced(at);
        at += IsOpeningQuote(rest[0].unicode()) ? QuotedSize(rest).value_or(rest.size())
                                                : std::max<qsizetype>(CommentSize(rest), 1);
    }
    return at;
}

/// The text's size when there is none. Most scripts have no line that begins with a dot, and are never walked.
qsizetype FindDotCommand(QStringView text)
{
    qsizetype outside = 0;
    for (qsizetype dot = text.indexOf(u'.'); dot >= 0; dot = text.indexOf(u'.', std::max(dot + 1, outside))) {
        if (BeginsLine(text, dot) && (outside = SkipTo(text, outside, dot)) == dot)
            return dot;
    }
    return text.size();
}

void AddEntry(QList<QStringView>& entries, QStringView entry)
{
    if (HoldsStatement(entry))
        entries.append(entry.trimmed());
}

/// Written with "." like all numbers in SQL. A double would round whole numbers beyond 2^53.
QVariant NumberValue(const QString& text)
{
    constexpr qint64 LargestExact = qint64(1) << 53;
    if (const auto whole = TryStrToInt64(text); whole && (*whole > LargestExact || *whole < -LargestExact))
        return *whole;
    if (const std::optional<double> number = TryStrToFloat(text))
        return *number;
    throw EConvertError(Localize("'%s' is not a valid floating point value", text));
}

/// The tokenizer cuts a signed fraction at its point.
void JoinSignedNumber(QStringView entry, QList<TToken>& tokens, qsizetype index)
{
    if (index >= tokens.size())
        return;
    const qsizetype start = tokens[index].StartPos - 1;
    const QStringView text = entry.sliced(start, tokens.last().StartPos - 1 + tokens.last().Size - start);
    if (!TryStrToFloat(text))
        return;
    tokens.resize(index + 1);
    tokens[index].TokenType = ttNumber;
    tokens[index].Value = text.toString();
}

void SetParam(const QList<TToken>& tokens, TParams& params)
{
    const TToken& name = tokens[3];
    const TToken& value = tokens[5];
    const bool isValue = value.TokenType == ttLiteral || value.TokenType == ttNumber || SameText(value.Value, "NULL");
    if (!SameText(tokens[1].Value, "SET") || !SameText(tokens[2].Value, "PARAM") || name.TokenType != ttParam ||
        tokens[4].Value != u"=" || !isValue)
        return;
    TParam* known = params.FindParam(name.Value);
    (known ? *known : params.Add(name.Value))
        .SetValue(value.TokenType == ttNumber ? NumberValue(value.Value) : TextToVariant(value.Value));
}

} // namespace

QList<QStringView> SplitScript(QStringView script)
{
    QList<QStringView> entries;
    while (!script.isEmpty()) {
        const qsizetype dot = FindDotCommand(script);
        QStringView sql = script.first(dot);
        while (const auto size = ClosedStatementSize(sql))
            AddEntry(entries, std::exchange(sql, sql.sliced(*size)).first(*size));
        AddEntry(entries, sql);

        const auto lineEnd = std::find_if(script.begin() + dot, script.end(), IsLineBreak);
        AddEntry(entries, {script.begin() + dot, lineEnd});
        script = {lineEnd, script.end()};
    }
    return entries;
}

bool IsSQLStatement(QStringView entry)
{
    const auto decides = [](QChar c) { return IsAsciiLetter(c.unicode()) || QStringView(u"._*-/").contains(c); };
    const auto first = std::ranges::find_if(entry, decides);
    return first == entry.end() || *first != u'.';
}

void ExecuteDotCommand(QStringView entry, TParams& params)
{
    constexpr int ResetTokens = 3;
    constexpr int SetTokens = 6;
    QList<TToken> tokens = Tokenize(entry);
    if (!tokens.isEmpty() && tokens.last().TokenType == ttSemicolon)
        tokens.removeLast();
    JoinSignedNumber(entry, tokens, SetTokens - 1);

    const bool hasDot = tokens.value(0).TokenType == ttDot;
    if (hasDot && tokens.size() == SetTokens)
        SetParam(tokens, params);
    else if (hasDot && tokens.size() == ResetTokens && SameText(tokens[1].Value, "RESET") &&
             SameText(tokens[2].Value, "PARAMS"))
        params.Clear();
    else
        throw Exception(Localize("Extended syntax error"));
}
