#include "lumbra/sql/grammar/BaseParser.h"

namespace {

constexpr TSymbolSet Constants = {sym::Null, sym::TrueWord, sym::FalseWord};
constexpr TSymbolSet CurrentMoments = {sym::CurrentTime, sym::CurrentDate, sym::CurrentTimestamp};
constexpr TSymbolSet Signs = {sym::Plus, sym::Minus, sym::Tilde};
constexpr TSymbolSet Connectives = {sym::And, sym::Or};
constexpr TSymbolSet Matchers = {sym::Like, sym::Glob, sym::Regexp, sym::Match};
constexpr TSymbolSet NullTests = {sym::IsNull, sym::NotNull};
constexpr TSymbolSet NegatableOperators = Constants | Matchers | TSymbolSet{sym::Not, sym::Between, sym::In};
constexpr TSymbolSet InfixSigns = {sym::Plus,       sym::Minus,     sym::Star,       sym::Slash,        sym::Percent,
                                   sym::Concat,     sym::Ampersand, sym::Bar,        sym::ShiftLeft,    sym::ShiftRight,
                                   sym::Less,       sym::LessEqual, sym::Greater,    sym::GreaterEqual, sym::Equal,
                                   sym::EqualEqual, sym::BangEqual, sym::LessGreater};
constexpr TSymbolSet Operators =
    Connectives | NullTests | NegatableOperators | InfixSigns | TSymbolSet{sym::Is, sym::Collate, sym::Escape};

/// Tokens that could be names but are never a column or a function.
constexpr TSymbolSet NoColumns = Constants | TSymbolSet{sym::StringLiteral, sym::BindParam, sym::All,    sym::Cast,
                                                        sym::Case,          sym::Distinct,  sym::Exists, sym::Raise};

TExpr& AddNested(TExpr& expr)
{
    return static_cast<TExpr&>(*expr.Items.emplace_back(std::make_unique<TExpr>()));
}

} // namespace

/// Each operand goes into an expression nested in that of the operand before it. A loop does that, so only
/// parentheses and the like count as nesting: a generated condition may have thousands of terms.
std::unique_ptr<TExpr> TSQLiteBaseParser::ExprUpTo(TExprEnd end)
{
    const TNesting nesting(*this);
    auto whole = std::make_unique<TExpr>();
    std::vector<TExpr*> awaitingEscape;
    TExpr* current = whole.get();
    Operand(*current);
    while (At(Operators)) {
        TOperator kind = TOperator::Infix;
        if (At(sym::Escape) && !awaitingEscape.empty()) {
            current = awaitingEscape.back();
            awaitingEscape.pop_back();
            current->Add(stKeyword, Take());
        } else {
            kind = Operator(*current, end);
        }

        if (kind == TOperator::None)
            break;
        if (kind == TOperator::InfixWithEscape)
            awaitingEscape.push_back(current);
        if (kind != TOperator::Postfix) {
            current = &AddNested(*current);
            Operand(*current);
        }
    }
    return whole;
}

std::unique_ptr<TExpr> TSQLiteBaseParser::EnclosedExpr()
{
    Expect(sym::OpenParen);
    auto expr = Expr();
    Expect(sym::CloseParen);
    return expr;
}

void TSQLiteBaseParser::Operand(TExpr& expr)
{
    while (AddIf(expr, stOperator, Signs) || AddIf(expr, stKeyword, {sym::Not})) {
    }
    if (At(NoColumns) || !AtName())
        OperandInner(expr);
    else if (Peek().Kind == sym::OpenParen)
        FunctionCall(expr);
    else
        ColumnReference(expr);
}

void TSQLiteBaseParser::OperandInner(TExpr& expr)
{
    switch (CurrentInputSymbol()) {
    case sym::IntegerLiteral: expr.Add(stIntegerLiteral, Take()); break;
    case sym::FloatingPointLiteral: expr.Add(stFloatingPointLiteral, Take()); break;
    case sym::StringLiteral: expr.Add(stStringLiteral, Take()); break;
    case sym::BlobLiteral: expr.Add(stBlobLiteral, Take()); break;
    case sym::BindParam: expr.Add(stBindParam, Take()); break;
    case sym::Null:
    case sym::TrueWord:
    case sym::FalseWord: expr.Add(stKeyword, Take()); break;
    case sym::OpenParen: Row(expr); break;
    case sym::Cast: Cast(expr); break;
    case sym::Case: Case(expr); break;
    case sym::Raise: expr.Items.push_back(RaiseFunction()); break;
    case sym::Exists:
        expr.Add(stKeyword, Take());
        AddExpected(expr, stOpenParen, sym::OpenParen);
        expr.Items.push_back(SelectOrWith());
        AddExpected(expr, stCloseParen, sym::CloseParen);
        break;
    default: SynError(InvalidOperandInner);
    }
}

