#pragma once

#include "lumbra/sql/Extensions.h"
#include "lumbra/sqlite/Database.h"
#include "lumbra/sqlite/QueryQueue.h"

class TZentFileNotification;

/// The connection that the program opens for each database. It adds background workers for scalar queries,
/// the list of loaded extensions, and watches on its files that notice what other programs write.
class TDLSQLiteDatabaseExt : public TDLSQLiteDatabase {
    Q_OBJECT
    Q_PROPERTY(TExtensionList* Extensions READ GetExtensions)
public:
    Q_INVOKABLE explicit TDLSQLiteDatabaseExt(QObject* owner = nullptr);
    ~TDLSQLiteDatabaseExt() override;

    void SetAutoInstallGenericCollations(bool value) override;

    /// The task completes on the main thread. It is dropped without completing while the connection is closed
    /// or has no file, and when it closes first.
    void RunAsyncTask(std::unique_ptr<TBaseQueryTask> task, TTaskPriority priority = TTaskPriority::Normal);

    TExtensionList* GetExtensions() { return &FExtensions; }
    /// Does nothing for an extension that is in the list. An empty entry point means the library's default.
    void LoadExtension(const QString& fileName, const QString& entryPoint);

protected:
    void InternalOpen(TOpenMode mode) override;
    void DoDisconnect() noexcept override;
    void DoAfterExecute(const TStatementInfo& info) override;
    void EncryptionKeyChanged() override { UpdateWorkerRequest(); }
    TWorkerConnections* GetWorkerConnections() const override { return FWorkerConnections.get(); }

private:
    TOpenRequest GetWorkerRequest() const;
    void UpdateWorkerRequest();
    void InitializeQueryQueue();
    void FinalizeQueryQueue();
    void AddExtensions(const TExtensionList& extensions);
    void AddExtension(const TSQLiteExtension& extension);
    void RefreshFileWatchers();

    TExtensionList FExtensions;
    std::unique_ptr<TWorkerConnections> FWorkerConnections;
    std::unique_ptr<TThreadPool> FThreadPool;
    std::vector<std::unique_ptr<TZentFileNotification>> FFileNotifications;
    QStringList FWatchedFiles;
};
