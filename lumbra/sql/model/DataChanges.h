#pragma once

#include "lumbra/sql/model/Queries.h"
#include "lumbra/sql/model/Tables.h"

/// The table of an UPDATE or DELETE.
class TQualifiedTableName final : public TSQLBase {
public:
    void Write(TSQLBuilder& sql) const override;

    QString DatabaseName;
    QString TableName;
    QString IndexedBy;
    bool NotIndexed = false;
};

/// One assignment behind SET: `a = x`, or with `UseColumnList` `(a, b) = (x, y)`.
/// Writing it raises `EAssertionFailed` unless columns and values fit that form.
class TUpdateItem final : public TSQLBase {
public:
    void Write(TSQLBuilder& sql) const override;

    QStringList Columns;
    TSQLElements<TExpr> Values;
    bool UseColumnList = false;
};

/// INSERT or REPLACE, with at most one ON CONFLICT clause.
class TInsertStmt final : public TSQLStmt {
public:
    TInsertStmt() : TSQLStmt(scInsert) {}
    void Write(TSQLBuilder& sql) const override;

    /// The words before INTO.
    QString InsertKind = QStringLiteral("INSERT");
    QString DatabaseName;
    QString TableName;
    QString Alias;
    bool DefaultValues = false;
    QStringList Columns;
    /// Also a list of VALUES.
    std::unique_ptr<TSQLStmt> SelectStmt;

    bool HasUpsert = false;
    TSQLElements<TIndexColumn> IndexedColumns;
    std::unique_ptr<TExpr> ConflictWhereExpr;
    /// DO NOTHING instead of DO UPDATE.
    bool Nothing = false;
    TSQLElements<TUpdateItem> UpdateList;
    std::unique_ptr<TExpr> UpdateWhereExpr;
};

/// A statement that changes chosen rows of one table.
class TRowChangeStmt : public TOrderedStmt {
public:
    std::unique_ptr<TQualifiedTableName> QualifiedTableName;
    std::unique_ptr<TExpr> WhereExpression;

protected:
    using TOrderedStmt::TOrderedStmt;
    /// WHERE, ORDER BY and LIMIT.
    void WriteRowChoice(TSQLBuilder& sql) const;
};

/// UPDATE.
class TUpdateStmt final : public TRowChangeStmt {
public:
    TUpdateStmt() : TRowChangeStmt(scUpdate) {}
    void Write(TSQLBuilder& sql) const override;

    /// The words before the table's name.
    QString UpdateKind = QStringLiteral("UPDATE");
    TSQLElements<TUpdateItem> UpdateList;
};

/// DELETE.
class TDeleteStmt final : public TRowChangeStmt {
public:
    TDeleteStmt() : TRowChangeStmt(scDelete) {}
    void Write(TSQLBuilder& sql) const override;
};
