#include "erp/foundation/cloud/AzureTableService.h"

#include "erp/foundation/cloud/AzureSignature.h"
#include "platform/rtl/RapidJson.h"
#include "platform/rtl/Text.h"

#include <QUrl>

#include <rapidjson/document.h>
#include <rapidjson/stringbuffer.h>
#include <rapidjson/writer.h>

namespace {

constexpr const char* LastVersionWithAtom = "2015-04-05";

TStorageRequest JsonRequest(const QByteArray& method, const QByteArray& path, const QByteArray& body = {})
{
    const THttpHeaders headers = {{"Accept", "application/json;odata=nometadata"},
                                  {"Content-Type", "application/json"},
                                  {"DataServiceVersion", "3.0"}};
    return {method, path, {}, headers, body};
}

TStorageRequest RowRequest(const QByteArray& method, const QString& table, const TTableEntity& entity)
{
    const auto literal = [](const QString& key) { return QUrl::toPercentEncoding(QuotedStr(key), "'"); };
    const QByteArray keys = "(PartitionKey=" + literal(entity.PartitionKey) + ",RowKey=" + literal(entity.RowKey) + ')';
    TStorageRequest request = JsonRequest(method, QUrl::toPercentEncoding(table) + keys);
    request.Headers.Set("If-Match", "*");
    return request;
}

TStorageRequest PartitionQuery(const QString& table, const QString& partitionKey)
{
    TStorageRequest request = JsonRequest("GET", QUrl::toPercentEncoding(table) + "()");
    request.Query["$filter"] = "PartitionKey eq " + QuotedStr(partitionKey);
    return request;
}

QByteArray ToJson(const QMap<QString, QString>& members)
{
    rapidjson::StringBuffer buffer;
    rapidjson::Writer writer(buffer);
    writer.StartObject();
    for (const auto& [name, value] : members.asKeyValueRange()) {
        writer.Key(name.toUtf8().constData());
        writer.String(value.toUtf8().constData());
    }
    writer.EndObject();
    return buffer.GetString();
}

QByteArray ToJson(const TTableEntity& entity)
{
    QMap<QString, QString> members = entity.Columns;
    members["PartitionKey"] = entity.PartitionKey;
    members["RowKey"] = entity.RowKey;
    return ToJson(members);
}

QList<TTableEntity> ReadEntities(const QByteArray& json)
{
    rapidjson::Document reply;
    reply.Parse<rapidjson::kParseIterativeFlag>(json.constData(), json.size());
    if (reply.HasParseError() || !reply.IsObject() || !reply.HasMember("value") || !reply["value"].IsArray())
        throw ENetError("The table storage did not answer with rows");

    QList<TTableEntity> entities;
    for (const rapidjson::Value& row : reply["value"].GetArray()) {
        if (!row.IsObject())
            throw ENetError("The table storage answered with a malformed row");
        QMap<QString, QString> columns;
        for (const auto& member : row.GetObject())
            if (member.value.IsString())
                columns[member.name.GetString()] = member.value.GetString();
        entities.append({columns.take("PartitionKey"), columns.take("RowKey"), columns});
    }
    return entities;
}

} // namespace

TAzureTableService::TAzureTableService(const TCloudConnection& account)
    : FClient(account, account.TableEndpoint, SignAzureTableRequest)
{}

void TAzureTableService::CreateTable(const QString& table)
{
    FClient.Execute(JsonRequest("POST", "Tables", ToJson(QMap<QString, QString>{{"TableName", table}})));
}

void TAzureTableService::InsertEntity(const QString& table, const TTableEntity& entity)
{
    FClient.Execute(JsonRequest("POST", QUrl::toPercentEncoding(table), ToJson(entity)));
}

void TAzureTableService::UpdateEntity(const QString& table, const TTableEntity& entity)
{
    TStorageRequest request = RowRequest("PUT", table, entity);
    request.Body = ToJson(entity);
    FClient.Execute(request);
}

void TAzureTableService::DeleteEntity(const QString& table, const TTableEntity& entity)
{
    FClient.Execute(RowRequest("DELETE", table, entity));
}

QList<TTableEntity> TAzureTableService::QueryEntities(const QString& table, const QString& partitionKey)
{
    QList<TTableEntity> entities;
    TStorageRequest request = PartitionQuery(table, partitionKey);
    do {
        const THttpResponse page = FClient.Execute(request);
        entities += ReadEntities(page.Body);
        for (const QByteArray name : {"NextPartitionKey", "NextRowKey"}) {
            request.Query.remove(name);
            if (const QByteArray next = page.Headers.Value("x-ms-continuation-" + name); !next.isEmpty())
                request.Query[name] = next;
        }
    } while (request.Query.contains("NextPartitionKey"));
    return entities;
}

QString TAzureTableService::QueryEntitiesXML(const QString& table, const QString& partitionKey)
{
    TStorageRequest request = PartitionQuery(table, partitionKey);
    request.Headers = {{"Accept", "application/atom+xml"}, {"x-ms-version", LastVersionWithAtom}};
    return QString::fromUtf8(FClient.Execute(request).Body);
}
