#pragma once

#include "lumbra/dataio/ado/ADODataSet.h"
#include "lumbra/sqlite/BaseDatabase.h"

/// The connection to a data source, which is reached through ODBC. Main thread only; failures raise EADOError.
/// Every call that waits for the server asks the wait event, and raises EAbort when that gives up.
class TADOConnection {
public:
    /// ODBC's own form, or "FILE NAME=" and a data link file. It may hold a password: never log or show it.
    QString ConnectionString;

    bool GetConnected() const { return FConnectionObject != nullptr; }
    void SetConnected(bool value);
    /// Raises while disconnected. After the last one has been given up, it connects anew.
    const TOdbcThreadRef& GetConnectionObject();
    void SetOnWait(const TOdbcWaitEvent& value);

    /// ODBC has no nested transactions: only the outermost level commits, and a rollback ends them all.
    void BeginTrans();
    void CommitTrans();
    void RollbackTrans();
    int GetTransactionLevel() const { return FTransactionLevel; }
    bool InTransaction() const { return FTransactionLevel > 0; }

private:
    void Connect();

    TOdbcThreadRef FConnectionObject;
    TOdbcWaitEvent FOnWait;
    int FTransactionLevel = 0;
};

/// A data source whose tables are only read. Main thread only; failures raise EADOError.
class TADODatabase : public TBaseDatabase {
    Q_OBJECT
public:
    explicit TADODatabase(QObject* owner = nullptr) : TBaseDatabase(owner) {}
    ~TADODatabase() override { Shutdown(); }

    TADOConnection& GetConnection() { return FConnection; }
    bool GetConnected() const override { return FConnection.GetConnected(); }
    bool GetInTransaction() const override { return FConnection.InTransaction(); }
    void BeginTransaction() override { FConnection.BeginTrans(); }
    void Commit() override { FConnection.CommitTrans(); }
    void Rollback() override { FConnection.RollbackTrans(); }
    bool TableExists(const QString&) override { return false; }
    void DropTable(const QString&) override {}
    void DropView(const QString&) override {}

    /// With the pair that has served last; at first with the one that the driver names. An empty schema is left out.
    QString QuoteName(const QString& name) const;
    QString QuoteQualifiedName(const QString& schema, const QString& name) const;
    /// Takes an identifier, which may be quoted and have a schema.
    QString QuoteTableName(const QString& tableName) const;
    std::unique_ptr<TZentAdoDataSet> ExecuteCommand(const QString& sql);
    /// Tries each pair of quotes in turn. When none serves, the first failure is raised: the others only complain
    /// about their quotes.
    std::unique_ptr<TZentAdoDataSet> OpenTableIntf(const QString& tableName);

protected:
    void DoConnect() override;
    void DoDisconnect() noexcept override { FConnection.SetConnected(false); }

private:
    TADOConnection FConnection;
    std::size_t FQuotePair = 0;
};
