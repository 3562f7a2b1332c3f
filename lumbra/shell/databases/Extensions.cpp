#include "lumbra/shell/databases/Extensions.h"

#include "lumbra/shell/MainViewModel.h"
#include "lumbra/shell/databases/DatabaseOpener.h"
#include "lumbra/shell/databases/KeptSelection.h"
#include "lumbra/sqlite/driver/DriverHack.h"
#include "lumbra/sqlite/driver/ExtensionTrial.h"
#include "lumbra/sqlite/driver/RawConnection.h"
#include "lumbra/ui/forms/MessageDlg.h"
#include "lumbra/ui/settings/Settings.h"
#include "platform/rtl/Localize.h"

#include <QFileInfo>

namespace {

TSQLite3DriverHackExtensions& Driver()
{
    return *CheckedCast<TSQLite3DriverHackExtensions>(SQLite3Drivers().SQLite3Driver());
}

QList<TExtensionFile> FilesOf(const TZentObjectList<TSQLiteExtension>& extensions)
{
    QList<TExtensionFile> files;
    for (const TSQLiteExtension* extension : extensions)
        files.append({extension->GetFileName(), extension->GetEntryPoint()});
    return files;
}

/// SQLite can only forget all automatic extensions at once.
void UnregisterAutoExtension(const TExtensionFile& file)
{
    QList<TExtensionFile> others = FilesOf(Driver().GetAutoExtensions());
    others.removeAll(file);
    Driver().sqlite3drv_reset_auto_extension();
    for (const TExtensionFile& other : others)
        Guard([&] { Driver().sqlite3drv_auto_load_extension(other.FileName, other.EntryPoint); });
}

/// An extension whose entry point fails is taken back: as long as it is automatic, no database can be opened.
void RegisterAutoExtension(const TExtensionFile& file)
{
    // One that crashes would take the program with it at every start.
    if (Driver().GetDriverLoaded())
        CheckExtensionSurvives(Driver(), file.FileName, file.EntryPoint);
    Driver().sqlite3drv_auto_load_extension(file.FileName, file.EntryPoint);
    try {
        const TRawConnection trial(Driver(), {":memory:", SQLITE_OPEN_READWRITE});
    } catch (const ESQLiteException&) {
        UnregisterAutoExtension(file);
        throw;
    }
}

/// As if the connection had been opened after the extension became automatic.
void LoadAsAutomatic(TDLSQLiteDatabaseExt& database, const TExtensionFile& file)
{
    database.LoadExtension(file.FileName, file.EntryPoint);
    database.GetExtensions()->Find(file.FileName, file.EntryPoint)->SetAuto(true);
}

} // namespace

void TExtensions::LoadExtension(const TExtensionFile& file, TExtensionScope scope)
{
    const QFileInfo library(file.FileName);
    if (!library.exists())
        throw Exception(Localize("Could not open file: %s.", file.FileName));
    FMain.Settings().SetValues("LastExtensionDirectory", library.absolutePath());

    const TKeptSelection selection(*FMain.GetMetadataList());
    if (scope == TExtensionScope::Auto)
        LoadAutoExtension({library.absoluteFilePath(), file.EntryPoint});
    else if (TDLSQLiteDatabaseExt* database = FMain.CurrentDatabase())
        database->LoadExtension(library.absoluteFilePath(), file.EntryPoint);
    else
        ShowMessageDlg(Localize("Only auto extensions are allowed if no database is opened."), mtWarning);
}

void TExtensions::LoadAutoExtension(const TExtensionFile& file)
{
    TDatabases inMemory, onDisk;
    for (TDLSQLiteMetadata* metadata : GetConnected())
        (HoldsDataInMemory(*metadata) ? inMemory : onDisk).append(metadata);
    if (!ConfirmDisconnect(*FMain.GetViewModels(), onDisk))
        return;
    RegisterAutoExtension(file);
    for (const TDLSQLiteMetadata* metadata : inMemory)
        Guard([&] { LoadAsAutomatic(*metadata->GetDatabase(), file); });
    Reconnect(onDisk);
}

void TExtensions::UnloadExtension(const TSQLiteExtension& extension)
{
    // The extension's entry may end with its connection.
    const TExtensionFile file{extension.GetFileName(), extension.GetEntryPoint()};
    const TKeptSelection selection(*FMain.GetMetadataList());
    if (extension.GetAuto())
        return UnloadAutoExtension(file);

    TDLSQLiteMetadata* metadata = FMain.GetCurrentMetadata();
    Assert(metadata != nullptr);
    if (!ConfirmDisconnect(*FMain.GetViewModels(), {metadata}))
        return;
    FMain.Opener().Disconnect(*metadata).Extensions.removeAll(file);
    FMain.Opener().Connect(*metadata);
}

void TExtensions::UnloadAutoExtension(const TExtensionFile& file)
{
    const TDatabases connected = GetConnected();
    if (!ConfirmDisconnect(*FMain.GetViewModels(), connected))
        return;
    UnregisterAutoExtension(file);
    Reconnect(connected);
}

void TExtensions::LoadAutoExtensions()
{
    FAutoExtensionsLoaded = Driver().GetDriverLoaded();
    if (!FAutoExtensionsLoaded)
        return;
    for (const TExtensionFile& file : FilesOf(*FMain.Settings().GetAutoExtensions()))
        Guard([&] { RegisterAutoExtension(file); });
}

void TExtensions::SaveAutoExtensions()
{
    if (FAutoExtensionsLoaded)
        FMain.Settings().GetAutoExtensions()->Assign(Driver().GetAutoExtensions());
}

TDatabases TExtensions::GetConnected() const
{
    TDatabases databases = AllOf(*FMain.GetMetadataList());
    databases.removeIf([](const TDLSQLiteMetadata* metadata) { return !metadata->GetDatabase()->GetConnected(); });
    return databases;
}

void TExtensions::Reconnect(const TDatabases& databases)
{
    for (TDLSQLiteMetadata* metadata : databases) {
        Guard([&] {
            FMain.Opener().Disconnect(*metadata);
            FMain.Opener().Connect(*metadata);
        });
    }
}
