#include "lumbra/dataio/wizard/TransferRun.h"

#include "lumbra/dataio/ado/DataLinks.h"
#include "lumbra/dataio/migration/ADOToSQLiteDb.h"
#include "lumbra/dataio/migration/SQLiteScriptToSQLite.h"
#include "lumbra/dataio/migration/SQLiteToSQLiteDb.h"
#include "lumbra/dataio/migration/SQLiteToSQLiteScript.h"
#include "lumbra/schema/model/MetadataList.h"
#include "lumbra/shell/tools/DatabaseFiles.h"
#include "platform/rtl/Guard.h"
#include "platform/rtl/Localize.h"
#include "platform/rtl/SharedFile.h"
#include "platform/rtl/Streams.h"

#include <QSaveFile>

namespace {

void SetUp(TDataMigrationService& service, TObjectTransferOptions& options, const TWizardChoices& choices,
           const TObjectSelection& selection)
{
    service.InitGlobalOptions();
    options.EmptyDestination = choices.EmptyDestination;
    options.DropDestination = choices.DropDestination;
    options.UseTransaction = choices.UseTransaction;
    service.InitDetailOptions();
    ApplyObjectSelection(selection, options.ObjectOptions);
}

void SetUp(TSQLiteToSQLite& service, TDLSQLiteMetadata& source, const TWizardChoices& choices,
           const TObjectSelection& selection)
{
    service.SetSourceMetadata(&source);
    SetUp(service, service.GetOptions(), choices, selection);
    service.GetOptions().PreserveRowID = choices.PreserveRowID;
    service.GetOptions().IncludeDBProperties = choices.IncludeDBProperties;
}

} // namespace

TDLSQLiteMetadata& TTransferRun::Current() const
{
    Assert(FDatabases.GetCurrentMetadata(), "A transfer needs a current database");
    return *FDatabases.GetCurrentMetadata();
}

QString TTransferRun::GetCurrentAlias() const
{
    return Current().GetAliasName();
}

QStringList TTransferRun::GetOtherAliases() const
{
    QStringList aliases;
    for (const TDLSQLiteMetadata* metadata : FDatabases) {
        if (metadata != &Current() && metadata->GetDatabase()->GetConnected())
            aliases.append(metadata->GetAliasName());
    }
    return aliases;
}

TDLSQLiteMetadata& TTransferRun::FindOpen(const QString& alias) const
{
    TDLSQLiteMetadata* metadata = FDatabases.FindAlias(alias);
    if (!metadata || !metadata->GetDatabase()->GetConnected())
        throw Exception(Localize("The database %s is not open.", alias));
    return *metadata;
}

bool TTransferRun::BelongsToOpenDatabase(const QString& fileName) const
{
    for (const TDLSQLiteMetadata* metadata : FDatabases) {
        for (const TOpenSchema& schema : metadata->GetDatabase()->GetDatabases()) {
            if (BelongsToDatabase(fileName, schema.FileName))
                return true;
        }
    }
    return false;
}

void TTransferRun::ConnectToSource(const QString& connectionString)
{
    // A driver with its own copy of SQLite would break our locks, and "Drop" would hit the source itself.
    const auto refuseIfOpen = [this](const QString& fileName) {
        if (!BelongsToOpenDatabase(fileName))
            return;
        FADODatabase.Close();
        throw Exception(Localize("%s is open in this program. Import from it as an SQLite database.", fileName));
    };
    refuseIfOpen(TConnectionParts::Parse(ResolveDataLink(connectionString)).Database);
    FADODatabase.GetConnection().ConnectionString = connectionString;
    FADODatabase.Open();
    // Behind the name of a data source, only the driver knows the file.
    refuseIfOpen(
        FADODatabase.GetConnection().GetConnectionObject()->Run(std::mem_fn(&TOdbcConnection::GetDatabaseName)));
}

