#pragma once

#include "lumbra/sql/model/Expressions.h"

#include <QStringList>
#include <QVariant>

/// A column's declared type: its words, and the one or two numbers behind them.
class TTypeName final : public TSQLBase {
public:
    /// The words joined by blanks.
    QString GetName() const;
    void Write(TSQLBuilder& sql) const override;

    QStringList Names;
    QString Size;
    QString Precision;
};

/// One entry of an index, a key or a conflict target: an expression or, without one, a column.
class TIndexColumn final : public TSQLBase {
public:
    TIndexColumn() = default;
    /// Parses the source's expression anew, and so may raise like `SetExprText`.
    TIndexColumn(const TIndexColumn& source);

    QString GetExprText() const;
    /// An empty text removes the expression. Raises like `TExpr::SetText`.
    void SetExprText(const QString& text);
    void Write(TSQLBuilder& sql) const override;

    QString ColumnName;
    std::unique_ptr<TExpr> Expr;
    QString Collation;
    QString OrderDir;
};

enum TForeignKeyWhen { fkwUnknown, fkwOnDelete, fkwOnUpdate };

/// One ON DELETE, ON UPDATE or MATCH behind REFERENCES.
struct TForeignKeyRule {
    TForeignKeyWhen When = fkwUnknown;
    QString Action;
    QString MatchIdentifier;
};

/// REFERENCES and all that follows it.
class TForeignKeyClause final : public TSQLBase {
public:
    void ProcessRule(const TForeignKeyRule& rule);
    void Write(TSQLBuilder& sql) const override;

    QString ParentTable;
    QStringList ParentColumns;
    QString OnDeleteAction;
    QString OnUpdateAction;
    QString MatchIdentifier;
    /// DEFERRABLE or NOT DEFERRABLE.
    QString Deferrable;
    /// DEFERRED or IMMEDIATE.
    QString Initially;
};

/// A constraint of which a column or a table may have several.
class TConstraint : public TSQLBase {
public:
    explicit TConstraint(QString constraintName = {}) : ConstraintName(std::move(constraintName)) {}

    QString ConstraintName;
};

/// CHECK, of a column or a table.
class TCheckConstraint final : public TConstraint {
public:
    using TConstraint::TConstraint;
    void Write(TSQLBuilder& sql) const override;

    std::unique_ptr<TExpr> Expr;
    /// Written as it is when there is no `Expr`.
    QString ExprText;
};

/// A foreign key, of a column or a table.
class TForeignKeyConstraint : public TConstraint {
public:
    using TConstraint::TConstraint;

    std::unique_ptr<TForeignKeyClause> ForeignKeyClause;
};

/// REFERENCES at a column.
class TForeignKeyColumnConstraint final : public TForeignKeyConstraint {
public:
    using TForeignKeyConstraint::TForeignKeyConstraint;
    void Write(TSQLBuilder& sql) const override;
};

/// FOREIGN KEY behind the columns.
class TForeignKeyTableConstraint final : public TForeignKeyConstraint {
public:
    using TForeignKeyConstraint::TForeignKeyConstraint;
    void Write(TSQLBuilder& sql) const override;

    QStringList Columns;
};

/// UNIQUE behind the columns.
class TUniqueTableConstraint final : public TConstraint {
public:
    using TConstraint::TConstraint;
    void Write(TSQLBuilder& sql) const override;

    TSQLElements<TIndexColumn> Columns;
    QString ConflictClause;
};

/// One column with its constraints. A conflict clause is the one word behind ON CONFLICT.
class TColumnDef final : public TSQLBase {
public:
    void Write(TSQLBuilder& sql) const override;

    QString ColumnName;
    TTypeName TypeName;

    bool PrimaryKey = false;
    QString PrimaryKeyConstraintName;
    QString PrimaryKeyOrderDir;
    QString PrimaryKeyConflictClause;
    bool PrimaryKeyAutoincrement = false;

    /// The word NULL was written, which changes nothing.
    bool Null = false;
    bool NotNull = false;
    QString NotNullConstraintName;
    QString NotNullConflictClause;

