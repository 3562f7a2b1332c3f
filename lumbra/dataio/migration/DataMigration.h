#pragma once

#include "platform/rtl/Method.h"
#include "platform/rtl/Rtti.h"

#include <functional>

using TLogEvent = TMethodOf<QObject*, const QString&>;
using TTransferErrorEvent = TMethodOf<QObject*, const QString&>;
/// The handler sets the flag to stop the run.
using TCheckAbortEvent = TMethodOf<QObject*, bool&>;
/// Sender, table, the rows copied so far, and their total, which is 0 while it is not known.
using TTableProgressEvent = TMethodOf<QObject*, const QString&, qint64, qint64>;

/// What every service can be told.
struct TDataMigrationOptions {
    /// All of the transfer reaches the destination, or nothing of it.
    bool UseTransaction = false;
    /// A failure is only reported through OnTransferError.
    bool HideExceptions = false;
};

/// Moves objects and rows from a source to a destination, neither of which it owns. It is made for one run:
/// InitGlobalOptions, adjust the options, InitDetailOptions, adjust the objects, Execute.
/// A run ends with OnTransferError, or with OnTransferComplete, also when it was aborted. Main thread only.
class TDataMigrationService : public TObject {
public:
    TLogEvent OnLog;
    TTransferErrorEvent OnTransferError;
    /// Asked between objects, rows and statements.
    TCheckAbortEvent OnCheckAbort;
    TNotifyEvent OnTransferComplete;
    /// Sender, position and maximum.
    TMethodOf<QObject*, int, int> OnProgress;
    TTableProgressEvent OnTableProgress;

    /// Null in a class that serves no pair.
    virtual TClass SourceClass() const { return {}; }
    virtual TClass DestClass() const { return {}; }
    QObject* GetSource() const { return FSource; }
    void SetSource(QObject* value);
    QObject* GetDest() const { return FDest; }
    void SetDest(QObject* value);

    virtual void InitGlobalOptions() {}
    /// Chooses all objects of the source.
    virtual void InitDetailOptions() {}
    /// The tables and views of the destination that would lose what they hold.
    virtual QStringList ListReplaced() const { return {}; }
    virtual void Execute() {}
    bool GetAborted() const { return FAborted; }

protected:
    static constexpr qint64 RowsPerProgress = 100;

    /// The frame of every Execute: runs the work and reports how it has ended.
    void RunAndReport(const TDataMigrationOptions& options, const std::function<void()>& work);
    /// True from the moment at which the user has asked to stop.
    bool DoCheckAbort();
    /// Raises EAbort then, which takes back what a failure would take back.
    void StopIfAborted();
    /// The text is translated, and followed by the name if there is one.
    void DoLog(const char* text, const QString& name = {});

private:
    QPointer<QObject> FSource;
    QPointer<QObject> FDest;
    bool FAborted = false;
};

/// Stands for a class of service.
using TDataMigrationServiceClass = std::unique_ptr<TDataMigrationService> (*)();

template <class Service>
std::unique_ptr<TDataMigrationService> CreateMigrationService()
{
    return std::make_unique<Service>();
}

struct TFoundMigrationService {
    TDataMigrationServiceClass ServiceClass = nullptr;
    int Distance = -1;
};

/// A class that is registered already is ignored; another class for the same pair raises.
void RegisterDataMigrationService(TDataMigrationServiceClass serviceClass);
void ClearDataMigrationServices();
/// The service whose two classes are the nearest ancestors of these; of equally near ones the earliest.
TFoundMigrationService FindDataMigrationService(TClass sourceClass, TClass destClass);
/// The number of steps up to the ancestor.
int ClassDistance(TClass descendant, TClass ancestor);
