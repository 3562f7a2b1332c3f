#pragma once

#include "platform/parsing/ErrorListing.h"
#include "platform/parsing/Scanner.h"

#include <QString>

#include <algorithm>
#include <span>
#include <vector>

/// The base of a hand-written recursive-descent parser: the tokens of one text, a cursor over them and the errors.
/// Bad input never raises: the rules record errors and go on. An exception of a rule itself passes through `Execute`.
/// The text is scanned once, by `SetSource`, and may then be parsed any number of times. One thread at a time.
class TCocoRGrammar {
public:
    /// The code of the error that ends a parse whose rules nest deeper than the grammar allows.
    static constexpr int NestingTooDeep = -1;

    virtual ~TCocoRGrammar() = default;

    void SetSource(const QString& source);
    const QString& GetSource() const { return FSource; }
    /// All tokens of the source, wherever the parse stopped; the end of the text is not among them.
    std::span<const TSymbol> GetSymbols() const { return {FSymbols.data(), FSymbols.size() - 1}; }
    QStringView TextOf(const TSymbol& symbol) const { return symbol.TextIn(FSource); }

    /// Forgets the errors of the last parse and runs `Parse` from the first token.
    void Execute();

    bool GetSuccessful() const { return FErrorList.isEmpty(); }
    const QList<TCocoError>& GetErrorList() const { return FErrorList; }
    /// Empty after a successful parse.
    QString GetListing() const;

    /// The message of an error code; an override leaves the codes it doesn't know to this one.
    virtual QString ErrorStr(int errorCode, const QString& data) const;

protected:
    /// The scanner must outlive the parser. `maxDepth` is how many `TNesting` objects may exist at once.
    TCocoRGrammar(const TCocoRScanner& scanner, int maxDepth);

    /// The start rule. The first token is the lookahead already.
    virtual void Parse() = 0;

    /// Every cycle of rules that call each other holds one of these, so that no input can exhaust the stack.
    /// One too many records `NestingTooDeep` and unwinds the rules to `Execute`.
    class TNesting {
    public:
        explicit TNesting(TCocoRGrammar& grammar);
        ~TNesting() { --FGrammar.FDepth; }
        Q_DISABLE_COPY_MOVE(TNesting)

    private:
        TCocoRGrammar& FGrammar;
    };

    /// The token just consumed.
    const TSymbol& CurrentSymbol() const { return FCurrent; }
    QStringView LexString() const { return TextOf(FCurrent); }

    /// The lookahead, or a token `distance` places behind it.
    const TSymbol& NextSymbol(std::size_t distance = 0) const
    {
        return FSymbols[std::min(FNext + distance, FSymbols.size() - 1)];
    }
    int CurrentInputSymbol() const { return FSymbols[FNext].Kind; }
    QStringView LookAheadString() const { return TextOf(FSymbols[FNext]); }
    bool At(int kind) const { return CurrentInputSymbol() == kind; }
    bool At(const TSymbolSet& kinds) const { return kinds.Contains(CurrentInputSymbol()); }

    /// Like `NextSymbol`, but the tokens passed count as read for the error distance.
    const TSymbol& Peek(std::size_t distance = 1)
    {
        FErrorDistance += distance;
        return NextSymbol(distance);
    }

    /// Consumes the lookahead. The end of the text stays the lookahead for good.
    void Get()
    {
        FCurrent = FSymbols[FNext];
        FNext = std::min(FNext + 1, FSymbols.size() - 1);
        ++FErrorDistance;
    }

    /// Consumes the lookahead if it is of that kind, and tells whether it was.
    bool Accept(int kind) { return GetIf(At(kind)); }
    bool Accept(const TSymbolSet& kinds) { return GetIf(At(kinds)); }
    /// Like `Accept`, but another token is a syntax error whose code is the terminal's number.
    bool Expect(int kind);

    /// An error at the lookahead. Dropped when less than two tokens were read since the last: it would be an echo.
    void SynError(int errorCode);
    /// An error in the meaning of the token just consumed. Always recorded.
    void SemError(int errorCode, const QString& data = {});

private:
    bool GetIf(bool wanted)
    {
        if (wanted)
            Get();
        return wanted;
    }
    void Record(int errorCode, const TSymbol& where, TCocoErrorType type, const QString& data = {});

    const TCocoRScanner& FScanner;
    const int FMaxDepth;
    QString FSource;
    std::vector<TSymbol> FSymbols{TSymbol{}};
    std::size_t FNext = 0;
    TSymbol FCurrent;
    int FDepth = 0;
    std::size_t FErrorDistance = 0;
    TLineCounter FLines;
    QList<TCocoError> FErrorList;
};
