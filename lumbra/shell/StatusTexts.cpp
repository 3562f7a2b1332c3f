#include "lumbra/shell/StatusTexts.h"

#include "lumbra/binding/PropertyBinding.h"
#include "lumbra/shell/MainViewModel.h"
#include "lumbra/sqlite/dataset/SQLDataSet.h"
#include "lumbra/ui/settings/Settings.h"
#include "platform/rtl/Localize.h"

namespace {

constexpr std::chrono::milliseconds DescriptionDelay(100);

QString Labelled(const QString& label, const QString& value)
{
    return Localize(label) + ": " + value;
}

QString DescribeItem(const QObject* object)
{
    if (const auto* table = qobject_cast<const TSQLiteTableInfo*>(object))
        return Labelled("Table", table->GetName());
    if (const auto* view = qobject_cast<const TSQLiteViewInfo*>(object))
        return Labelled("View", view->GetName());
    if (const auto* table = qobject_cast<const TSQLiteVirtualTableInfo*>(object))
        return Labelled("Virtual Table", table->GetName());
    return {};
}

QString DescribeDatabase(const TDLSQLiteDatabase& database)
{
    const bool readOnly = database.GetConnected() && database.GetDatabaseReadOnly(MainSchemaName);
    return Labelled("Database", database.GetAliasName()) + (readOnly ? Localize(" (read-only)") : QString());
}

QString DescribeFile(const QString& fileName)
{
    return Labelled("File", IsMemoryDatabase(fileName) ? Localize("<none>") : fileName);
}

QString DescribeRecord(const TDLSQLDataSet& rows)
{
    if (rows.ValidRecordCount())
        return Localize("Record %d of %d", rows.GetRecordIndex() + 1, rows.GetRecordCount());
    return Localize("Record %d of at least %d", rows.GetRecordIndex() + 1, rows.GetLastRecNo());
}

} // namespace

TStatusTexts::TStatusTexts(TLumbraMainViewModel& main) : FMain(main)
{
    FRows.OnStateChange = {this, [this](QObject*) { QueueRecordNumber(); }};
    FRows.OnDataChange = {this, [this](QObject*, TField*) { QueueRecordNumber(); }};
    PropertyBinding().Add(&main, "CurrentDataSet", &FRows, "DataSet");
    main.AddObserver({this, &TStatusTexts::MainChanged});
    // An alias or the current table may have been renamed.
    main.GetMetadataList()->AddObserver(
        TZentCollectionNotifyEvent(this, [this](QObject*, QObject*, auto) { QueueDescriptions(); }));
    UpdateStatusDescriptions();
}

void TStatusTexts::MainChanged(QObject*, const QString& propertyName)
{
    if (propertyName == u"CurrentMetadata" || propertyName == u"CurrentObject")
        QueueDescriptions();
    else if (propertyName == u"CurrentDataSet")
        QueueRecordNumber();
    else if (propertyName == u"DesignModified")
        FMain.SetQueryStatus(Localize(FMain.GetDesignModified() ? "Modified - click apply to save changes." : "Ready"));
}

void TStatusTexts::QueueDescriptions()
{
    FAsync->DoAfter({this, &TStatusTexts::UpdateStatusDescriptions}, DescriptionDelay, toIfNotQueued);
}

void TStatusTexts::UpdateStatusDescriptions()
{
    const TDLSQLiteDatabase* database = FMain.CurrentDatabase();
    if (database && database->IsBusy())
        return QueueDescriptions();
    FMain.SetItemDescription(DescribeItem(FMain.GetCurrentObject()));
    FMain.SetDatabaseDescription(database ? DescribeDatabase(*database) : Localize("No database"));
    FMain.SetFileDescription(database ? DescribeFile(database->GetFileName()) : QString());
}

void TStatusTexts::QueueRecordNumber()
{
    FAsync->DoLater({this, &TStatusTexts::UpdateRecordNumberStatus}, toIfNotQueued);
}

void TStatusTexts::UpdateRecordNumberStatus()
{
    const auto* rows = qobject_cast<const TDLSQLDataSet*>(FMain.GetCurrentDataSet());
    if (!rows)
        return;
    if (rows->GetDatabase() && rows->GetDatabase()->IsBusy())
        return FAsync->DoAfter({this, &TStatusTexts::UpdateRecordNumberStatus}, DescriptionDelay, toIfNotQueued);
    const bool shown = rows->GetActive() && FMain.Settings().GetShowResults() != srText;
    FMain.SetRecordNumberStatus(shown ? DescribeRecord(*rows) : QString());
}
