#include "lumbra/schema/design/Planning.h"
#include "lumbra/schema/items/SQLText.h"

namespace {

QString CreateView(const TSQLiteViewInfo* source, const TSQLiteViewInfo& view)
{
    // A column without an alias is named after its text, so a query that was left alone keeps its very spelling.
    if (source && source->GetAsClause() == view.GetAsClause())
        return GenerateCreateViewSQL(view, ViewQuery(source->GetSQL()));
    // Put into double quotes, a mistyped name would be a text instead of an error.
    if (GetIdentifierQuoteChars().startsWith(u'"'))
        return GenerateCreateViewSQL(view, view.GetAsClause());
    return GenerateCreateViewSQL(view);
}

} // namespace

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

    QStringList& script = change.Statements;
    script += GenerateSavepointSQL(DesignSavepoint);
    if (source)
        script += GenerateDropViewSQL(*source);
    script += CreateView(source, *built);
    for (const TSQLiteTriggerInfo* trigger : *built->GetTriggers()) {
        const QString stored =
            StoredStatement(*trigger, staysInPlace ? source->GetTriggers() : nullptr, change.Name.Schema);
        script += stored.isEmpty() ? GenerateViewTriggerSQL(*built, *trigger) : stored;
    }
    script += GenerateReleaseSQL(DesignSavepoint);
    return change;
}
