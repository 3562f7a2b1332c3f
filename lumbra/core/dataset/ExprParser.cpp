#include "lumbra/core/dataset/ExprParser.h"

#include "lumbra/core/Identifiers.h"
#include "platform/rtl/Text.h"

#include <array>

namespace {

using TOperation = TExprStep::TOperation;

/// The terminals; each one's number is also the code of the error that says it was expected.
enum TTerminal {
    identSym = 1,
    intSym,
    floatSym,
    stringSym,
    equalSym,
    greaterSym,
    lessSym,
    notEqualSym,
    greaterOrEqualSym,
    lessOrEqualSym,
    andSym,
    orSym,
    isSym,
    notSym,
    nullSym,
    likeSym,
    plusSym,
    minusSym,
    betweenSym,
    inSym,
    commaSym,
    starSym,
    slashSym,
    trueSym,
    falseSym,
    openSym,
    closeSym,
    noSym
};

constexpr std::array<QStringView, noSym> TerminalTexts = {
    u"EOF", u"ident", u"int", u"float", u"string", u"=",     u">",    u"<", u"<>", u">=",
    u"<=",  u"AND",   u"OR",  u"IS",    u"NOT",    u"NULL",  u"LIKE", u"+", u"-",  u"BETWEEN",
    u"IN",  u",",     u"*",   u"/",     u"TRUE",   u"FALSE", u"(",    u")"};

constexpr int InvalidFactor = 29;
constexpr int InvalidTerm = 30;
constexpr int InvalidNumber = 201;
constexpr int DeepestNesting = 200;

constexpr TSymbolSet FactorStarts = {identSym, intSym, floatSym, stringSym, nullSym, trueSym, falseSym, openSym};

constexpr std::pair<TTerminal, TOperation> BinaryOperators[] = {
    {equalSym, TOperation::Equal},
    {greaterSym, TOperation::Greater},
    {lessSym, TOperation::Less},
    {notEqualSym, TOperation::NotEqual},
    {greaterOrEqualSym, TOperation::GreaterOrEqual},
    {lessOrEqualSym, TOperation::LessOrEqual},
    {andSym, TOperation::And},
    {orSym, TOperation::Or},
    {likeSym, TOperation::Like},
    {plusSym, TOperation::Add},
    {minusSym, TOperation::Subtract},
};

/// How tightly an operator binds in SQL.
enum class TPrecedence { Or, And, Comparison, Sum };

TPrecedence PrecedenceOf(TOperation operation)
{
    switch (operation) {
    case TOperation::Or: return TPrecedence::Or;
    case TOperation::And: return TPrecedence::And;
    case TOperation::Add:
    case TOperation::Subtract: return TPrecedence::Sum;
    default: return TPrecedence::Comparison;
    }
}

class TDLExprScanner final : public TCocoRScanner {
public:
    TSymbol Scan(QStringView source, qsizetype from) const override
    {
        while (from < source.size() && source[from] == u' ')
            ++from;
        TSymbol symbol = from < source.size() ? ScanFirst(source.sliced(from)) : TSymbol{};
        symbol.Pos = from;
        return symbol;
    }

private:
    static TSymbol ScanFirst(QStringView text)
    {
        const char16_t first = text[0].unicode();
        if (first == u'\'')
            return ScanQuoted(text, stringSym);
        if (first == u'"' || first == u'[')
            return ScanQuoted(text, identSym);
        if (IsDigitAt(text, first == u'.' ? 1 : 0))
            return ScanNumber(text);
        if (IsWordCharacter(first)) {
            const qsizetype length = std::find_if_not(text.begin(), text.end(), IsWordCharacter) - text.begin();
            return {FindTerminal(text.first(length)).value_or(identSym), 0, length};
        }
        if (const auto pair = FindTerminal(text.left(2)))
            return {*pair, 0, text.left(2).size()};
        return {FindTerminal(text.first(1)).value_or(noSym), 0, 1};
    }

    static TSymbol ScanQuoted(QStringView text, TTerminal kind)
    {
        const auto size = QuotedSize(text);
        return {size ? kind : noSym, 0, size.value_or(text.size())};
    }

    static TSymbol ScanNumber(QStringView text)
    {
        const qsizetype wholeEnd = SkipDigits(text, 0);
        qsizetype end = text.sliced(wholeEnd).startsWith(u'.') ? SkipDigits(text, wholeEnd + 1) : wholeEnd;
        if (text.sliced(end).startsWith(u'E', Qt::CaseInsensitive)) {
            const QStringView exponent = text.sliced(end + 1);
            const qsizetype digits = end + (exponent.startsWith(u'+') || exponent.startsWith(u'-') ? 2 : 1);
            if (IsDigitAt(text, digits))
                end = SkipDigits(text, digits);
        }
        return {end == wholeEnd ? intSym : floatSym, 0, end};
    }

