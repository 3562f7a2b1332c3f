#pragma once

#include "lumbra/dataio/ado/ADOMetadata.h"
#include "lumbra/dataio/wizard/ObjectSelection.h"

class TDataMigrationService;
class TDLSQLiteMetadata;
class TMetadataList;

/// Turns the wizard's choices into the source's model, and into a service that runs.
/// The list outlives it, and its current database is one side of every transfer. Main thread only.
class TTransferRun {
public:
    /// Gets the service when it is set up, and has to execute it.
    using TExecutor = std::function<void(TDataMigrationService&)>;

    explicit TTransferRun(TMetadataList& databases) : FDatabases(databases) {}

    QString GetCurrentAlias() const;
    QStringList GetOtherAliases() const;
    /// Connects to a data source anew, and asks the event while it waits for that. Tables that cannot be read are
    /// reported to the program's exception handler.
    const TBaseMetadata& ReadSourceModel(const TWizardChoices& choices, const TOdbcWaitEvent& onWait);
    /// What the transfer would replace in its destination. A script tells nothing of that.
    QStringList ListReplaced(const TWizardChoices& choices, const TObjectSelection& selection);
    /// Raises before any service runs for a database that is not open, and for a file that cannot be opened.
    /// A data source's tables are those of the last ReadSourceModel.
    void Run(const TWizardChoices& choices, const TObjectSelection& selection, const TExecutor& execute);

private:
    TDLSQLiteMetadata& Current() const;
    TDLSQLiteMetadata& FindOpen(const QString& alias) const;
    bool BelongsToOpenDatabase(const QString& fileName) const;
    void ConnectToSource(const QString& connectionString);
    void CopyDatabase(const TWizardChoices& choices, const TObjectSelection& selection, const TExecutor& execute);
    void ExportScript(const TWizardChoices& choices, const TObjectSelection& selection, const TExecutor& execute);
    void ImportScript(const TWizardChoices& choices, const TExecutor& execute);
    void ImportADO(const TWizardChoices& choices, const TObjectSelection& selection, const TExecutor& execute);

    TMetadataList& FDatabases;
    TADODatabase FADODatabase;
    TADOMetadata FADOMetadata;
};
