#pragma once

#include "lumbra/sql/model/Queries.h"
#include "lumbra/sql/model/Tables.h"

/// CREATE TRIGGER. Its body is either parsed statements or, where it has comments or did not parse, text.
/// `DatabaseName` is written before the trigger's name; a temporary trigger has it before the table's name.
class TCreateTriggerStmt final : public TCreateTemporaryStmt {
public:
    TCreateTriggerStmt() : TCreateTemporaryStmt(scCreateTrigger) {}

    /// The schema of the table as far as the statement tells it.
    const QString& GetTargetSchema() const { return TableDatabaseName.isEmpty() ? DatabaseName : TableDatabaseName; }

    const TSQLStmtList& GetStatements() const { return FStatements; }
    void SetStatements(TSQLStmtList statements);
    /// What stands between BEGIN and END, ending in a line break.
    QString GetTriggerBody() const;
    /// Never fails: a body that does not parse, or has comments, is kept as text.
    void SetTriggerBody(const QString& body);
    /// Whether it is parsed statements.
    bool HasValidBody() const { return !FStatements.empty(); }

    void Write(TSQLBuilder& sql) const override;

    QString TriggerName;
    /// BEFORE, AFTER or INSTEAD OF.
    QString WhenClause;
    /// DELETE, INSERT, UPDATE or UPDATE OF.
    QString DatabaseEvent;
    /// Of UPDATE OF.
    QStringList Columns;
    /// The schema behind ON. It doesn't depend on TEMP, because SQLite stores temporary triggers without that word.
    QString TableDatabaseName;
    QString TableName;
    /// FOR EACH ROW.
    QString TriggerAction;
    /// Has no items without WHEN.
    std::unique_ptr<TExpr> WhenExpression = std::make_unique<TExpr>();
    /// What stood between the head and END of a parsed text, BEGIN and comments included. `Write` leaves it out.
    QString BodySource;

private:
    TSQLStmtList FStatements;
    QString FTriggerBody;
};

/// CREATE VIEW. Its query is either a statement or text; setting one removes the other.
class TCreateViewStmt final : public TCreateTemporaryStmt {
public:
    TCreateViewStmt() : TCreateTemporaryStmt(scCreateView) {}

    /// Null when the query is text.
    const TSQLStmt* GetSelectStmt() const { return FSelectStmt.get(); }
    void SetSelectStmt(std::unique_ptr<TSQLStmt> statement);
    const QString& GetSelectSQL() const { return FSelectSQL; }
    void SetSelectSQL(const QString& sql);

    void Write(TSQLBuilder& sql) const override;

    QString ViewName;
    QStringList Columns;

private:
    std::unique_ptr<TSQLStmt> FSelectStmt = std::make_unique<TSelectStmt>();
    QString FSelectSQL;
};
