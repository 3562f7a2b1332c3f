#pragma once

#include "lumbra/dataio/migration/SQLiteToSQLite.h"

class TADOMetadata;
class TADOTableInfo;
class TBaseIndexInfo;

struct TADOToSQLiteDbOptions : TObjectTransferOptions {
    bool RemoveDBOPrefix = false;
    /// NOT NULL, the only constraint that is read.
    bool IncludeConstraints = false;
    bool PrefixIndexName = false;
};

/// Copies tables of an ADO data source into the main schema of an open SQLite database, where they lose their own
/// schema. Two that would get one name are refused before anything is written. Reports no overall progress.
class TADOToSQLiteDb : public TDataMigrationService {
public:
    TADOToSQLiteDbOptions& GetOptions() { return FOptions; }
    /// Its database becomes the source.
    void SetSourceMetadata(TADOMetadata* value);

    TClass SourceClass() const override;
    TClass DestClass() const override;
    void InitGlobalOptions() override { FOptions.InitGlobal(); }
    void InitDetailOptions() override;
    void Execute() override;
    QStringList ListReplaced() const override;

private:
    TDLSQLiteDatabase& DestDatabase() const;
    /// The name without quotes.
    QString DestTableName(const TADOTableInfo& table) const;
    void CheckDistinctNames();
    void TransferTable(const TObjectOption& option);
    void CreateTable(const TADOTableInfo& table);
    void CreateIndex(const TADOTableInfo& table, TBaseIndexInfo& index);
    QString DestIndexName(const QString& tableName, const QString& ownName) const;
    /// Also by a table that is still to come.
    bool IsNameTaken(const QString& name) const;
    void CopyTableData(const TADOTableInfo& table);

    TADOToSQLiteDbOptions FOptions;
    TADOMetadata* FSourceMetadata = nullptr;
    /// The source's names for the tables of this run, by those in the destination, in small letters.
    QHash<QString, QString> FSourceNames;
};
