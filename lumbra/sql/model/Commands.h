#pragma once

// The short statements: DROP, transactions, attached databases and maintenance.
// `FullForm` tells that the optional word (TRANSACTION, SAVEPOINT or DATABASE) was written.

#include "lumbra/sql/model/Elements.h"

#include <QByteArray>

#include <optional>

/// What the four DROP statements share.
class TDropStmt : public TSQLStmt {
public:
    bool IfExists = false;
    QString DatabaseName;

protected:
    using TSQLStmt::TSQLStmt;
    void WriteDrop(TSQLBuilder& sql, const char* kind, const QString& name) const;
};

/// DROP INDEX.
class TDropIndexStmt final : public TDropStmt {
public:
    TDropIndexStmt() : TDropStmt(scDropIndex) {}
    void Write(TSQLBuilder& sql) const override { WriteDrop(sql, "INDEX ", IndexName); }

    QString IndexName;
};

/// DROP TABLE, also of a virtual one.
class TDropTableStmt final : public TDropStmt {
public:
    TDropTableStmt() : TDropStmt(scDropTable) {}
    void Write(TSQLBuilder& sql) const override { WriteDrop(sql, "TABLE ", TableName); }

    QString TableName;
};

/// DROP TRIGGER.
class TDropTriggerStmt final : public TDropStmt {
public:
    TDropTriggerStmt() : TDropStmt(scDropTrigger) {}
    void Write(TSQLBuilder& sql) const override { WriteDrop(sql, "TRIGGER ", TriggerName); }

    QString TriggerName;
};

/// DROP VIEW.
class TDropViewStmt final : public TDropStmt {
public:
    TDropViewStmt() : TDropStmt(scDropView) {}
    void Write(TSQLBuilder& sql) const override { WriteDrop(sql, "VIEW ", ViewName); }

    QString ViewName;
};

/// EXPLAIN or EXPLAIN QUERY PLAN before any other statement.
class TExplainStmt final : public TSQLStmt {
public:
    TExplainStmt() : TSQLStmt(scExplain) {}
    void Write(TSQLBuilder& sql) const override;

    bool QueryPlan = false;
    std::unique_ptr<TSQLStmt> Statement;
};

/// PRAGMA: a question when it has no value. Its name is written without quotes.
class TPragmaStmt final : public TSQLStmt {
public:
    TPragmaStmt() : TSQLStmt(scPragma) {}
    void Write(TSQLBuilder& sql) const override;

    QString DatabaseName;
    QString PragmaName;
    /// An integer or one complete quoted text is written as it is, anything else as a string literal.
    QString Value;
    bool UseParen = false;
};

/// ATTACH. Its text holds the key: pass it through `MaskKeys` before it is logged.
class TAttachStmt final : public TSQLStmt {
public:
    TAttachStmt() : TSQLStmt(scAttach) {}
    /// From a blob literal, a string literal or bare text. Raises for a blob literal that is not whole bytes.
    void SetEncryptionKey(const QString& value);
    void Write(TSQLBuilder& sql) const override;

    bool FullForm = false;
    /// With its quotes.
    QString FileName;
    QString DatabaseName;
    /// No KEY means the key of the main database, an empty one no encryption.
    std::optional<QByteArray> EncryptionKey;
};

/// DETACH.
class TDetachStmt final : public TSQLStmt {
public:
    TDetachStmt() : TSQLStmt(scDetach) {}
    void Write(TSQLBuilder& sql) const override;

    bool FullForm = false;
    QString DatabaseName;
};

/// BEGIN of a transaction.
class TBeginStmt final : public TSQLStmt {
public:
    TBeginStmt() : TSQLStmt(scBegin) {}
    void Write(TSQLBuilder& sql) const override;

    /// DEFERRED, IMMEDIATE or EXCLUSIVE.
    QString TransactionKind;
    bool FullForm = false;
};

/// COMMIT, or END when its kind is `scEnd`.
class TCommitStmt final : public TSQLStmt {
public:
    explicit TCommitStmt(TSQLCommand command = scCommit) : TSQLStmt(command) {}
    void Write(TSQLBuilder& sql) const override;

    bool FullForm = false;
};

/// A statement that may name a savepoint.
class TNamedSavepointStmt : public TSQLStmt {
public:
    QString SavepointName;

protected:
    using TSQLStmt::TSQLStmt;
};

/// ROLLBACK: of the whole transaction when it names no savepoint.
class TRollbackStmt final : public TNamedSavepointStmt {
public:
    TRollbackStmt() : TNamedSavepointStmt(scRollback) {}
    void Write(TSQLBuilder& sql) const override;

    bool FullForm = false;
    /// The word SAVEPOINT was written.
    bool FullSavepoint = false;
};

/// SAVEPOINT.
class TSavepointStmt final : public TNamedSavepointStmt {
public:
    TSavepointStmt() : TNamedSavepointStmt(scSavepoint) {}
    void Write(TSQLBuilder& sql) const override;
};

/// RELEASE of a savepoint.
class TReleaseStmt final : public TNamedSavepointStmt {
public:
    TReleaseStmt() : TNamedSavepointStmt(scRelease) {}
    void Write(TSQLBuilder& sql) const override;

    bool FullForm = false;
};

/// VACUUM: in place when it names no file.
class TVacuumStmt final : public TSQLStmt {
public:
    TVacuumStmt() : TSQLStmt(scVacuum) {}
    void Write(TSQLBuilder& sql) const override;

    QString SchemaName;
    /// Behind INTO, with its quotes.
    QString FileName;
};

/// REINDEX: of a table, an index or a collation, or without a name of everything.
class TReindexStmt final : public TSQLStmt {
public:
    TReindexStmt() : TSQLStmt(scReindex) {}
    void Write(TSQLBuilder& sql) const override;

    QString DatabaseName;
    QString ObjectName;
};

/// ANALYZE: of everything when it has no name.
class TAnalyzeStmt final : public TSQLStmt {
public:
    TAnalyzeStmt() : TSQLStmt(scAnalyze) {}
    void Write(TSQLBuilder& sql) const override;

    /// Also a single name that means a table: the text alone cannot tell.
    QString DatabaseName;
    QString TableName;
};
