#include "lumbra/views/builder/model/Terms.h"

#include "lumbra/core/Identifiers.h"
#include "lumbra/sql/Parser.h"
#include "lumbra/sql/Tokenizer.h"
#include "platform/rtl/Exceptions.h"
#include "platform/rtl/Localize.h"
#include "platform/rtl/Text.h"

#include <QRegularExpression>

#include <algorithm>
#include <span>

namespace {

using TAtoms = std::vector<const TSQLBase*>;
using TAtomSpan = std::span<const TSQLBase* const>;

/// The operands and operators of an expression in one row. What stands in parentheses is a single atom.
TAtoms AtomsOf(const TExpr& expression)
{
    TAtoms atoms;
    for (const TExpr* link = &expression; link && !link->Items.empty();) {
        for (const auto& item : link->Items)
            atoms.push_back(item.get());
        link = dynamic_cast<const TExpr*>(atoms.back());
        if (link)
            atoms.pop_back();
    }
    return atoms;
}

TSQLToken KindOf(const TSQLBase* atom)
{
    const auto* item = dynamic_cast<const TSQLItem*>(atom);
    return item ? item->SQLToken : stNone;
}

/// A keyword in upper case, or an operator; empty for any other atom.
QString WordOf(const TSQLBase* atom)
{
    const TSQLToken kind = KindOf(atom);
    return kind == stKeyword || kind == stOperator ? static_cast<const TSQLItem*>(atom)->Value.toUpper() : QString();
}

QString TextOf(TAtomSpan atoms)
{
    QString text;
    TSQLToken before = stOpenParen;
    for (const TSQLBase* atom : atoms) {
        const TSQLToken kind = KindOf(atom);
        const bool close = before == stOpenParen || before == stDot || before == stFunction || kind == stCloseParen ||
                           kind == stDot || kind == stComma;
        const auto* nested = dynamic_cast<const TExpr*>(atom);
        text += (close ? "" : " ") + (nested ? ExpressionText(*nested) : atom->GetText());
        before = kind;
    }
    return text;
}

bool HasWord(TAtomSpan atoms, QStringView word)
{
    return std::ranges::any_of(atoms, [word](const TSQLBase* atom) { return WordOf(atom) == word; });
}

bool StartsWithComparison(const QString& text)
{
    static const QRegularExpression start(
        R"(^(=|!=|<(?!<)|>(?!>)|(IS|IN|LIKE|GLOB|REGEXP|MATCH|BETWEEN|NOT|ISNULL|NOTNULL)\b))",
        QRegularExpression::CaseInsensitiveOption);
    return start.match(text).hasMatch();
}

/// Binds no tighter than a comparison does.
bool IsLooseOperator(const TSQLBase* atom)
{
    const QString word = WordOf(atom);
    return word == u"AND" || word == u"OR" || StartsWithComparison(word);
}

std::optional<TColumnName> AsColumn(TAtomSpan atoms)
{
    QStringList names;
    for (const TSQLBase* atom : atoms) {
        if (KindOf(atom) == stIdentifier)
            names.append(UnquoteIdentifier(static_cast<const TSQLItem*>(atom)->Value));
        else if (KindOf(atom) != stDot)
            return std::nullopt;
    }
    return names.isEmpty() ? std::nullopt : std::optional(TColumnName{names.value(names.size() - 2), names.last()});
}

} // namespace

std::unique_ptr<TExpr> ParseExpression(const QString& text)
{
    auto expression = std::make_unique<TExpr>();
    try {
        // Else a stray word at the end would pass for an alias, and be dropped.
        expression->SetText(text + "\nAS expression");
    } catch (const Exception&) {
        // The parser's listing is of a statement that the user has never seen.
        throw Exception(Localize("The query builder cannot read this expression:") + "\n" + text);
    }
    return expression;
}

QString ExpressionText(const TExpr& expression)
{
    return TextOf(AtomsOf(expression));
}

QStringList TermsOf(const TExpr* condition)
{
    if (!condition)
        return {};
    const TAtoms atoms = AtomsOf(*condition);
    if (HasWord(atoms, u"OR"))
        return {TextOf(atoms)};

    QStringList terms;
    auto start = atoms.begin();
    bool insideBetween = false;
    for (auto atom = start; atom != atoms.end(); ++atom) {
        if (WordOf(*atom) == u"BETWEEN") {
            insideBetween = true;
        } else if (WordOf(*atom) == u"AND" && !std::exchange(insideBetween, false)) {
            terms.append(TextOf({start, atom}));
            start = atom + 1;
        }
    }
    return terms << TextOf({start, atoms.end()});
}

