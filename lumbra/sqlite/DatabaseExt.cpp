#include "lumbra/sqlite/DatabaseExt.h"

#include "lumbra/core/files/FileNotification.h"
#include "lumbra/sql/Parser.h"
#include "lumbra/sqlite/driver/DriverHack.h"
#include "lumbra/sqlite/driver/ExtensionTrial.h"
#include "platform/rtl/Guard.h"

#include <QFile>
#include <QScopeGuard>

namespace {

constexpr int WorkerCount = 4;
/// One transaction of another program is a burst of writes.
constexpr std::chrono::milliseconds FileChangeDelay(250);

} // namespace

TDLSQLiteDatabaseExt::TDLSQLiteDatabaseExt(QObject* owner) : TDLSQLiteDatabase(owner) {}

TDLSQLiteDatabaseExt::~TDLSQLiteDatabaseExt()
{
    Shutdown();
}

void TDLSQLiteDatabaseExt::InternalOpen(TOpenMode mode)
{
    TDLSQLiteDatabase::InternalOpen(mode);
    if (const auto* driver = qobject_cast<const TSQLite3DriverHackExtensions*>(GetSQLite3Driver()))
        AddExtensions(driver->GetAutoExtensions());
    RefreshFileWatchers();
}

void TDLSQLiteDatabaseExt::DoDisconnect() noexcept
{
    FinalizeQueryQueue();
    TDLSQLiteDatabase::DoDisconnect();
    FFileNotifications.clear();
    FWatchedFiles.clear();
    Guard([this] { FExtensions.Clear(); });
}

void TDLSQLiteDatabaseExt::DoAfterExecute(const TStatementInfo& info)
{
    if (info.LoadsExtension && info.Command == scSelect) {
        TExtensionList loaded;
        TSQLiteParser::GetParser(info.SQL)->GetExtensionInfo(loaded);
        AddExtensions(loaded);
    }
    // Also when a listener fails: the file is attached all the same.
    const auto watchFiles = qScopeGuard([&] {
        if (info.Command == scAttach || info.Command == scDetach || info.Command == scUnknown)
            Guard([this] { RefreshFileWatchers(); });
    });
    TDLSQLiteDatabase::DoAfterExecute(info);
}

void TDLSQLiteDatabaseExt::SetAutoInstallGenericCollations(bool value)
{
    TDLSQLiteDatabase::SetAutoInstallGenericCollations(value);
    UpdateWorkerRequest();
}

TOpenRequest TDLSQLiteDatabaseExt::GetWorkerRequest() const
{
    // SQLite's name for the file is absolute, and empty for a database in memory.
    return {GetDatabases().value(0).FileName, SQLITE_OPEN_READONLY, GetEncryptionKeys("main"),
            GetAutoInstallGenericCollations()};
}

void TDLSQLiteDatabaseExt::UpdateWorkerRequest()
{
    if (FWorkerConnections)
        FWorkerConnections->SetRequest(GetWorkerRequest());
}

void TDLSQLiteDatabaseExt::InitializeQueryQueue()
{
    FWorkerConnections = std::make_unique<TWorkerConnections>(*GetSQLite3Driver(), GetWorkerRequest());
    FThreadPool = std::make_unique<TThreadPool>();
    for (int worker = 0; worker < WorkerCount; ++worker) {
        auto queue = std::make_unique<TQueryQueue>(*FWorkerConnections);
        queue->Start();
        FThreadPool->AddQueue(std::move(queue));
    }
}

void TDLSQLiteDatabaseExt::FinalizeQueryQueue()
{
    if (FWorkerConnections)
        FWorkerConnections->Stop();
    FThreadPool.reset();
    FWorkerConnections.reset();
}

void TDLSQLiteDatabaseExt::RunAsyncTask(std::unique_ptr<TBaseQueryTask> task, TTaskPriority priority)
{
    if (GetWorkerRequest().FileName.isEmpty())
        return;
    if (!FThreadPool)
        InitializeQueryQueue();
    FThreadPool->AddTask(std::move(task), priority);
}

void TDLSQLiteDatabaseExt::LoadExtension(const QString& fileName, const QString& entryPoint)
{
    CheckReady();
    if (FExtensions.Find(fileName, entryPoint))
        return;
    CheckExtensionSurvives(*GetSQLite3Driver(), fileName, entryPoint);
    // SQLite will not replace a function or a collation under a statement that is open.
    ResetHandles();
    const TSQLite3Driver& driver = *GetSQLite3Driver();
    const QByteArray entry = entryPoint.toUtf8();
    char* message = nullptr;
    const int result = WithExtensionLoading([&] {
        return driver.sqlite3_load_extension(GetHandle(), QFile::encodeName(fileName).constData(),
                                             entry.isEmpty() ? nullptr : entry.constData(), &message);
    });
    driver.sqlite3drv_check_error_msg(GetHandle(), result, message);
    AddExtension(TSQLiteExtension(fileName, entryPoint));
}

void TDLSQLiteDatabaseExt::AddExtensions(const TExtensionList& extensions)
{
    for (const TSQLiteExtension* extension : extensions)
        AddExtension(*extension);
}

void TDLSQLiteDatabaseExt::AddExtension(const TSQLiteExtension& extension)
{
    auto entry = std::make_unique<TSQLiteExtension>(extension.GetFileName(), extension.GetEntryPoint());
    entry->SetAuto(extension.GetAuto());
    if (FExtensions.Add(std::move(entry)) >= 0)
        OnLoadExtension(this);
}

void TDLSQLiteDatabaseExt::RefreshFileWatchers()
{
    QStringList files;
    for (const TOpenSchema& schema : GetDatabases()) {
        // In WAL mode a commit leaves the file itself alone, and another program may switch that on any time.
        if (!schema.FileName.isEmpty())
            files << schema.FileName << schema.FileName + "-wal";
    }
    if (std::exchange(FWatchedFiles, files) == files)
        return;
    FFileNotifications.clear();
    for (const QString& file : files) {
        auto& watcher = FFileNotifications.emplace_back(std::make_unique<TZentFileNotification>());
        watcher->SetFileName(file);
        watcher->OnChanged = {this, [this](QObject*) { CheckChangesAfter(FileChangeDelay); }};
        watcher->Start();
    }
}
