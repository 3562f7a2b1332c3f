#include "lumbra/sql/grammar/BaseParser.h"

#include "platform/rtl/Text.h"

namespace {

constexpr TSymbolSet JoinWords = {sym::Natural, sym::Cross, sym::Inner, sym::Left, sym::Outer, sym::Join};
constexpr TSymbolSet CompoundOperators = {sym::Union, sym::Intersect, sym::Except};
constexpr TSymbolSet ClauseWords =
    CompoundOperators | TSymbolSet{sym::Where, sym::Group, sym::Order, sym::Limit, sym::Offset, sym::On, sym::Window};

bool IsPlainColumn(const TExpr& expr)
{
    return std::all_of(expr.Items.begin(), expr.Items.end(), [](const auto& element) {
        const auto* item = dynamic_cast<const TSQLItem*>(element.get());
        return item && (item->SQLToken == stIdentifier || item->SQLToken == stDot);
    });
}

} // namespace

std::unique_ptr<TSQLStmt> TSQLiteBaseParser::SelectOrWith()
{
    if (At(sym::With))
        return WithStmt();
    return SelectStmt();
}

std::unique_ptr<TSelectStmt> TSQLiteBaseParser::SelectStmt()
{
    auto select = std::make_unique<TSelectStmt>();
    select->SelectCore = SelectCore();
    while (At(CompoundOperators)) {
        auto compound = std::make_unique<TCompoundSelectCore>();
        compound->CompoundOperator = Take();
        if (CurrentSymbol().Kind == sym::Union && At(sym::All))
            compound->CompoundOperator += u' ' + Take();
        compound->SelectCore = SelectCore();
        select->CompoundSelectCores.push_back(std::move(compound));
    }
    OrderAndLimit(*select);
    return select;
}

void TSQLiteBaseParser::OrderAndLimit(TOrderedStmt& statement)
{
    if (Accept(sym::Order)) {
        Expect(sym::By);
        statement.OrderingTerms = ListOf(&TSQLiteBaseParser::OrderingTerm);
    }
    if (!At(sym::Limit))
        return;
    statement.Limit = Take();
    statement.LimitExpr = Expr();
    if (At({sym::Comma, sym::Offset})) {
        statement.Offset = Take();
        statement.OffsetExpr = Expr();
    }
}

std::unique_ptr<TSelectCore> TSQLiteBaseParser::SelectCore()
{
    auto core = std::make_unique<TSelectCore>();
    if (Accept(sym::Values)) {
        do
            core->Values.push_back(EnclosedListOf(&TSQLiteBaseParser::Expr));
        while (Accept(sym::Comma));
        return core;
    }
    if (!Accept(sym::Select)) {
        SynError(InvalidSelectCore);
        return nullptr;
    }

    core->Distinct = Accept(sym::Distinct);
    core->All = !core->Distinct && Accept(sym::All);
    core->Columns = ListOf(&TSQLiteBaseParser::ResultColumn);
    if (Accept(sym::From))
        core->JoinSource = JoinSource();
    core->Where = ExprAfter(sym::Where);
    if (Accept(sym::Group)) {
        Expect(sym::By);
        core->GroupByTerms = ListOf(&TSQLiteBaseParser::Expr);
        core->Having = ExprAfter(sym::Having);
    }
    if (Accept(sym::Window))
        core->WindowDefns = ListOf(&TSQLiteBaseParser::NamedWindowDefn);
    return core;
}

std::unique_ptr<TWindowDefn> TSQLiteBaseParser::NamedWindowDefn()
{
    QString name = Ident();
    Expect(sym::As);
    auto window = WindowDefn();
    window->Name = std::move(name);
    return window;
}

std::unique_ptr<TResultColumn> TSQLiteBaseParser::ResultColumn()
{
    auto column = std::make_unique<TResultColumn>();
    if (At(sym::From))
        SynError(sym::Ident);
    if (Accept(sym::Star)) {
        column->All = true;
        return column;
    }
    if (AtName() && Peek().Kind == sym::Dot && Peek(2).Kind == sym::Star) {
        column->TableName = Ident();
        Expect(sym::Dot);
        column->All = Expect(sym::Star);
    } else {
        column->SourceStart = NextSymbol().Pos;
        column->Expr = Expr();
        // A comment at the very end may never be closed.
        column->SourceEnd = At(sym::Eof) ? CurrentSymbol().End() : NextSymbol().Pos;
    }
    column->ColumnAlias = Alias(column->UseAs, {sym::From});
    return column;
}

/// SQLite names a column without an alias after its very text, the comments behind it included.
void TSQLiteBaseParser::KeepColumnNames(TSQLStmt* query)
{
    if (const auto* with = dynamic_cast<TWithStmt*>(query))
        query = with->MainStmt.get();
    const auto* select = dynamic_cast<TSelectStmt*>(query);
    if (!select || !select->SelectCore)
        return;
    for (const auto& column : select->SelectCore->Columns) {
        if (!column->Expr || !column->ColumnAlias.isEmpty() || IsPlainColumn(*column->Expr))
            continue;
        column->NamingText = Trim(GetSource().mid(column->SourceStart, column->SourceEnd - column->SourceStart));
        KeepVerbatim({.Kind = sym::NoSymbol, .Pos = column->SourceStart, .Len = column->NamingText.size()});
    }
}

