#include "erp/foundation/cloud/Populators.h"

#include "erp/foundation/cloud/AmazonStorageService.h"
#include "erp/foundation/cloud/AzureBlobService.h"
#include "platform/rtl/Streams.h"

namespace {

void RequireTable(const QString& tableName, const QString& operation)
{
    if (tableName.isEmpty())
        throw Exception("Tabela não pode ser vazia.\rTAzurePopulator." + operation);
}

} // namespace

TAzurePopulator::TAzurePopulator(const TCloudConnection& connection)
    : TCloudPopulator(connection, std::make_unique<TAzureBlobService>(connection),
                      {.ContainerType = cftContainer,
                       .CreatingContainer = "Criando pasta: %s",
                       .DeletingContainer = "Deletando: %s",
                       .DeletingFolder = "Deleting Azure Virtual Folder: %s",
                       .DeletingBlob = "Deletando: %s",
                       .UploadingAtOnce = "Enviado arquivo: %s",
                       .Uploading = "Enviando: %s",
                       .Downloading = "Downloading : %s",
                       .BlankInNames = ' '}),
      FTables(connection)
{}

void TAzurePopulator::StageFileThread(const TLocalFile& localFile)
{
    const TTransfer upload = AnnounceUpload(localFile);
    StartJob(upload, [&service = static_cast<TAzureBlobService&>(Service()), upload] {
        service.StageBlob(upload.ContainerName, upload.FileName, ReadFileBytes(upload.LocalFilePath));
    });
}

bool TAzurePopulator::CommitFile(const TLocalFile& localFile)
{
    auto& service = static_cast<TAzureBlobService&>(Service());
    return Attempt([&] { service.CommitBlob(GetContainer(), GetPath() + localFile.Name); });
}

bool TAzurePopulator::InsertEntity(const QString& tableName, const TTableEntity& entity)
{
    RequireTable(tableName, "InsertEntity");
    return Attempt([&] { FTables.InsertEntity(tableName, entity); });
}

bool TAzurePopulator::UpdateEntity(const QString& tableName, const TTableEntity& entity)
{
    RequireTable(tableName, "UpdateEntity");
    return Attempt([&] { FTables.UpdateEntity(tableName, entity); });
}

bool TAzurePopulator::DeleteEntity(const QString& tableName, const TTableEntity& entity)
{
    RequireTable(tableName, "DeleteEntity");
    return Attempt([&] { FTables.DeleteEntity(tableName, entity); });
}

std::optional<QList<TTableEntity>> TAzurePopulator::QueryEntities(const QString& tableName, const QString& key)
{
    RequireTable(tableName, "QueryEntities");
    std::optional<QList<TTableEntity>> rows;
    Attempt([&] { rows = FTables.QueryEntities(tableName, key); });
    return rows;
}

QString TAzurePopulator::QueryEntitiesXML(const QString& tableName, const QString& key)
{
    RequireTable(tableName, "QueryEntities");
    QString xml;
    Attempt([&] { xml = FTables.QueryEntitiesXML(tableName, key); });
    return xml;
}

TAmazonPopulator::TAmazonPopulator(const TCloudConnection& connection)
    : TCloudPopulator(connection, std::make_unique<TAmazonStorageService>(connection),
                      {.ContainerType = cftBucket,
                       .CreatingContainer = "Creating Amazon Bucket: %s",
                       .DeletingContainer = "Deleting Amazon Bucket: %s",
                       .DeletingFolder = "Deleting Amazon Virtual Folder: %s",
                       .DeletingBlob = "Deleting Amazon Object: %s",
                       .UploadingAtOnce = "Uploading File to Amazon. From: %1:s, To: %0:s",
                       .Uploading = "Uploading File to Amazon. From: %1:s, To: %0:s",
                       .Downloading = "Downloading Amazon From: %s, to: %s",
                       .BlankInNames = '_'})
{}

std::unique_ptr<TCloudPopulator> CreatePopulator(const TCloudConnection& connection)
{
    if (connection.CloudType == cctAmazon)
        return std::make_unique<TAmazonPopulator>(connection);
    return std::make_unique<TAzurePopulator>(connection);
}
