#pragma once

// Expressions and conditions as the pieces of text that the builder shows. Whatever parses a text raises when the
// grammar rejects it.

#include "lumbra/sql/model/Expressions.h"

#include <QStringList>

#include <optional>

/// Raises unless the text is exactly one expression.
std::unique_ptr<TExpr> ParseExpression(const QString& text);
/// On one line, except for sub-queries.
QString ExpressionText(const TExpr& expression);

/// The terms that AND joins. A condition of any other form is one term, and null has none.
QStringList TermsOf(const TExpr* condition);
/// Joins the terms by AND; null for none.
std::unique_ptr<TExpr> Conjunction(const QStringList& terms);

/// "a + 1" and "> 5". A term that is no comparison has no subject, and all of it is the criteria.
struct TComparisonText {
    QString Subject;
    QString Criteria;
};

TComparisonText SplitComparison(const QString& term);
/// Criteria without an operator ask for equality.
QString JoinComparison(const TComparisonText& comparison);

/// Bare names; the qualifier may be empty.
struct TColumnName {
    QString Qualifier;
    QString Column;
};

/// None unless the expression is only a column.
std::optional<TColumnName> AsColumn(const TExpr& expression);
/// None unless the term says that two columns are equal.
std::optional<std::pair<TColumnName, TColumnName>> AsEquality(const QString& term);
/// The columns that a text of the SQL model names. Unqualified ones of a text with a sub-query are left out: they may
/// be the sub-query's own.
QList<TColumnName> NamedColumns(const QString& text);

const QStringList& AggregateNames();
/// "SUM" and "a + 1"; none unless the expression is one of those functions with one plain argument.
std::optional<std::pair<QString, QString>> AsAggregate(const TExpr& expression);

/// Puts the names that stand in backticks into brackets, and leaves all other text as it is.
QString ReplaceBackticks(QStringView sql);
