#include "lumbra/views/tree/RecordCounter.h"

#include "lumbra/binding/ActionBinding.h"
#include "lumbra/core/logging/Logging.h"
#include "lumbra/schema/items/Identifier.h"
#include "lumbra/schema/viewmodels/DataSetFields.h"
#include "platform/rtl/Guard.h"
#include "platform/rtl/Text.h"

#include <QScopedValueRollback>

namespace {

constexpr std::chrono::milliseconds CheckInterval(100);
constexpr std::chrono::milliseconds QuietTime(1000);
/// How long one check goes on beginning counts on the main connection, and how long each of them may take.
constexpr std::chrono::milliseconds SliceTime(100);

QString QuotedObjectName(const QString& objectName)
{
    const TQualifiedName name = SplitObjectName(objectName);
    return QuoteName(name.Schema, name.Name);
}

QStringList CountedObjects(const TDLSQLiteMetadata& metadata)
{
    QStringList names;
    const auto add = [&](const auto* objects) {
        for (const TMetadataBaseItem* object : *objects)
            names.append(object->GetName());
    };
    add(metadata.GetTables());
    add(metadata.GetViews());
    add(metadata.GetVirtualTables());
    return names;
}

/// Nothing while another program has locked the file.
std::optional<qint64> CountOnMainConnection(TDLSQLiteDatabase& database, const QString& objectName)
{
    const TDLSQLiteDatabase::TNoWaiting noWaiting(database);
    const QScopedValueRollback<TProgressEvent> progress(
        database.OnProgress, [limit = QDeadlineTimer(SliceTime)](QObject*, bool& goOn) { goOn = !limit.hasExpired(); });
    try {
        // count(*) is one instruction, which nothing can interrupt.
        return database.GetStringValue("select count(1) from " + QuotedObjectName(objectName)).toLongLong();
    } catch (const ESQLiteException& failure) {
        if (IsLockFailure(failure))
            return std::nullopt;
        TLogging::LogFailure("TRecordCounter.Count", std::current_exception());
        return TRecordCounter::NoCount;
    }
}

} // namespace

TRecordCountTask::TRecordCountTask(QString aliasName, const QString& objectName, TNotifyEvent onTerminate)
    : TQueryTask("select count(*) from " + QuotedObjectName(objectName), std::move(onTerminate)),
      AliasName(std::move(aliasName)), ObjectName(objectName)
{}

TRecordCounter::TRecordCounter()
{
    FAsync->DoEvery(
        [this] {
            Guard([this] { Check(); });
            return true;
        },
        CheckInterval);
}

void TRecordCounter::SetMetadataList(TMetadataList* value)
{
    if (value == FMetadataList)
        return;
    const TZentCollectionNotifyEvent observer(this, &TRecordCounter::MetadataListNotify);
    if (FMetadataList) {
        ActionBinding().RemoveBindingsForObject(this);
        FMetadataList->RemoveObserver(observer);
    }
    FMetadataList = value;
    if (value) {
        ActionBinding().Add(value, "AfterRefresh", this, "MetadataAfterRefresh");
        ActionBinding().Add(value, "OnChange", this, "MetadataChange");
        value->AddObserver(observer);
    }
    ScheduleAll();
}

void TRecordCounter::SetEnabled(bool value)
{
    if (std::exchange(FEnabled, value) != value)
        ScheduleAll();
}

void TRecordCounter::ScheduleAll()
{
    FMetadataTasks.clear();
    if (!FMetadataList)
        return;
    for (TDLSQLiteMetadata* metadata : *FMetadataList)
        MetadataChange(metadata);
}

void TRecordCounter::MetadataChange(QObject* Sender)
{
    auto* metadata = qobject_cast<TDLSQLiteMetadata*>(Sender);
    if (!FEnabled || !metadata || !metadata->GetDatabase())
        return;
    auto task =
        std::ranges::find_if(FMetadataTasks, [&](const TMetadataTask& each) { return each.Metadata == metadata; });
    if (task == FMetadataTasks.end())
        task = FMetadataTasks.emplace(task);
    *task = {metadata, QDeadlineTimer(QuietTime), std::nullopt};
}

void TRecordCounter::MetadataListNotify(QObject*, QObject* item, TZentCollectionNotification action)
{
    if (action == vnRemoved || action == vnExtracted)
        FMetadataTasks.remove_if([item](const TMetadataTask& task) { return task.Metadata == item; });
    // Counts are known by their database's alias, which may be another now.
    else if (action == vnModified)
        MetadataChange(item);
}

void TRecordCounter::Check()
{
    const QDeadlineTimer slice(SliceTime);
    FQueued.removeIf([](const decltype(FQueued)::iterator& entry) { return entry->isNull(); });
    FMetadataTasks.remove_if([&](TMetadataTask& task) { return task.Quiet.hasExpired() && Advance(task, slice); });
}

bool TRecordCounter::Advance(TMetadataTask& task, QDeadlineTimer slice)
{
    const TDLSQLiteDatabase* database = task.Metadata ? task.Metadata->GetDatabase() : nullptr;
    if (!database || !database->GetConnected())
        return true;
    // With a handler of its progress, some long work is between two of its statements.
    if (database->IsBusy() || database->OnProgress)
        return false;

    QStringList names = task.Remaining ? *task.Remaining : CountedObjects(*task.Metadata);
    names.removeIf([&](const QString& name) { return TryCount(*task.Metadata, name, slice); });
    if (!task.Quiet.hasExpired())
        return false;
    task.Remaining = names;
    return names.isEmpty();
}

bool TRecordCounter::TryCount(TDLSQLiteMetadata& metadata, const QString& objectName, QDeadlineTimer slice)
{
    // The count that is under way may be too old already, and must not arrive after the new one.
    if (FQueued.value({&metadata, objectName}))
        return false;
    TDLSQLiteDatabaseExt& database = *metadata.GetDatabase();
    const QString schema = SplitObjectName(objectName).Schema;
    if (SameText(schema, "main") && !database.GetInTransaction()) {
        auto task = std::make_unique<TRecordCountTask>(metadata.GetAliasName(), objectName,
                                                       TNotifyEvent(this, &TRecordCounter::CountCompleted));
        FQueued.insert({&metadata, objectName}, task.get());
        database.RunAsyncTask(std::move(task));
        return true;
    }
    if (slice.hasExpired() || database.IsTransactionUntouched(schema))
        return false;
    const std::optional<qint64> count = CountOnMainConnection(database, objectName);
    if (count)
        OnRecordCount(this, metadata.GetAliasName(), objectName, *count);
    return count.has_value();
}

void TRecordCounter::CountCompleted(QObject* sender)
{
    const TRecordCountTask& task = *CheckedCast<TRecordCountTask>(sender);
    if (task.GetResult().isValid())
        OnRecordCount(this, task.AliasName, task.ObjectName, task.GetResult().toLongLong());
}