const TBaseMetadata& TTransferRun::ReadSourceModel(const TWizardChoices& choices, const TOdbcWaitEvent& onWait)
{
    if (choices.Way != TTransferWay::FromADO)
        return choices.IsExport() ? Current() : FindOpen(choices.Partner);

    FADOMetadata.SetDatabase(&FADODatabase);
    FADOMetadata.Disconnect();
    FADODatabase.GetConnection().SetOnWait(onWait);
    ConnectToSource(choices.Partner);
    FADOMetadata.TypeMappings = &Current().GetDatabase()->GetTypeMappings();
    try {
        FADOMetadata.Refresh();
    } catch (const ESchemaReport&) {
        HandleException();
    }
    return FADOMetadata;
}

QStringList TTransferRun::ListReplaced(const TWizardChoices& choices, const TObjectSelection& selection)
{
    QStringList names;
    if (choices.HasObjects() && choices.Way != TTransferWay::ToScript)
        Run(choices, selection, [&](const TDataMigrationService& service) { names = service.ListReplaced(); });
    return names;
}

void TTransferRun::Run(const TWizardChoices& choices, const TObjectSelection& selection, const TExecutor& execute)
{
    switch (choices.Way) {
    case TTransferWay::ToDatabase:
    case TTransferWay::FromDatabase: return CopyDatabase(choices, selection, execute);
    case TTransferWay::ToScript: return ExportScript(choices, selection, execute);
    case TTransferWay::FromScript: return ImportScript(choices, execute);
    case TTransferWay::FromADO: return ImportADO(choices, selection, execute);
    }
}

void TTransferRun::CopyDatabase(const TWizardChoices& choices, const TObjectSelection& selection,
                                const TExecutor& execute)
{
    TDLSQLiteMetadata& other = FindOpen(choices.Partner);
    TSQLiteToSQLiteDb service;
    service.SetDest((choices.IsExport() ? other : Current()).GetDatabase());
    SetUp(service, choices.IsExport() ? Current() : other, choices, selection);
    execute(service);
}

void TTransferRun::ExportScript(const TWizardChoices& choices, const TObjectSelection& selection,
                                const TExecutor& execute)
{
    if (BelongsToOpenDatabase(choices.Partner))
        throw Exception(Localize("The script would replace the open database %s.", choices.Partner));
    QSaveFile file(choices.Partner);
    OpenFile(file, QIODevice::WriteOnly);
    TSQLiteToSQLiteScript service;
    service.SetDest(&file);
    SetUp(service, Current(), choices, selection);
    TSQLiteToSQLiteScriptOptions& options = service.GetOptions();
    options.WriteEncodingPreamble = choices.WritePreamble;
    options.IncludeComments = true;
    options.Encoding = GetScriptEncoding(choices);
    options.IncludeColumnList = choices.IncludeColumnList;
    execute(service);
}

void TTransferRun::ImportScript(const TWizardChoices& choices, const TExecutor& execute)
{
    TSharedFile file(choices.Partner);
    OpenFile(file, QIODevice::ReadOnly);
    TSQLiteScriptToSQLite service;
    service.SetSource(&file);
    service.SetDest(Current().GetDatabase());
    service.InitGlobalOptions();
    service.GetOptions().UseTransaction = choices.UseTransaction && !choices.ScriptUsesTransaction;
    service.GetOptions().Encoding = GetScriptEncoding(choices);
    execute(service);
}

void TTransferRun::ImportADO(const TWizardChoices& choices, const TObjectSelection& selection, const TExecutor& execute)
{
    TADOToSQLiteDb service;
    service.SetSourceMetadata(&FADOMetadata);
    service.SetDest(Current().GetDatabase());
    SetUp(service, service.GetOptions(), choices, selection);
    service.GetOptions().PrefixIndexName = choices.PrefixIndexName;
    service.GetOptions().IncludeConstraints = choices.ObjectTypes.Constraints;
    execute(service);
}
