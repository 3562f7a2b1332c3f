#include "platform/parsing/Grammar.h"

namespace {

constexpr std::size_t MinErrorDistance = 2;

/// Unwinds the rules. It is no `std::exception`, so that no handler of a rule takes it for a failure.
struct TAbandonParse {};

} // namespace

TCocoRGrammar::TCocoRGrammar(const TCocoRScanner& scanner, int maxDepth) : FScanner(scanner), FMaxDepth(maxDepth) {}

void TCocoRGrammar::SetSource(const QString& source)
{
    FSymbols = FScanner.ScanAll(source);
    FSource = source;
    FLines = {};
    FErrorList.clear();
}

void TCocoRGrammar::Execute()
{
    FErrorList.clear();
    FErrorDistance = MinErrorDistance;
    FNext = 0;
    FCurrent = {};
    try {
        Parse();
    } catch (const TAbandonParse&) {
        Record(NestingTooDeep, NextSymbol(), TCocoErrorType::Syntax);
    }
}

QString TCocoRGrammar::GetListing() const
{
    return GetSuccessful() ? QString() : WriteErrorListing(FSource, FErrorList);
}

QString TCocoRGrammar::ErrorStr(int errorCode, const QString& data) const
{
    if (errorCode == NestingTooDeep)
        return "nested too deeply";
    const QString message = "Error: " + QString::number(errorCode);
    return data.trimmed().isEmpty() ? message : message + " (" + data + ")";
}

TCocoRGrammar::TNesting::TNesting(TCocoRGrammar& grammar) : FGrammar(grammar)
{
    if (grammar.FDepth >= grammar.FMaxDepth)
        throw TAbandonParse();
    ++grammar.FDepth;
}

bool TCocoRGrammar::Expect(int kind)
{
    if (Accept(kind))
        return true;
    SynError(kind);
    return false;
}

void TCocoRGrammar::SynError(int errorCode)
{
    if (FErrorDistance >= MinErrorDistance)
        Record(errorCode, NextSymbol(), TCocoErrorType::Syntax);
    FErrorDistance = 0;
}

void TCocoRGrammar::SemError(int errorCode, const QString& data)
{
    Record(errorCode, FCurrent, TCocoErrorType::Semantic, data);
}

void TCocoRGrammar::Record(int errorCode, const TSymbol& where, TCocoErrorType type, const QString& data)
{
    FLines.MoveTo(FSource, where.Pos);
    FErrorList.append({errorCode, FLines.GetLine(), FLines.GetCol(), type, data, ErrorStr(errorCode, data)});
}