std::unique_ptr<TExpr> Conjunction(const QStringList& terms)
{
    QStringList parts;
    for (const QString& term : terms) {
        const std::unique_ptr<TExpr> parsed = ParseExpression(term);
        const TAtoms atoms = AtomsOf(*parsed);
        parts.append(terms.size() > 1 && HasWord(atoms, u"OR") ? "(" + TextOf(atoms) + ")" : TextOf(atoms));
    }
    return parts.isEmpty() ? nullptr : ParseExpression(parts.join(" AND "));
}

TComparisonText SplitComparison(const QString& term)
{
    const std::unique_ptr<TExpr> parsed = ParseExpression(term);
    const TAtoms atoms = AtomsOf(*parsed);
    const auto sign = std::ranges::find_if(atoms, IsLooseOperator);
    // A NOT at the start or behind an operator negates what follows.
    if (sign == atoms.begin() || sign == atoms.end() || KindOf(sign[-1]) == stOperator || HasWord(atoms, u"OR"))
        return {{}, term};
    return {TextOf({atoms.begin(), sign}), TextOf({sign, atoms.end()})};
}

QString JoinComparison(const TComparisonText& comparison)
{
    if (comparison.Subject.isEmpty())
        return comparison.Criteria;
    const std::unique_ptr<TExpr> subject = ParseExpression(comparison.Subject);
    const TAtoms atoms = AtomsOf(*subject);
    const QString left = std::ranges::any_of(atoms, IsLooseOperator) ? "(" + TextOf(atoms) + ")" : TextOf(atoms);
    return left + (StartsWithComparison(comparison.Criteria) ? " " : " = ") + comparison.Criteria;
}

std::optional<TColumnName> AsColumn(const TExpr& expression)
{
    return AsColumn(AtomsOf(expression));
}

std::optional<std::pair<TColumnName, TColumnName>> AsEquality(const QString& term)
{
    const std::unique_ptr<TExpr> parsed = ParseExpression(term);
    const TAtoms atoms = AtomsOf(*parsed);
    const auto sign =
        std::ranges::find_if(atoms, [](const TSQLBase* atom) { return WordOf(atom) == u"=" || WordOf(atom) == u"=="; });
    if (sign == atoms.end())
        return std::nullopt;
    const auto left = AsColumn({atoms.begin(), sign});
    const auto right = AsColumn({sign + 1, atoms.end()});
    return left && right ? std::optional(std::pair(*left, *right)) : std::nullopt;
}

QList<TColumnName> NamedColumns(const QString& text)
{
    const TSQLiteParser parser(text);
    const QList<TTokenInfo>& tokens = parser.GetTokens();
    const auto kindAt = [&](qsizetype index) { return tokens.value(index).InputSymbol; };
    const bool hasQuery = std::ranges::find(tokens, sym::Select, &TTokenInfo::InputSymbol) != tokens.end();

    QList<TColumnName> names;
    for (qsizetype index = 0; index < tokens.size(); ++index) {
        const QString& word = tokens[index].CurrentString;
        if (kindAt(index + 1) == sym::Dot)
            continue;
        if (kindAt(index - 1) == sym::Dot)
            names.append({UnquoteIdentifier(tokens.value(index - 2).CurrentString), UnquoteIdentifier(word)});
        else if (!hasQuery && IsQuotedIdentifier(word) && !word.startsWith(u'\''))
            names.append({{}, UnquoteIdentifier(word)});
    }
    return names;
}

const QStringList& AggregateNames()
{
    static const QStringList names{"AVG", "COUNT", "GROUP_CONCAT", "MAX", "MIN", "SUM", "TOTAL"};
    return names;
}

std::optional<std::pair<QString, QString>> AsAggregate(const TExpr& expression)
{
    constexpr std::size_t AtomsOfCall = 4;
    const TAtoms atoms = AtomsOf(expression);
    if (atoms.size() != AtomsOfCall || KindOf(atoms[0]) != stFunction || KindOf(atoms[3]) != stCloseParen)
        return std::nullopt;
    const QString name = atoms[0]->GetText().toUpper();
    return AggregateNames().contains(name) ? std::optional(std::pair(name, TextOf({&atoms[2], 1}))) : std::nullopt;
}

QString ReplaceBackticks(QStringView sql)
{
    QString result;
    while (!sql.isEmpty()) {
        const std::optional<qsizetype> quoted = IsOpeningQuote(sql[0].unicode()) ? QuotedSize(sql) : std::nullopt;
        const QStringView piece = sql.first(quoted.value_or(std::max<qsizetype>(CommentSize(sql), 1)));
        if (quoted && piece.startsWith(u'`')) {
            const QString name = UnquoteIdentifier(piece.toString());
            result += QuoteWithPair(name, name.contains(u']') ? "\"\"" : "[]");
        } else {
            result += piece;
        }
        sql = sql.sliced(piece.size());
    }
    return result;
}