void TSQLiteBaseParser::KeepVerbatim(const TSymbol& stretch)
{
    const auto from = [this](qsizetype position) {
        return std::partition_point(FVerbatimStretches.begin(), FVerbatimStretches.end(),
                                    [position](const TSymbol& other) { return other.Pos < position; });
    };
    FVerbatimStretches.insert(FVerbatimStretches.erase(from(stretch.Pos), from(stretch.End())), stretch);
}

QString TSQLiteBaseParser::Alias(bool& useAs, const TSymbolSet& alsoNoAlias)
{
    useAs = Accept(sym::As);
    const bool isPresent = useAs || (!At(ClauseWords | alsoNoAlias) && AtName() && !AtJoinWord());
    return isPresent ? Ident() : QString();
}

/// RIGHT and FULL start no join here, but must not pass for an alias: the join would silently become an inner one.
bool TSQLiteBaseParser::AtJoinWord() const
{
    return At(JoinWords) || AtWord(u"RIGHT") || AtWord(u"FULL");
}

std::unique_ptr<TJoinSource> TSQLiteBaseParser::JoinSource()
{
    auto source = std::make_unique<TJoinSource>();
    source->SingleSource = TableOrSubquery();
    while (At(sym::Comma) || At(JoinWords)) {
        auto join = std::make_unique<TJoinItem>();
        join->JoinOp = At(sym::Comma) ? Take() : JoinOp();
        join->SingleSource = TableOrSubquery();
        if (At({sym::On, sym::Using}))
            join->JoinConstraint = JoinConstraint();
        source->Joins.push_back(std::move(join));
    }
    return source;
}

QString TSQLiteBaseParser::JoinOp()
{
    QStringList words{TakeIf({sym::Natural})};
    if (At({sym::Cross, sym::Inner})) {
        words += Take();
    } else if (At({sym::Left, sym::Outer, sym::Join})) {
        words += TakeIf({sym::Left});
        words += TakeIf({sym::Outer});
    } else {
        SynError(InvalidJoinOp);
    }
    words += TakeOneOf({sym::Join}, sym::Join);
    words.removeAll(QString());
    return words.join(u' ');
}

std::unique_ptr<TJoinConstraint> TSQLiteBaseParser::JoinConstraint()
{
    auto constraint = std::make_unique<TJoinConstraint>();
    constraint->Kind = Take();
    if (CurrentSymbol().Kind == sym::On)
        constraint->Expr = Expr();
    else
        constraint->Columns = EnclosedNames();
    return constraint;
}

std::unique_ptr<TSingleSource> TSQLiteBaseParser::TableOrSubquery()
{
    if (Accept(sym::OpenParen))
        return EnclosedSource();
    if (!AtName()) {
        SynError(sym::Ident);
        return nullptr;
    }

    const int second = Peek().Kind;
    if (second == sym::OpenParen || (second == sym::Dot && IsName(Peek(2)) && Peek(3).Kind == sym::OpenParen)) {
        auto function = std::make_unique<TSingleSourceFunction>();
        if (second == sym::Dot) {
            function->DatabaseName = Ident();
            Expect(sym::Dot);
        }
        function->Expr = Expr();
        return function;
    }

    auto table = std::make_unique<TSingleSourceTable>();
    table->TableName = QualifiedName(table->DatabaseName);
    table->TableAlias = Alias(table->UseAs, {sym::Using, sym::Not, sym::Indexed});
    IndexHint(table->IndexedBy, table->NotIndexed);
    return table;
}

/// Behind its opening parenthesis.
std::unique_ptr<TSingleSource> TSQLiteBaseParser::EnclosedSource()
{
    const TNesting nesting(*this);
    auto source = std::make_unique<TSingleSourceSelect>();
    if (AtQuery()) {
        source->SelectStmt = SelectOrWith();
        KeepColumnNames(source->SelectStmt.get());
    } else if (At(sym::OpenParen) || (AtName() && !AtJoinWord())) {
        source->JoinSource = JoinSource();
    } else {
        SynError(sym::Ident);
        return nullptr;
    }
    Expect(sym::CloseParen);
    source->SelectAlias = Alias(source->UseAs, {sym::Using});
    return source;
}

void TSQLiteBaseParser::IndexHint(QString& indexedBy, bool& notIndexed)
{
    if (Accept(sym::Indexed)) {
        Expect(sym::By);
        indexedBy = Ident();
    } else if (Accept(sym::Not)) {
        Expect(sym::Indexed);
        notIndexed = true;
    }
}

std::unique_ptr<TWithStmt> TSQLiteBaseParser::WithStmt()
{
    const TNesting nesting(*this);
    auto with = std::make_unique<TWithStmt>();
    Expect(sym::With);
    with->Recursive = Accept(sym::Recursive);
    with->Ctes = ListOf(&TSQLiteBaseParser::Cte);
    with->MainStmt = QueryOrChangeStmt(InvalidWithStmt);
    return with;
}

std::unique_ptr<TCte> TSQLiteBaseParser::Cte()
{
    auto cte = std::make_unique<TCte>();
    cte->CteTableName = std::make_unique<TCteTableName>();
    cte->CteTableName->TableName = Ident();
    cte->CteTableName->Columns = OptionalEnclosedNames();
    Expect(sym::As);
    Expect(sym::OpenParen);
    cte->SelectStmt = SelectStmt();
    if (cte->CteTableName->Columns.isEmpty())
        KeepColumnNames(cte->SelectStmt.get());
    Expect(sym::CloseParen);
    return cte;
}
