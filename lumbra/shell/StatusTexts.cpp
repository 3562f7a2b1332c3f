#include "lumbra/shell/StatusTexts.h"

#include "lumbra/schema/viewmodels/RowsViewModel.h"
#include "lumbra/shell/MainViewModel.h"
#include "lumbra/shell/tabs/Tabs.h"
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
    const int unstored = rows.GetState() == dsInsert ? 1 : 0;
    if (rows.ValidRecordCount())
        return Localize("Record %d of %d", rows.GetRecordIndex() + 1, rows.GetRecordCount() + unstored);
    return Localize("Record %d of at least %d", rows.GetRecordIndex() + 1, rows.GetLastRecNo() + unstored);
}

} // namespace

TStatusTexts::TStatusTexts(TLumbraMainViewModel& main) : FMain(main)
{
    FRows.OnStateChange = {this, [this](QObject*) { QueueRecordNumber(); }};
    FRows.OnDataChange = {this, [this](QObject*, TField*) { QueueRecordNumber(); }};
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
    else if (propertyName == u"CurrentDataSet" || propertyName == u"SelectedViewModel")
        FollowRows();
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

void TStatusTexts::FollowRows()
{
    const auto* tab = qobject_cast<const TRowsViewModel*>(FMain.Tabs().TabOnShow());
    TDataSet* focused = FMain.GetCurrentDataSet();
    FRows.SetDataSet(focused || !tab ? focused : &tab->Rows());
    QueueRecordNumber();
}

void TStatusTexts::QueueRecordNumber()
{
    FAsync->DoLater({this, &TStatusTexts::UpdateRecordNumberStatus}, toIfNotQueued);
}

void TStatusTexts::UpdateRecordNumberStatus()
{
    const auto* rows = qobject_cast<const TDLSQLDataSet*>(FRows.GetDataSet());
    if (!rows)
        return FMain.SetRecordNumberStatus({});
    if (rows->GetDatabase() && rows->GetDatabase()->IsBusy())
        return FAsync->DoAfter({this, &TStatusTexts::UpdateRecordNumberStatus}, DescriptionDelay, toIfNotQueued);
    const bool shown = rows->GetActive() && FMain.Settings().GetShowResults() != srText;
    FMain.SetRecordNumberStatus(shown ? DescribeRecord(*rows) : QString());
}
