#include "lumbra/core/dataset/Expr.h"

#include "lumbra/core/dataset/Like.h"
#include "platform/rtl/Localize.h"
#include "platform/rtl/Text.h"
#include "platform/rtl/Variants.h"

#include <QVarLengthArray>

namespace {

using TOperation = TExprStep::TOperation;

qsizetype OperandCount(const TExprStep& step)
{
    switch (step.Operation) {
    case TOperation::Constant:
    case TOperation::Identifier: return 0;
    case TOperation::Not:
    case TOperation::Negate:
    case TOperation::IsNull: return 1;
    case TOperation::Between: return 3;
    case TOperation::In: return 1 + step.Argument.toInt();
    default: return 2;
    }
}

bool Holds(TOperation comparison, std::partial_ordering order)
{
    switch (comparison) {
    case TOperation::Equal: return order == 0;
    case TOperation::NotEqual: return order != 0;
    case TOperation::Greater: return order > 0;
    case TOperation::Less: return order < 0;
    case TOperation::GreaterOrEqual: return order >= 0;
    default: return order <= 0;
    }
}

/// A moment that was stored as a Julian day lies some microseconds beside the text that it is shown as.
qint64 ToMilliseconds(TDateTime value)
{
    constexpr double BeyondEveryDate = 1e9;
    return qRound64(std::clamp<double>(value, -BeyondEveryDate, BeyondEveryDate) * double(MSecsPerDay));
}

bool IsBoolean(const QVariant& value, bool expected)
{
    return VarType(value) == TVarType::Boolean && value.toBool() == expected;
}

/// False decides, even beside Null.
QVariant And(const QVariant& a, const QVariant& b)
{
    const QVariant result = VarAnd(a, b);
    return VarIsNull(result) && (IsBoolean(a, false) || IsBoolean(b, false)) ? QVariant(false) : result;
}

/// True decides, even beside Null.
QVariant Or(const QVariant& a, const QVariant& b)
{
    const QVariant result = VarOr(a, b);
    return VarIsNull(result) && (IsBoolean(a, true) || IsBoolean(b, true)) ? QVariant(true) : result;
}

} // namespace

void TDLExpr::SetExpression(const QString& text)
{
    if (text == GetExpression())
        return;
    FParser.SetSource(text);
    FParser.Execute();
    FKnownMoments.clear();
}

void TDLExpr::SetDateFormat(const QString& format)
{
    FDateFormat = format;
    FKnownMoments.clear();
}

QStringList TDLExpr::GetIdentifiers() const
{
    QStringList identifiers;
    for (const TExprStep& step : FParser.GetSteps())
        if (step.Operation == TOperation::Identifier)
            identifiers.append(step.Identifier);
    return identifiers;
}

qint64 TDLExpr::MillisecondsOf(const QVariant& moment) const
{
    constexpr qsizetype MostKnownMoments = 8;
    if (VarType(moment) != TVarType::String)
        return ToMilliseconds(VarToDateTime(moment));
    const QString text = VarToStr(moment);
    for (const auto& [known, milliseconds] : std::as_const(FKnownMoments))
        if (known == text)
            return milliseconds;
    const qint64 milliseconds = ToMilliseconds(StrToDateTime(WithStandardTime(text), FDateFormat));
    if (FKnownMoments.size() < MostKnownMoments)
        FKnownMoments.append({text, milliseconds});
    return milliseconds;
}

void TDLExpr::CheckSyntax() const
{
    if (GetSuccessful() || GetExpression().isEmpty())
        return;
    const TCocoError& error = GetErrorList().first();
    throw EDatabaseError(Localize("Invalid filter \"%s\": %s at column %d", GetExpression(), error.Message, error.Col));
}

void TDLExpr::CheckGrouping() const
{
    if (!FParser.GroupsLikeSQL())
        throw EDatabaseError(
            Localize("Invalid filter \"%s\": parentheses must say which operator applies first", GetExpression()));
}

QVariant TDLExpr::Execute() const
{
    CheckSyntax();
    QVarLengthArray<QVariant, 8> stack;
    // A range names its field twice, and reading a date from its text costs more than all the rest.
    const QString* lastIdentifier = nullptr;
    QVariant lastValue;
    for (const TExprStep& step : FParser.GetSteps()) {
        if (step.Operation == TOperation::Identifier) {
            if (!lastIdentifier || *lastIdentifier != step.Identifier)
                lastValue = Apply(step, {});
            lastIdentifier = &step.Identifier;
            stack.append(lastValue);
            continue;
        }
        if (step.Operation == TOperation::Constant) {
            stack.append(step.Argument);
            continue;
        }
        const qsizetype first = stack.size() - OperandCount(step);
        QVariant result = Apply(step, {stack.begin() + first, stack.end()});
        while (stack.size() > first + 1)
            stack.removeLast();
        stack.last().swap(result);
    }
    return stack.isEmpty() ? QVariant() : std::move(stack.last());
}

