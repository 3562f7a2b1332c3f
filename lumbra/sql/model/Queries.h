#pragma once

#include "lumbra/sql/model/Expressions.h"

#include <QStringList>

class TJoinSource;

/// One column of a SELECT: an expression or, without one, a star or a bare column.
class TResultColumn final : public TSQLBase {
public:
    void Write(TSQLBuilder& sql) const override;

    bool All = false;
    std::unique_ptr<TExpr> Expr;
    QString DatabaseName;
    QString TableName;
    QString ColumnName;
    QString ColumnAlias;
    bool UseAs = false;

    /// Written in place of `Expr` where others know the column by its text, as in a view or a subquery.
    QString NamingText;
    /// Where the parser read `Expr`, up to the token behind it.
    qsizetype SourceStart = 0;
    qsizetype SourceEnd = 0;
};

/// Something that a FROM clause reads rows from.
class TSingleSource : public TSQLBase {};

/// A table or view by its name.
class TSingleSourceTable final : public TSingleSource {
public:
    void Write(TSQLBuilder& sql) const override;

    QString TableName;
    QString DatabaseName;
    QString TableAlias;
    QString IndexedBy;
    bool NotIndexed = false;
    bool UseAs = false;
};

/// A join or, without one, a subquery in parentheses.
class TSingleSourceSelect final : public TSingleSource {
public:
    void Write(TSQLBuilder& sql) const override;

    std::unique_ptr<TJoinSource> JoinSource;
    std::unique_ptr<TSQLStmt> SelectStmt;
    QString SelectAlias;
    bool UseAs = false;
};

/// A join in parentheses without an alias. The parser makes a `TSingleSourceSelect` of that too.
class TSingleSourceJoin final : public TSingleSource {
public:
    void Write(TSQLBuilder& sql) const override;

    std::unique_ptr<TJoinSource> JoinSource;
};

/// The call of a table-valued function.
class TSingleSourceFunction final : public TSingleSource {
public:
    void Write(TSQLBuilder& sql) const override;

    std::unique_ptr<TExpr> Expr;
    QString DatabaseName;
};

/// ON and an expression, or USING and columns.
class TJoinConstraint final : public TSQLBase {
public:
    void Write(TSQLBuilder& sql) const override;

    QString Kind;
    std::unique_ptr<TExpr> Expr;
    QStringList Columns;
};

/// A further source of a FROM clause, and how it is joined.
class TJoinItem final : public TSQLBase {
public:
    void Write(TSQLBuilder& sql) const override;

    /// "," or the words up to and including JOIN.
    QString JoinOp;
    std::unique_ptr<TSingleSource> SingleSource;
    std::unique_ptr<TJoinConstraint> JoinConstraint;
};

/// All that follows FROM.
class TJoinSource final : public TSQLBase {
public:
    void Write(TSQLBuilder& sql) const override;

    std::unique_ptr<TSingleSource> SingleSource;
    TSQLElements<TJoinItem> Joins;
};

/// One SELECT without ORDER BY and LIMIT or, when it has `Values`, one VALUES clause.
class TSelectCore final : public TSQLBase {
public:
    void Write(TSQLBuilder& sql) const override;

    bool Distinct = false;
    bool All = false;
    TSQLElements<TResultColumn> Columns;
    std::unique_ptr<TJoinSource> JoinSource;
    std::unique_ptr<TExpr> Where;
    TSQLElements<TExpr> GroupByTerms;
    std::unique_ptr<TExpr> Having;
    TSQLElements<TWindowDefn> WindowDefns;
    std::vector<TSQLElements<TExpr>> Values;
};

/// UNION, UNION ALL, INTERSECT or EXCEPT, and the SELECT behind it.
class TCompoundSelectCore final : public TSQLBase {
public:
    void Write(TSQLBuilder& sql) const override;

    QString CompoundOperator;
    std::unique_ptr<TSelectCore> SelectCore;
};

/// A statement that may end in ORDER BY and LIMIT.
class TOrderedStmt : public TSQLStmt {
public:
    TSQLElements<TOrderingTerm> OrderingTerms;
    /// The word LIMIT; empty without the clause.
    QString Limit;
    std::unique_ptr<TExpr> LimitExpr;
    /// The word OFFSET or ","; empty without either.
    QString Offset;
    std::unique_ptr<TExpr> OffsetExpr;

protected:
    using TSQLStmt::TSQLStmt;
    void WriteLimit(TSQLBuilder& sql) const;
};

/// A query that begins with SELECT or VALUES.
class TSelectStmt final : public TOrderedStmt {
public:
    TSelectStmt() : TOrderedStmt(scSelect) {}
    void Write(TSQLBuilder& sql) const override;

    std::unique_ptr<TSelectCore> SelectCore;
    TSQLElements<TCompoundSelectCore> CompoundSelectCores;
};

/// The name of a common table expression, and those of its columns.
class TCteTableName final : public TSQLBase {
public:
    void Write(TSQLBuilder& sql) const override;

    QString TableName;
    QStringList Columns;
};

/// One common table expression.
class TCte final : public TSQLBase {
public:
    void Write(TSQLBuilder& sql) const override;

    std::unique_ptr<TCteTableName> CteTableName;
    std::unique_ptr<TSelectStmt> SelectStmt;
};

/// Common table expressions, and the query or data change that uses them.
class TWithStmt final : public TSQLStmt {
public:
    TWithStmt() : TSQLStmt(scWith) {}
    void Write(TSQLBuilder& sql) const override;

    bool Recursive = false;
    TSQLElements<TCte> Ctes;
    std::unique_ptr<TSQLStmt> MainStmt;
};

/// The INDEXED BY or NOT INDEXED behind a table's name, if any.
void WriteIndexHint(TSQLBuilder& sql, const QString& indexedBy, bool notIndexed);
