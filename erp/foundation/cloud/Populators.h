#pragma once

#include "erp/foundation/cloud/AzureTableService.h"
#include "erp/foundation/cloud/CloudPopulator.h"

/// An Azure account: its blobs, and the rows of its tables. A table operation raises for an empty table name; a
/// failed request goes to the logger and gives false or nothing.
class TAzurePopulator : public TCloudPopulator {
public:
    explicit TAzurePopulator(const TCloudConnection& connection);

    /// Like UploadFileThread for one file, but a blob of that name keeps its content until CommitFile.
    void StageFileThread(const TLocalFile& localFile);
    bool CommitFile(const TLocalFile& localFile);

    bool InsertEntity(const QString& tableName, const TTableEntity& entity);
    bool UpdateEntity(const QString& tableName, const TTableEntity& entity);
    bool DeleteEntity(const QString& tableName, const TTableEntity& entity);
    /// The rows of the partition `key`.
    std::optional<QList<TTableEntity>> QueryEntities(const QString& tableName, const QString& key);
    QString QueryEntitiesXML(const QString& tableName, const QString& key);

private:
    TAzureTableService FTables;
};

/// An account of Amazon's S3. Blanks in the names of uploaded files become "_".
class TAmazonPopulator : public TCloudPopulator {
public:
    explicit TAmazonPopulator(const TCloudConnection& connection);
};

std::unique_ptr<TCloudPopulator> CreatePopulator(const TCloudConnection& connection);