QVariant TDLExpr::Apply(const TExprStep& step, std::span<const QVariant> operands) const
{
    switch (step.Operation) {
    case TOperation::Identifier: {
        QVariant value;
        OnGetIdentifier(step.Identifier, value);
        return value;
    }
    case TOperation::Not: return VarNot(operands[0]);
    case TOperation::Negate: return VarNegate(operands[0]);
    case TOperation::IsNull: return VarIsNull(operands[0]);
    case TOperation::And: return And(operands[0], operands[1]);
    case TOperation::Or: return Or(operands[0], operands[1]);
    case TOperation::Like: return DoLike(operands[0], operands[1]);
    case TOperation::Add: return VarAdd(operands[0], operands[1]);
    case TOperation::Subtract: return VarSubtract(operands[0], operands[1]);
    case TOperation::Multiply: return VarMultiply(operands[0], operands[1]);
    case TOperation::Divide: return VarDivide(operands[0], operands[1]);
    case TOperation::Between:
        return And(CompareValues(TOperation::GreaterOrEqual, operands[0], operands[1]),
                   CompareValues(TOperation::LessOrEqual, operands[0], operands[2]));
    case TOperation::In:
        return std::any_of(operands.begin() + 1, operands.end(), [&](const QVariant& candidate) {
            return CompareValues(TOperation::Equal, operands[0], candidate).toBool();
        });
    default: return Compare(step.Operation, operands[0], operands[1]);
    }
}

QVariant TDLExpr::Compare(TOperation operation, const QVariant& a, const QVariant& b) const
{
    const TVarType typeA = VarType(a);
    const TVarType typeB = VarType(b);
    if ((typeA == TVarType::DateTime && typeB == TVarType::String) ||
        (typeA == TVarType::String && typeB == TVarType::DateTime))
        return Holds(operation, MillisecondsOf(a) <=> MillisecondsOf(b));
    return CompareValues(operation, a, b);
}

QVariant TDLExpr::CompareValues(TOperation operation, const QVariant& a, const QVariant& b) const
{
    if (FCaseInsensitive && VarType(a) == TVarType::String && VarType(b) == TVarType::String)
        return Holds(operation, CompareText(a.toString(), b.toString()) <=> 0);
    if (operation == TOperation::Equal || operation == TOperation::NotEqual)
        return VarSameValue(a, b) == (operation == TOperation::Equal);
    return VarIsNull(a) || VarIsNull(b) ? QVariant() : Holds(operation, VarCompare(a, b));
}

bool TDLExpr::DoLike(const QVariant& subject, const QVariant& pattern) const
{
    if (VarIsNull(subject))
        return false;
    if (!OnCustomLike)
        return MatchLikePattern(VarToStr(subject), VarToStr(pattern));
    bool matches = false;
    OnCustomLike(subject, pattern, matches);
    return matches;
}

void TDLExpr::SetDecimalSeparator(QChar value)
{
    FDecimalSeparator = value;
    FKnownMoments.clear();
}

void TDLExpr::SetTimeFormat(const QString& format)
{
    FKnownMoments.clear();
    FTimeFormat = format;
    const auto separator = std::ranges::find_if(format, [](QChar c) { return c < u'a' || c > u'z'; });
    if (separator != format.end())
        FTimeSeparator = *separator;
}

/// The date in front is left alone, because it may use the same signs.
QString TDLExpr::WithStandardTime(const QString& text) const
{
    if ((FTimeSeparator == u':' && FDecimalSeparator == u'.') || TryStrToDateTime(text, FDateFormat))
        return text;
    QString standard = text;
    int separators = 0;
    for (qsizetype at = std::max(text.lastIndexOf(u' '), text.lastIndexOf(u'T')) + 1; at < text.size(); ++at) {
        if (text[at] == (separators < 2 ? FTimeSeparator : FDecimalSeparator))
            standard[at] = separators++ < 2 ? u':' : u'.';
    }
    return standard;
}