/// Reads all of an operator but its last operand, if it has one.
TSQLiteBaseParser::TOperator TSQLiteBaseParser::Operator(TExpr& expr, TExprEnd end)
{
    if (end == TExprEnd::AndOr && At(Connectives))
        return TOperator::None;
    if (AddIf(expr, stOperator, InfixSigns) || AddIf(expr, stKeyword, Connectives | TSymbolSet{sym::Is}))
        return TOperator::Infix;
    if (AddIf(expr, stKeyword, NullTests))
        return TOperator::Postfix;
    if (At(NegatableOperators))
        return NegatableOperator(expr);
    if (At(sym::Collate) && (end != TExprEnd::LastCollate || Operators.Contains(NextSymbol(2).Kind))) {
        expr.Add(stKeyword, Take());
        expr.Add(stCollateOption, Ident());
        return TOperator::Postfix;
    }
    return TOperator::None;
}

TSQLiteBaseParser::TOperator TSQLiteBaseParser::NegatableOperator(TExpr& expr)
{
    AddIf(expr, stKeyword, {sym::Not});
    if (AddIf(expr, stKeyword, Matchers))
        return TOperator::InfixWithEscape;
    if (AddIf(expr, stKeyword, {sym::Between})) {
        expr.Items.push_back(ExprUpTo(TExprEnd::AndOr));
        AddExpected(expr, stKeyword, sym::And);
        return TOperator::Infix;
    }
    if (AddIf(expr, stKeyword, {sym::In}))
        InList(expr);
    else if (!AddIf(expr, stKeyword, Constants))
        SynError(InvalidNegatedOperator);
    return TOperator::Postfix;
}

void TSQLiteBaseParser::InList(TExpr& expr)
{
    if (!At({sym::StringLiteral, sym::BindParam}) && AtName()) {
        expr.Add(stIdentifier, Ident());
        if (AddIf(expr, stDot, {sym::Dot}))
            expr.Add(stIdentifier, Ident());
        return;
    }
    AddExpected(expr, stOpenParen, sym::OpenParen);
    if (AtQuery())
        expr.Items.push_back(SelectOrWith());
    else if (!At(sym::CloseParen))
        AddExprs(expr);
    AddExpected(expr, stCloseParen, sym::CloseParen);
}

/// One or more values in parentheses.
void TSQLiteBaseParser::Row(TExpr& expr)
{
    expr.Add(stOpenParen, Take());
    do {
        if (AtQuery())
            expr.Items.push_back(SelectOrWith());
        else
            expr.Items.push_back(Expr());
    } while (AddIf(expr, stComma, {sym::Comma}));
    AddExpected(expr, stCloseParen, sym::CloseParen);
}

void TSQLiteBaseParser::Cast(TExpr& expr)
{
    expr.Add(stKeyword, Take());
    AddExpected(expr, stOpenParen, sym::OpenParen);
    expr.Items.push_back(Expr());
    AddExpected(expr, stKeyword, sym::As);
    expr.Add(stIdentifier, Ident());
    if (AddIf(expr, stOpenParen, {sym::OpenParen})) {
        while (!At({sym::CloseParen, sym::NoSymbol, sym::Eof})) {
            const TSQLToken token = At(sym::Comma) ? stComma : stNumber;
            expr.Add(token, Take());
        }
        AddExpected(expr, stCloseParen, sym::CloseParen);
    }
    AddExpected(expr, stCloseParen, sym::CloseParen);
}

void TSQLiteBaseParser::Case(TExpr& expr)
{
    expr.Add(stKeyword, Take());
    if (!At(sym::When))
        expr.Items.push_back(Expr());
    do {
        AddExpected(expr, stKeyword, sym::When);
        expr.Items.push_back(Expr());
        AddExpected(expr, stKeyword, sym::Then);
        expr.Items.push_back(Expr());
    } while (At(sym::When));
    if (AddIf(expr, stKeyword, {sym::Else}))
        expr.Items.push_back(Expr());
    AddExpected(expr, stKeyword, sym::End);
}

void TSQLiteBaseParser::FunctionCall(TExpr& expr)
{
    expr.Add(stFunction, Ident());
    AddExpected(expr, stOpenParen, sym::OpenParen);
    if (!AddIf(expr, stAll, {sym::Star})) {
        AddIf(expr, stKeyword, {sym::Distinct});
        if (!At(sym::CloseParen))
            AddExprs(expr);
    }
    AddExpected(expr, stCloseParen, sym::CloseParen);

    if (AddIf(expr, stKeyword, {sym::Filter})) {
        AddExpected(expr, stOpenParen, sym::OpenParen);
        AddExpected(expr, stKeyword, sym::Where);
        expr.Items.push_back(Expr());
        AddExpected(expr, stCloseParen, sym::CloseParen);
    }
    if (AddIf(expr, stKeyword, {sym::Over})) {
        // SQLite compares the names of windows with their quotes, so this one must not get any.
        if (AtName())
            expr.Add(stUnknown, Ident());
        else
            expr.Items.push_back(WindowDefn());
    }
}

