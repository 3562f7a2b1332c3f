#pragma once

// This room's answers to what the shell asks for. Each is made for one command and has no state beyond it.

#include "lumbra/shell/ShellServices.h"

class TStartup;

/// Shows the transfer wizard.
class TDataTransferWizard : public TObject, public IDataTransferWizard {
    Q_OBJECT
    Q_INTERFACES(IDataTransferWizard)
public:
    TMetadataList* GetMetadataList() const override { return FMetadataList; }
    void SetMetadataList(TMetadataList* value) override { FMetadataList = value; }
    TModalResult Execute() override;

private:
    TMetadataList* FMetadataList = nullptr;
};

/// Copies pasted or dropped objects with the transfer between two SQLite databases.
class TObjectCopier : public TObject, public IObjectCopier {
    Q_OBJECT
    Q_INTERFACES(IObjectCopier)
public:
    void CopyObjects(const QList<QObject*>& objects, TDLSQLiteMetadata& source, TDLSQLiteMetadata& target) override;
};

/// Shows the field mapping dialog.
class TMapFieldsVcl : public TObject, public IMapFields {
    Q_OBJECT
    Q_INTERFACES(IMapFields)
public:
    bool DataMapFields(TDataSet& source, TDataSet& dest, QStringList& sourceFields, QStringList& destFields,
                       const QString& prompt) override;
};

/// The two commands of the data grid that write many values at once.
class TBulkEdits : public TObject, public IRandomData, public ICellValues {
    Q_OBJECT
    Q_INTERFACES(IRandomData ICellValues)
public:
    bool GenerateRandomData(TDLSQLiteDatabase& database, const QString& tableName, qint64& recordCount) override;
    void SetSelectedCellsValue(TZentDBGrid& grid, TDLSQLiteDatabase& database, const QVariant& value) override;
};

/// Registers these services and the migration services, before the main view model is created.
void StartDataIO(TStartup& startup);
