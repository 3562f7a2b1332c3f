#pragma once

#include "lumbra/core/Identifiers.h"
#include "lumbra/views/builder/model/QueryRows.h"
#include "lumbra/views/builder/model/Terms.h"

#include <functional>

/// Something that FROM reads: a box of the diagram.
struct TQuerySource {
    QString Title;
    /// The bare alias or name by which its columns are qualified; empty for a sub-query without an alias.
    QString Name;
    /// None for a sub-query, and for a table that doesn't exist.
    QStringList Columns;
};

/// A column of one of the sources.
struct TQueryColumn {
    bool operator==(const TQueryColumn&) const = default;

    int Source = 0;
    QString Column;
};

enum class TJoinKind { Inner, Left };

/// An equality between columns of two sources: a line of the diagram.
struct TQueryJoin {
    static constexpr int InWhere = 0;

    /// From belongs to the earlier source.
    TQueryColumn From, To;
    TJoinKind Kind = TJoinKind::Inner;
    /// The source in whose ON it stands, or InWhere: the first source has no ON.
    int Clause = InWhere;
    QString Term;
};

/// One SELECT, seen as the builder shows it. Its text is all that it holds: each change parses that, alters the
/// statement and reads the result anew, so what has no picture is kept. A change that fails raises, and leaves the
/// design as it was. Only the first SELECT of a compound is shown. A value.
class TQueryDesign {
public:
    /// The columns of a table or view, whose schema may be empty.
    using TColumnsOf = std::function<QStringList(const TQualifiedName&)>;

    /// Raises for a text that is neither blank nor one SELECT of the grammar.
    TQueryDesign(const QString& sql, TColumnsOf columnsOf);

    /// Empty for a query that reads nothing and selects nothing.
    const QString& GetSQL() const { return FSQL; }
    const QList<TQuerySource>& Sources() const { return FSources; }
    const QList<TQueryJoin>& Joins() const { return FJoins; }
    const TQueryRows& Rows() const { return FRows; }
    bool IsOutput(const TQueryColumn& column) const { return FRowColumns.contains(column); }

    /// With an alias if the name is there already.
    void AddSource(const TQualifiedName& table);
    /// With everything that names it.
    void RemoveSource(int source);
    void AddJoin(const TQueryColumn& one, const TQueryColumn& other);
    /// A left join makes the later source optional, with all its lines.
    void SetJoinKind(int join, TJoinKind kind);
    void RemoveJoin(int join);
    void SetOutput(const TQueryColumn& column, bool output);
    void SetRows(const TQueryRows& rows);

private:
    void ReadSources(const TSQLStmt& statement, const TSelectCore& core);
    /// Answers the terms that are no joins.
    QStringList ReadJoins(const TExpr* condition, int clause, TJoinKind kind);
    void Change(const std::function<void(TSelectStmt&)>& change);

    std::optional<TQueryColumn> Resolve(const TColumnName& name) const;
    bool Names(const QString& text, int source) const;
    QString ColumnText(const TQueryColumn& column) const;
    QStringList JoinTermsInWhere() const;

    TColumnsOf FColumnsOf;
    QString FSQL;
    QList<TQuerySource> FSources;
    QList<TQueryJoin> FJoins;
    TQueryRows FRows;
    /// For each result column, which is also the row of that number, the column that it puts out.
    QList<std::optional<TQueryColumn>> FRowColumns;
};
