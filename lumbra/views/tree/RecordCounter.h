#pragma once

#include "lumbra/core/threads/Async.h"
#include "lumbra/schema/model/MetadataList.h"
#include "lumbra/sqlite/QueryQueue.h"

#include <QDeadlineTimer>

#include <list>

/// Sender, the database's alias, the object's name as the schema model spells it, and its number of rows.
using TRecordCountEvent = TMethodOf<QObject*, const QString&, const QString&, qint64>;

/// The count of one object, on one of a connection's workers.
class TRecordCountTask : public TQueryTask {
    Q_OBJECT
public:
    TRecordCountTask(QString aliasName, const QString& objectName, TNotifyEvent onTerminate);

    const QString AliasName;
    const QString ObjectName;
};

/// Counts the rows of all tables and views of a database once that has been quiet for a second. Workers count what
/// their own connections can see; attached files and open transactions are counted on the main connection, in slices
/// that keep the window alive. No failure leaves it. The tree's adapter owns it. Main thread only.
class TRecordCounter : public TObject {
    Q_OBJECT
public:
    /// In place of the count of an object that is broken, or too large to be counted on the main connection.
    static constexpr qint64 NoCount = -1;

    TRecordCounter();

    TRecordCountEvent OnRecordCount;

    TMetadataList* GetMetadataList() const { return FMetadataList; }
    void SetMetadataList(TMetadataList* value);
    bool GetEnabled() const { return FEnabled; }
    void SetEnabled(bool value);

    Q_INVOKABLE void MetadataChange(QObject* Sender);
    Q_INVOKABLE void MetadataAfterRefresh(QObject* Sender) { MetadataChange(Sender); }

private:
    /// The recount of one database.
    struct TMetadataTask {
        QPointer<TDLSQLiteMetadata> Metadata;
        QDeadlineTimer Quiet;
        /// The objects still to be counted; listed when the quiet time is over.
        std::optional<QStringList> Remaining;
    };
    using TObjectKey = std::pair<const TDLSQLiteMetadata*, QString>;

    void ScheduleAll();
    void MetadataListNotify(QObject* sender, QObject* item, TZentCollectionNotification action);
    void Check();
    /// True when the task is done with.
    bool Advance(TMetadataTask& task, QDeadlineTimer slice);
    /// False when the object has to wait for a later check.
    bool TryCount(TDLSQLiteMetadata& metadata, const QString& objectName, QDeadlineTimer slice);
    void CountCompleted(QObject* sender);

    QPointer<TMetadataList> FMetadataList;
    bool FEnabled = false;
    std::list<TMetadataTask> FMetadataTasks;
    /// A worker's task is freed when it has completed, and when its connection drops it.
    QHash<TObjectKey, QPointer<TRecordCountTask>> FQueued;
    std::unique_ptr<IAsync> FAsync = CreateAsync();
};
