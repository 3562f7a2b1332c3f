#include "lumbra/sql/Classifier.h"

#include "lumbra/sql/ClassifierRules.h"
#include "platform/rtl/Exceptions.h"
#include "platform/rtl/Text.h"

#include <algorithm>
#include <array>

namespace Classifier {

namespace {

using enum TSQLTokenType;

/// In the order of TTokenType.
constexpr std::array PlainKinds = {stUnknown,   stPredicate,  stNumber,    stComma, stDot,
                                   stOpenParen, stCloseParen, stSemicolon, stParam, stLiteral};
constexpr std::array ConstraintStarts = {stCheck, stConstraint, stForeignKey, stPrimaryKey, stUnique};
constexpr std::array SectionStarts = {stCreateIndex, stCreateTable,   stCreateVirtualTable,
                                      stFrom,        stGroupBy,       stInsert,
                                      stJoin,        stLoadExtension, stOn,
                                      stOrderBy,     stSelect,        stUpdate,
                                      stValues,      stWhere,         stWith};
constexpr std::array StatementStarts = {
    stAlterTable,  stAnalyze,     stAttach,        stBegin,      stCommit,
    stCreateIndex, stCreateTable, stCreateTrigger, stCreateView, stCreateVirtualTable,
    stDelete,      stDetach,      stDropIndex,     stDropTable,  stDropTrigger,
    stDropView,    stEnd,         stExplain,       stInsert,     stPragma,
    stReindex,     stRelease,     stReplace,       stRollback,   stSavepoint,
    stSelect,      stUpdate,      stVacuum};
constexpr std::array Operators = {stAnd, stGlob, stIn, stIs, stLike, stMatch, stOperator, stOr, stRegexp};

bool IsOneOf(TSQLTokenType kind, std::span<const TSQLTokenType> kinds)
{
    return std::ranges::find(kinds, kind) != kinds.end();
}

bool Holds(const TTokenContext& rule, const TTokenContext& actual)
{
    const auto fits = [&](auto member) { return !(rule.*member) || rule.*member == actual.*member; };
    return fits(&TTokenContext::Statement) && fits(&TTokenContext::Section) && fits(&TTokenContext::BeforePrevious) &&
           fits(&TTokenContext::Previous) && (!rule.DotFollows || actual.DotFollows);
}

} // namespace

/// One walk over the tokens. It moves each from the waiting ones to the result, so that merging shifts nothing.
class TSQLParser::TPass {
public:
    explicit TPass(QStringView text)
    {
        for (TToken& token : Tokenize(text)) {
            const TSQLTokenType kind = PlainKinds[size_t(token.TokenType)];
            FWaiting.append({std::move(token), kind});
        }
    }

    TResult Run()
    {
        while (!FWaiting.isEmpty()) {
            const TSQLTokenType kind = Current().SQLToken;
            FDepth += (kind == stOpenParen) - (kind == stCloseParen);
            if (kind == stUnknown || kind == stLiteral)
                ClassifyCurrent();
            Current().Section = FSection;
            FResult.Tokens.append(FWaiting.takeFirst());
        }
        if (FResult.Command == stSelect)
            MarkExpressions();
        return std::move(FResult);
    }

private:
    TSQLToken& Current() { return FWaiting.first(); }
    bool IsDot(qsizetype ahead) const { return ahead < FWaiting.size() && FWaiting[ahead].SQLToken == stDot; }

    void ClassifyCurrent()
    {
        const bool placed =
            MatchKeyword({u"IF NOT EXISTS", stIfNotExists}) || ApplyFirst(ClassifierRules.BeforeKeywords);
        if (!placed && !Current().IsIdent)
            MatchFirstKeyword();
        if (Current().SQLToken == stTemporary && IsDot(1)) // the schema, not the keyword
            Current().SQLToken = stDatabaseName;
        if (IsDot(1) && IsDot(3)) {
            Current().SQLToken = stDatabaseName;
            FWaiting[2].SQLToken = stTableName;
        }
        ApplyAll(ClassifierRules.Clauses);
        if (!IsOneOf(Current().SQLToken, ConstraintStarts))
            ApplyAll(ClassifierRules.ColumnLists);
        ApplyAll(ClassifierRules.KeyLists);
        if (Current().SQLToken == stUnknown)
            ApplyFirst(ClassifierRules.Names);

        const TSQLTokenType kind = Current().SQLToken;
        if (FDepth == 0 && IsOneOf(kind, SectionStarts))
            FSection = kind;
        if (FResult.Command == stUnknown && IsOneOf(kind, StatementStarts))
            FResult.Command = kind;
    }

    void MatchFirstKeyword()
    {
        for (const TKeyword& keyword : ClassifierRules.Keywords) {
            if (MatchKeyword(keyword))
                return;
        }
    }

    /// Merges the tokens that spell the keyword into the current one.
    bool MatchKeyword(const TKeyword& keyword)
    {
        if (!StartsText(Current().Value, keyword.Words))
            return false;
        qsizetype count = 0;
        for (const QStringView word : keyword.Words.tokenize(u' ')) {
            if (count == FWaiting.size() || !SameText(word, FWaiting[count++].Value))
                return false;
        }
        while (--count > 0) {
            TSQLToken merged = FWaiting.takeFirst();
            merged.Value += u' ' + Current().Value;
            merged.Size = Current().StartPos + Current().Size - merged.StartPos;
            Current() = std::move(merged);
        }
        Current().SQLToken = keyword.Kind;
        return true;
    }

    TTokenContext Context() const
    {
        const auto behind = [this](qsizetype distance) {
            const qsizetype index = FResult.Tokens.size() - distance;
            return index < 0 ? std::nullopt : std::optional(FResult.Tokens[index].SQLToken);
        };
        return {FResult.Command, FSection, behind(2), behind(1), IsDot(1)};
    }

    bool ApplyFirst(std::span<const TContextRule> rules)
    {
        const TTokenContext context = Context();
        const auto rule = std::ranges::find_if(rules, [&](const TContextRule& r) { return Holds(r.When, context); });
        if (rule != rules.end())
            Current().SQLToken = rule->NewKind;
        return rule != rules.end();
    }

    void ApplyAll(std::span<const TContextRule> rules)
    {
        const TTokenContext context = Context();
        for (const TContextRule& rule : rules) {
            if (Holds(rule.When, context))
                Current().SQLToken = rule.NewKind;
        }
    }

    /// In the select list, what looked like a column is only an operand when an operator follows it.
    void MarkExpressions()
    {
        QList<TSQLToken>& tokens = FResult.Tokens;
        for (qsizetype i = 1; i < tokens.size(); ++i) {
            const bool isOperator = tokens[i].Section == stSelect && IsOneOf(tokens[i].SQLToken, Operators);
            if (isOperator && tokens[i - 1].SQLToken == stFieldName)
                tokens[i - 1].SQLToken = stExpression;
        }
    }

    QList<TSQLToken> FWaiting;
    TResult FResult;
    TSQLTokenType FSection = stUnknown;
    qsizetype FDepth = 0;
};

void TSQLParser::SetText(const QString& text)
{
    if (text != FText)
        *this = TSQLParser(text);
}

const TSQLToken& TSQLParser::GetTokens(qsizetype index) const
{
    CheckIndex(index, GetTokenCount());
    return Tokens()[index];
}

const TSQLParser::TResult& TSQLParser::Classified() const
{
    if (!FResult)
        FResult = TPass(FText).Run();
    return *FResult;
}

} // namespace Classifier
