#include "lumbra/dataio/Services.h"

#include "lumbra/core/Startup.h"
#include "lumbra/dataio/migration/Destination.h"
#include "lumbra/dataio/migration/SQLiteToSQLiteDb.h"
#include "lumbra/dataio/migration/SQLiteToSQLiteScript.h"
#include "lumbra/dataio/rows/FieldMapping.h"
#include "lumbra/dataio/rows/GenerateRandomData.h"
#include "lumbra/dataio/rows/SetCells.h"
#include "lumbra/dataio/wizard/DataTransferWizard.h"
#include "lumbra/schema/model/Metadata.h"

TModalResult TDataTransferWizard::Execute()
{
    Assert(FMetadataList, "The wizard needs the list of open databases");
    return TDataTransferWizardForm(*FMetadataList).ShowModal();
}

void TObjectCopier::CopyObjects(const QList<QObject*>& objects, TDLSQLiteMetadata& source, TDLSQLiteMetadata& target)
{
    TSQLiteToSQLiteDb service;
    service.InitGlobalOptions();
    service.GetOptions().IncludeDBProperties = false;
    service.SetSourceMetadata(&source);
    service.SetDest(target.GetDatabase());
    for (QObject* object : objects)
        service.GetOptions().ObjectOptions.emplace_back(CheckedCast<TMetadataBaseItem>(object));
    service.Execute();
}

bool TMapFieldsVcl::DataMapFields(TDataSet& source, TDataSet& dest, QStringList& sourceFields, QStringList& destFields,
                                  const QString& prompt)
{
    sourceFields.clear();
    destFields.clear();
    TfrmFieldMapping form(source, dest, prompt);
    if (form.ShowModal() != mrOk)
        return false;
    form.CollectResult(sourceFields, destFields);
    return true;
}

bool TBulkEdits::GenerateRandomData(TDLSQLiteDatabase& database, const QString& tableName, qint64& recordCount)
{
    TfrmGenerateRandomData form(database, tableName, recordCount);
    form.ShowModal();
    recordCount = form.GetRandomRecordCount();
    return form.GetDataModified();
}

void TBulkEdits::SetSelectedCellsValue(TZentDBGrid& grid, TDLSQLiteDatabase&, const QVariant& value)
{
    ::SetSelectedCellsValue(grid, value);
}

void StartDataIO(TStartup& startup)
{
    startup.OnShutdown(ClearDataMigrationServices);
    RegisterDataMigrationService(CreateMigrationService<TDataMigrationService>);
    RegisterDataMigrationService(CreateMigrationService<TSQLiteToSQLiteDb>);
    RegisterDataMigrationService(CreateMigrationService<TBaseDatabaseToSQLite>);
    RegisterDataMigrationService(CreateMigrationService<TSQLiteToSQLiteScript>);

    startup.Keep(RegisterServiceClass<TDataTransferWizard, IDataTransferWizard>());
    startup.Keep(RegisterServiceClass<TObjectCopier, IObjectCopier>());
    startup.Keep(RegisterServiceClass<TMapFieldsVcl, IMapFields>());
    startup.Keep(RegisterServiceClass<TBulkEdits, IRandomData, ICellValues>());
}
