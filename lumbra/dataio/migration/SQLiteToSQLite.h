#pragma once

#include "lumbra/dataio/migration/DataMigration.h"
#include "lumbra/dataio/migration/TransferPlan.h"

class TDLSQLiteMetadata;
class TSQLHandle;

/// What the services can be told that copy the objects of a schema model.
struct TObjectTransferOptions : TDataMigrationOptions {
    /// Drops only what the transfer creates again.
    bool DropDestination = false;
    bool EmptyDestination = false;
    TObjectOptions ObjectOptions;

    void InitGlobal();
};

struct TSQLiteToSQLiteOptions : TObjectTransferOptions {
    /// Page size, auto-vacuum and encoding, which only a file without tables takes on.
    bool IncludeDBProperties = false;
    bool PreserveRowID = true;
};

/// Walks the chosen objects of an open SQLite database: structures first, then rows, then the full-text indexes over
/// them, then triggers, so that none fires. Every statement and every row is handed to a descendant, which runs it or
/// writes it down. A virtual table that SQLite cannot make again is left out, and named at the end of the log.
class TSQLiteToSQLite : public TDataMigrationService {
public:
    virtual TSQLiteToSQLiteOptions& GetOptions() = 0;
    TDLSQLiteMetadata* GetSourceMetadata() const { return FSourceMetadata; }
    /// Its connection becomes the source.
    void SetSourceMetadata(TDLSQLiteMetadata* value);

    TClass SourceClass() const override;
    void InitGlobalOptions() override;
    void InitDetailOptions() override;

protected:
    /// Takes the row on which the handle stands.
    using TRowSink = std::function<void(const TSQLHandle&)>;

    TDLSQLiteDatabase& SourceDatabase() const;
    QList<TPlannedObject> Plan();
    void TransferObjects(const QList<TPlannedObject>& plan);

    virtual void ExecuteSQL(const QString& statement) = 0;
    virtual TRowSink BeginRows(const TQualifiedName& table, const TPlannedRows& rows, qint64 rowCount) = 0;
    /// Comes before the statements of each step. The caption is not translated yet, and the name may be empty.
    virtual void BeginStep(const char* /*caption*/, const TQualifiedName& /*object*/) {}
    /// Makes a virtual table, or calls LeaveOut.
    virtual void MakeVirtualTable(const TPlannedObject& /*table*/, const std::function<void()>& make) { make(); }
    /// Empties and fills the tables.
    virtual void WriteRows(const std::function<void()>& write) { write(); }
    /// For an object that was there before. A trigger that it has already stays as it is.
    virtual QStringList MissingTriggers(const TPlannedObject& object);

    void LeaveOut(const TPlannedObject& table, const QString& reason);
    /// The tables that have been dropped, emptied or filled.
    const QList<TQualifiedName>& WrittenTables() const { return FWrittenTables; }

private:
    void TransferVirtualTable(const TPlannedObject& table);
    void RunStep(const char* caption, const char* logText, const TQualifiedName& object, const QStringList& statements);
    void TransferDatabaseProperties();
    void TransferStructure(const TPlannedObject& object);
    void CopyFts5Settings(const TQualifiedName& table);
    void TransferVirtualRows(const TPlannedObject& table);
    void TransferRows(const TPlannedObject& table);
    void EmptyTable(const TPlannedObject& table);
    void CopyTableData(const TQualifiedName& table, const TPlannedRows& rows);
    void CopySequence(const TQualifiedName& table);
    void CreateTriggers(const TPlannedObject& object);
    TPlannedRows RowsOf(const TPlannedObject& table);

    TDLSQLiteMetadata* FSourceMetadata = nullptr;
    QList<TQualifiedName> FWrittenTables;
    QStringList FLeftOut;
};
