#include "lumbra/schema/design/Planning.h"

TDesignChange PlanVirtualTableChange(const TSQLiteVirtualTableInfo* source, const TSQLiteVirtualTableInfo& design)
{
    TDesignChange change = BeginChange(source, design);
    if (!source) {
        change.Statements = {GenerateSavepointSQL(DesignSavepoint), GenerateCreateVirtualTableSQL(design)};
        change.StatementsAfterCopy = {GenerateReleaseSQL(DesignSavepoint)};
        return change;
    }

    const bool rebuilds = ChangesSchema(change) || Differs(source, design, {"ModuleName", "ModuleArguments"});
    if (rebuilds)
        CheckComplete(source);
    const QString& schema = change.Name.Schema;
    const QStringList renames = RenameStatements(*source, change);
    if (!rebuilds) {
        change.Statements = RenameScript(schema, renames);
        return change;
    }

    // The old table steps aside in the legacy way, or views and triggers would follow it and be dropped with it.
    const TPendingCopy copy{FreeTableName(*source, change.Former->Name.Schema), {schema, change.Former->Name.Name}};
    const std::unique_ptr<TSQLiteVirtualTableInfo> built = CloneObject(&design);
    built->SetTableName(QuoteName(copy.Dest));
    change.Statements = {LegacyAlterTableSQL(schema, TSwitch::On), GenerateSavepointSQL(DesignSavepoint),
                         GenerateRenameVirtualTableSQL(*source, QuoteName(copy.Source)),
                         GenerateCreateVirtualTableSQL(*built)};
    change.BuildsTable = true;
    change.Copy = copy;
    change.StatementsAfterCopy << GenerateDropTableByNameSQL(copy.Source.Schema, copy.Source.Name)
                               << LegacyAlterTableSQL(schema, TSwitch::Off) << renames
                               << GenerateReleaseSQL(DesignSavepoint);
    return change;
}