void TSQLiteBaseParser::ColumnReference(TExpr& expr)
{
    if (AddIf(expr, stKeyword, CurrentMoments))
        return;
    constexpr int MostQualifiers = 2;
    expr.Add(stIdentifier, Ident());
    for (int i = 0; i < MostQualifiers && AddIf(expr, stDot, {sym::Dot}); ++i)
        expr.Add(stIdentifier, Ident());
}

std::unique_ptr<TRaise> TSQLiteBaseParser::RaiseFunction()
{
    auto raise = std::make_unique<TRaise>();
    Expect(sym::Raise);
    Expect(sym::OpenParen);
    if (At({sym::Rollback, sym::Abort, sym::Fail})) {
        raise->RaiseKind = Take();
        Expect(sym::Comma);
        raise->ErrorMessage = AtName() ? Take() : TakeOneOf({sym::StringLiteral}, sym::StringLiteral);
    } else {
        raise->RaiseKind = TakeOneOf({sym::Ignore}, InvalidRaiseFunction);
    }
    Expect(sym::CloseParen);
    return raise;
}

std::unique_ptr<TWindowDefn> TSQLiteBaseParser::WindowDefn()
{
    auto window = std::make_unique<TWindowDefn>();
    AddExpected(*window, stOpenParen, sym::OpenParen);
    if (AddIf(*window, stKeyword, {sym::Partition})) {
        AddExpected(*window, stKeyword, sym::By);
        AddExprs(*window);
    }
    if (AddIf(*window, stKeyword, {sym::Order})) {
        AddExpected(*window, stKeyword, sym::By);
        do
            window->Items.push_back(OrderingTerm());
        while (AddIf(*window, stComma, {sym::Comma}));
    }
    if (AddIf(*window, stKeyword, {sym::Range, sym::Rows})) {
        if (AddIf(*window, stKeyword, {sym::Between})) {
            if (!At(sym::And))
                FrameBound(*window, sym::Preceding, InvalidWindowDefn);
            AddExpected(*window, stKeyword, sym::And);
            if (!At(sym::CloseParen))
                FrameBound(*window, sym::Following, InvalidUpperBound);
        } else {
            FrameBound(*window, sym::Preceding, InvalidSingleBound);
        }
    }
    AddExpected(*window, stCloseParen, sym::CloseParen);
    return window;
}

void TSQLiteBaseParser::FrameBound(TWindowDefn& window, int unboundedSide, TRuleError otherwise)
{
    if (AddIf(window, stKeyword, {sym::Unbounded})) {
        AddExpected(window, stKeyword, unboundedSide);
    } else if (AddIf(window, stKeyword, {sym::Current})) {
        AddExpected(window, stKeyword, sym::Row);
    } else {
        window.Items.push_back(Expr());
        if (!AddIf(window, stKeyword, {sym::Preceding, sym::Following}))
            SynError(otherwise);
    }
}

std::unique_ptr<TOrderingTerm> TSQLiteBaseParser::OrderingTerm()
{
    auto term = std::make_unique<TOrderingTerm>();
    term->Expr = ExprUpTo(TExprEnd::LastCollate);
    term->Collate = IdentAfter(sym::Collate);
    term->OrderDir = TakeIf({sym::Asc, sym::Desc});
    if (AtWord(u"NULLS") && (AtWord(u"FIRST", 1) || AtWord(u"LAST", 1))) {
        TakeNextWord(term->OrderDir, {sym::Ident}, sym::Ident);
        TakeNextWord(term->OrderDir, {sym::Ident}, sym::Ident);
    }
    return term;
}

/// One or more expressions and the commas between them.
void TSQLiteBaseParser::AddExprs(TSQLList& list)
{
    do
        list.Items.push_back(Expr());
    while (AddIf(list, stComma, {sym::Comma}));
}

bool TSQLiteBaseParser::AddIf(TSQLList& list, TSQLToken token, const TSymbolSet& kinds)
{
    if (!At(kinds))
        return false;
    list.Add(token, Take());
    return true;
}

void TSQLiteBaseParser::AddExpected(TSQLList& list, TSQLToken token, int kind)
{
    if (!AddIf(list, token, {kind}))
        SynError(kind);
}
