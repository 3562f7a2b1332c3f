#pragma once

#include "erp/foundation/cloud/StorageClient.h"

/// One row of a table. Its keys are given as they are stored, not encoded for an address.
struct TTableEntity {
    QString PartitionKey;
    QString RowKey;
    /// The columns that hold a text.
    QMap<QString, QString> Columns = {};
};

/// Azure's table storage. Failures raise as in TStorageClient.
class TAzureTableService {
public:
    explicit TAzureTableService(const TCloudConnection& account);

    void CreateTable(const QString& table);
    void InsertEntity(const QString& table, const TTableEntity& entity);
    /// Replaces the row, which must exist.
    void UpdateEntity(const QString& table, const TTableEntity& entity);
    void DeleteEntity(const QString& table, const TTableEntity& entity);
    /// All pages.
    QList<TTableEntity> QueryEntities(const QString& table, const QString& partitionKey);
    /// The first page, as the Atom feed that older versions of the protocol answer with.
    QString QueryEntitiesXML(const QString& table, const QString& partitionKey);

private:
    TStorageClient FClient;
};
