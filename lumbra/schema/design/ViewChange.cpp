#include "lumbra/schema/design/Planning.h"

TDesignChange PlanViewChange(const TSQLiteViewInfo* source, const TSQLiteViewInfo& design)
{
    TDesignChange change = BeginChange(source, design);
    const bool staysInPlace = source && !ChangesSchema(change) && !ChangesName(change);
    if (staysInPlace && !Differs(source, design, {"Triggers", "AsClause", "Columns"}))
        return change;
    CheckComplete(source);

    const std::unique_ptr<TSQLiteViewInfo> built = CloneObject(&design);
    built->SetViewName(QuoteName(change.Name));
    built->SetIsTemporary(IsTempSchema(change.Name.Schema));
    KeepTriggersWithObject(change, built->GetTriggers());
    if (source)
        change.KeptTriggers = FindKeptTriggers(source->GetTriggers(), built->GetTriggers());

    QStringList& script = change.Statements;
    script += GenerateSavepointSQL(DesignSavepoint);
    if (source)
        script += GenerateDropViewSQL(*source);
    script += GenerateCreateViewSQL(*built);
    for (const TSQLiteTriggerInfo* trigger : *built->GetTriggers()) {
        const QString stored =
            StoredStatement(*trigger, staysInPlace ? source->GetTriggers() : nullptr, change.Name.Schema);
        script += stored.isEmpty() ? GenerateViewTriggerSQL(*built, *trigger) : stored;
    }
    script += GenerateReleaseSQL(DesignSavepoint);
    return change;
}
