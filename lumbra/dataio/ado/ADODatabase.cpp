#include "lumbra/dataio/ado/ADODatabase.h"

#include "lumbra/core/Identifiers.h"
#include "lumbra/dataio/ado/DataLinks.h"
#include "platform/rtl/Localize.h"

namespace {

constexpr QStringView QuotePairs[] = {u"\"\"", u"[]", u"``"};

} // namespace

void TADOConnection::SetConnected(bool value)
{
    if (value == GetConnected())
        return;
    FConnectionObject.reset();
    FTransactionLevel = 0;
    if (value)
        Connect();
}

void TADOConnection::Connect()
{
    FConnectionObject = std::make_shared<TOdbcThread>(WithDriverDefaults(ResolveDataLink(ConnectionString)), FOnWait);
}

void TADOConnection::SetOnWait(const TOdbcWaitEvent& value)
{
    FOnWait = value;
    if (FConnectionObject)
        FConnectionObject->OnWait = value;
}

const TOdbcThreadRef& TADOConnection::GetConnectionObject()
{
    if (!FConnectionObject)
        throw EADOError(Localize("Database not connected."));
    if (FConnectionObject->IsGivenUp()) {
        FTransactionLevel = 0;
        Connect();
    }
    return FConnectionObject;
}

void TADOConnection::BeginTrans()
{
    if (!InTransaction())
        GetConnectionObject()->Run(std::mem_fn(&TOdbcConnection::BeginTransaction));
    ++FTransactionLevel;
}

void TADOConnection::CommitTrans()
{
    if (FTransactionLevel <= 1)
        GetConnectionObject()->Run(std::mem_fn(&TOdbcConnection::Commit));
    FTransactionLevel = std::max(FTransactionLevel - 1, 0);
}

void TADOConnection::RollbackTrans()
{
    GetConnectionObject()->Run(std::mem_fn(&TOdbcConnection::Rollback));
    FTransactionLevel = 0;
}

void TADODatabase::DoConnect()
{
    FConnection.SetConnected(true);
    const QString quote = FConnection.GetConnectionObject()->Run(std::mem_fn(&TOdbcConnection::GetIdentifierQuote));
    const auto pair = std::ranges::find_if(QuotePairs, [&](QStringView known) { return known.startsWith(quote); });
    FQuotePair = pair == std::end(QuotePairs) ? 0 : pair - QuotePairs;
}

QString TADODatabase::QuoteName(const QString& name) const
{
    const QChar closing = QuotePairs[FQuotePair].back();
    return QuotePairs[FQuotePair].front() + QString(name).replace(closing, QString(2, closing)) + closing;
}

QString TADODatabase::QuoteQualifiedName(const QString& schema, const QString& name) const
{
    return schema.isEmpty() ? QuoteName(name) : QuoteName(schema) + u'.' + QuoteName(name);
}

QString TADODatabase::QuoteTableName(const QString& tableName) const
{
    const TQualifiedName name = SplitQualifiedName(tableName);
    return QuoteQualifiedName(name.Schema, name.Name);
}

std::unique_ptr<TZentAdoDataSet> TADODatabase::ExecuteCommand(const QString& sql)
{
    return std::make_unique<TZentAdoDataSet>(FConnection.GetConnectionObject(), sql);
}

std::unique_ptr<TZentAdoDataSet> TADODatabase::OpenTableIntf(const QString& tableName)
{
    std::exception_ptr firstFailure;
    for (std::size_t attempt = 0; attempt < std::size(QuotePairs); ++attempt) {
        try {
            return ExecuteCommand("select * from " + QuoteTableName(tableName));
        } catch (const EADOError&) {
            if (!firstFailure)
                firstFailure = std::current_exception();
            FQuotePair = (FQuotePair + 1) % std::size(QuotePairs);
        }
    }
    std::rethrow_exception(firstFailure);
}
