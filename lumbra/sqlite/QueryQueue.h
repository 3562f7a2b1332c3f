#pragma once

#include "lumbra/core/threads/ThreadQueue.h"
#include "lumbra/sqlite/WorkerConnections.h"

/// One worker thread that runs queries on read-only connections of its own, away from the main thread.
class TQueryQueue : public TThreadQueue {
    Q_OBJECT
public:
    /// The connections must outlive the queue.
    explicit TQueryQueue(TWorkerConnections& connections) : FConnections(connections) {}

    TWorkerConnections& GetConnections() const { return FConnections; }

private:
    TWorkerConnections& FConnections;
};

/// A statement for a TQueryQueue to run.
class TBaseQueryTask : public TThreadTask {
    Q_OBJECT
public:
    TBaseQueryTask(QString sql, TNotifyEvent onTerminate) : TThreadTask(std::move(onTerminate)), FSQL(std::move(sql)) {}

    const QString& GetSQL() const { return FSQL; }

protected:
    TWorkerConnections& GetConnections() const { return CheckedCast<TQueryQueue>(GetQueue())->GetConnections(); }

private:
    QString FSQL;
};

/// A query for one value, such as the count of a table. It sees only what has been committed to "main".
class TQueryTask : public TBaseQueryTask {
    Q_OBJECT
public:
    using TBaseQueryTask::TBaseQueryTask;

    /// For OnTerminate to read: a number or a text, else Null, which it also is after a failure.
    const QVariant& GetResult() const { return FResult; }

protected:
    void Execute() override { FResult = GetConnections().QueryValue(GetSQL()); }

private:
    QVariant FResult;
};
