#pragma once

#include "lumbra/sql/model/Queries.h"

/// How ORDER BY or GROUP BY means a result column.
enum class TReference { Expression, Alias, Position };

/// One row of the builder's list: an expression, and all that the query does with it.
/// A condition that is no comparison has a row without an expression.
struct TQueryRow {
    bool operator==(const TQueryRow&) const = default;

    /// With its aggregate.
    QString FullExpression() const;

    bool Output = false;
    QString Expression;
    /// One of AggregateNames, or empty.
    QString Aggregate;
    /// The alias without quotes.
    QString Alias;
    /// The place among the sorted rows, from 1; 0 for a row that is not sorted.
    int SortOrder = 0;
    bool Descending = false;
    /// The same among the grouped rows.
    int GroupOrder = 0;
    /// The criteria belong to HAVING, and so to the aggregate; else to WHERE.
    bool ForGroups = false;
    QString Criteria;

    // What the list doesn't show is written back as it was read.
    TReference SortedBy = TReference::Expression;
    TReference GroupedBy = TReference::Expression;
    QString SortCollation;
    QString NullsOrder;
};

using TQueryRows = QList<TQueryRow>;

/// `whereTerms` are those of the first SELECT that the diagram doesn't show.
TQueryRows ReadRows(const TSelectStmt& select, const QStringList& whereTerms);
/// Replaces the result columns, conditions, groups and order; `joinTerms` stay in WHERE. Without any output the query
/// selects "*". Raises for a cell that the grammar rejects, and leaves the statement half changed then.
void WriteRows(const TQueryRows& rows, const QStringList& joinTerms, TSelectStmt& select);

/// Gives a row that place in an order, or with 0 takes it out; the other rows close up or make room.
void MoveInOrder(TQueryRows& rows, int TQueryRow::*order, qsizetype row, int place);