    static std::optional<int> FindTerminal(QStringView text)
    {
        for (int kind = equalSym; kind < noSym; ++kind) {
            if (SameText(TerminalTexts[kind], text))
                return kind;
        }
        return std::nullopt;
    }

    static bool IsWordCharacter(QChar c) { return c > u' ' && !QStringView(u"\"'%&()*+,-./:;<=>?|").contains(c); }

    static bool IsDigitAt(QStringView text, qsizetype index)
    {
        return index < text.size() && IsAsciiDigit(text[index].unicode());
    }

    static qsizetype SkipDigits(QStringView text, qsizetype index)
    {
        while (IsDigitAt(text, index))
            ++index;
        return index;
    }
};

constexpr TDLExprScanner Scanner;

template <class Number>
QVariant ValueOrNull(std::optional<Number> number)
{
    return number ? QVariant(*number) : QVariant();
}

} // namespace

TDLExprParser::TDLExprParser() : TCocoRGrammar(Scanner, DeepestNesting) {}

QString TDLExprParser::ErrorStr(int errorCode, const QString& data) const
{
    if (errorCode >= EndOfText && errorCode < noSym) {
        const QString text = TerminalTexts[errorCode].toString();
        return (errorCode >= equalSym ? QuotedStr(text, u'"') : text) + " expected";
    }
    switch (errorCode) {
    case noSym: return "not expected";
    case InvalidFactor: return "invalid Factor";
    case InvalidTerm: return "invalid Term";
    default: return TCocoRGrammar::ErrorStr(errorCode, data);
    }
}

void TDLExprParser::Parse()
{
    FSteps.clear();
    FGroupsLikeSQL = true;
    Expression();
    // Passing over the rest would select other rows than the text asks for.
    Expect(EndOfText);
}

void TDLExprParser::Expression()
{
    const TNesting nesting(*this);
    Term();
    for (TPrecedence previous = TPrecedence::Sum; Operation();) {
        const TPrecedence current = PrecedenceOf(FSteps.back().Operation);
        FGroupsLikeSQL &= current <= std::exchange(previous, current);
    }
}

bool TDLExprParser::Operation()
{
    for (const auto& [terminal, operation] : BinaryOperators) {
        if (Accept(terminal)) {
            Term();
            Emit(operation);
            return true;
        }
    }
    if (Accept(isSym)) {
        Emit(TOperation::IsNull);
        if (Accept(notSym))
            Emit(TOperation::Not);
        Expect(nullSym);
    } else if (Accept(notSym)) {
        Expect(likeSym);
        Term();
        Emit(TOperation::Like);
        Emit(TOperation::Not);
    } else if (Accept(betweenSym)) {
        Term();
        Expect(andSym);
        Term();
        Emit(TOperation::Between);
    } else if (Accept(inSym)) {
        int candidates = 0;
        do {
            Term();
            ++candidates;
        } while (Accept(commaSym));
        Emit(TOperation::In, candidates);
    } else {
        return false;
    }
    return true;
}

void TDLExprParser::Term()
{
    if (At(FactorStarts)) {
        Factor();
        while (Accept({starSym, slashSym})) {
            const int sign = CurrentSymbol().Kind;
            Factor();
            Emit(sign == starSym ? TOperation::Multiply : TOperation::Divide);
        }
    } else if (Accept({notSym, plusSym, minusSym})) {
        const int sign = CurrentSymbol().Kind;
        Factor();
        if (sign != plusSym)
            Emit(sign == notSym ? TOperation::Not : TOperation::Negate);
    } else {
        SynError(InvalidTerm);
    }
}

void TDLExprParser::Factor()
{
    if (!Accept(FactorStarts))
        return SynError(InvalidFactor);
    const QStringView text = LexString();
    switch (CurrentSymbol().Kind) {
    case identSym: return FSteps.push_back({.Operation = TOperation::Identifier, .Identifier = text.toString()});
    case intSym: return Number(ValueOrNull(TryStrToInt64(text)));
    case floatSym: return Number(ValueOrNull(TryStrToFloat(text)));
    case stringSym: return Emit(TOperation::Constant, text.sliced(1).chopped(1).toString().replace("''", "'"));
    case nullSym: return Emit(TOperation::Constant);
    case trueSym: return Emit(TOperation::Constant, true);
    case falseSym: return Emit(TOperation::Constant, false);
    default: Expression(); Expect(closeSym);
    }
}

void TDLExprParser::Number(const QVariant& value)
{
    if (!value.isValid())
        SemError(InvalidNumber, LexString().toString());
    Emit(TOperation::Constant, value);
}

void TDLExprParser::Emit(TOperation operation, const QVariant& argument)
{
    FSteps.push_back({operation, argument});
}