    bool Unique = false;
    QString UniqueConstraintName;
    QString UniqueConflictClause;

    /// A bool for TRUE and FALSE, otherwise SQL text; invalid or empty for none.
    QVariant DefaultValue;
    QString DefaultConstraintName;

    QString CollateValue;
    QString CollateConstraintName;

    TSQLElements<TForeignKeyColumnConstraint> ForeignKeys;
    TSQLElements<TCheckConstraint> CheckConstraints;
};

/// What a person means by a text, as it may stand behind DEFAULT: a date or time in quotes, and in parentheses what
/// holds an operator and has none around it. What is hardly meant as a sum stays as it is, and SQLite refuses it.
QString DefaultValueText(const QString& text);

/// What all CREATE statements have.
class TCreateStmt : public TSQLStmt {
public:
    bool IfNotExists = false;
    QString DatabaseName;

protected:
    using TSQLStmt::TSQLStmt;
};

/// The CREATE statement of something that may be temporary. The two flags tell which word was written.
class TCreateTemporaryStmt : public TCreateStmt {
public:
    bool IsTemporary() const { return Temp || Temporary; }

    bool Temp = false;
    bool Temporary = false;

protected:
    using TCreateStmt::TCreateStmt;
    /// All that stands before the name.
    void WriteCreate(TSQLBuilder& sql, const char* kind) const;
};

/// CREATE TABLE, with either `AsSelectStmt` or columns and constraints.
class TCreateTableStmt final : public TCreateTemporaryStmt {
public:
    TCreateTableStmt() : TCreateTemporaryStmt(scCreateTable) {}
    void Write(TSQLBuilder& sql) const override;

    QString TableName;
    std::unique_ptr<TSQLStmt> AsSelectStmt;
    TSQLElements<TColumnDef> ColumnDefs;

    /// Of the table constraint only: a key written at its column is in that column's definition.
    TSQLElements<TIndexColumn> PrimaryKeyColumns;
    QString PrimaryKeyConstraintName;
    QString PrimaryKeyConflictClause;

    TSQLElements<TForeignKeyTableConstraint> ForeignKeys;
    TSQLElements<TCheckConstraint> CheckConstraints;
    TSQLElements<TUniqueTableConstraint> UniqueConstraints;
    /// The order of the keys decides whose conflict clause applies to a row that breaks several.
    std::size_t UniquesBeforePrimaryKey = 0;
    bool WithoutRowid = false;
};

/// CREATE INDEX. The schema is that of the index and of its table.
class TCreateIndexStmt final : public TCreateStmt {
public:
    TCreateIndexStmt() : TCreateStmt(scCreateIndex) {}
    void Write(TSQLBuilder& sql) const override;

    bool Unique = false;
    QString IndexName;
    QString TableName;
    TSQLElements<TIndexColumn> Columns;
    /// Has no items unless the index is partial.
    std::unique_ptr<TExpr> Where = std::make_unique<TExpr>();
};

/// CREATE VIRTUAL TABLE.
class TCreateVirtualTableStmt final : public TCreateStmt {
public:
    TCreateVirtualTableStmt() : TCreateStmt(scCreateVirtualTable) {}
    void Write(TSQLBuilder& sql) const override;

    QString TableName;
    QString ModuleName;
    /// Exactly as written: each module reads them by rules of its own.
    QStringList Arguments;
};

/// ALTER TABLE: adds `ColumnDef` if there is one, else renames the table if it has a new name, else a column.
class TAlterTableStmt final : public TSQLStmt {
public:
    TAlterTableStmt() : TSQLStmt(scAlterTable) {}
    void Write(TSQLBuilder& sql) const override;

    QString DatabaseName;
    QString TableName;
    std::unique_ptr<TColumnDef> ColumnDef;
    QString NewTableName;
    QString OldColumnName;
    QString NewColumnName;
    /// The word COLUMN was written.
    bool UseColumn = false;
};
