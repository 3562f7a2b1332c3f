#include "lumbra/shell/databases/Library.h"

#include "lumbra/core/logging/Logging.h"
#include "lumbra/shell/MainViewModel.h"
#include "lumbra/shell/databases/DatabaseOpener.h"
#include "lumbra/shell/databases/Extensions.h"
#include "lumbra/shell/databases/KeptSelection.h"
#include "lumbra/ui/settings/Settings.h"
#include "platform/rtl/Localize.h"

bool LibrarySupportsEncryption()
{
    const TSQLite3Driver& driver = *SQLite3Drivers().SQLite3Driver();
    return driver.GetDriverLoaded() && (driver.sqlite3_key || driver.sqlite3_key_v2);
}

TLibraryChoice::TLibraryChoice(TLumbraMainViewModel& main) : FMain(main)
{
    TLumbraSettings& settings = main.Settings();
    if (settings.GetSQLiteLibrary().isEmpty())
        settings.SetSQLiteLibrary(GetSQLiteLibraries().value(0).Name);
    Load(settings.GetSQLiteLibrary());
}

void TLibraryChoice::Switch(const QString& name)
{
    if (name == FName || name.isEmpty())
        return;
    const auto trace = TLogging::BeginProc("TLumbraMainViewModel.SetSQLiteLibrary");
    if (!GuardOr(false, [&] { return MaySwitch(name); }))
        return FMain.Settings().SetSQLiteLibrary(FName);

    const TDatabases databases = AllOf(*FMain.GetMetadataList());
    const TKeptSelection selection(*FMain.GetMetadataList());
    FMain.Extensions().SaveAutoExtensions();
    for (TDLSQLiteMetadata* metadata : databases)
        FMain.Opener().Disconnect(*metadata);
    Load(name);
    FMain.Extensions().LoadAutoExtensions();
    for (TDLSQLiteMetadata* metadata : databases)
        Guard([&] { FMain.Opener().Connect(*metadata); });
    FMain.RequestEnableActions();
}

bool TLibraryChoice::MaySwitch(const QString& name) const
{
    if (FMain.GetDesignModified())
        throw Exception(Localize("The SQLite library cannot be changed while a design has unapplied changes."));
    if (!TSQLite3Driver().sqlite3drv_load_library(name))
        throw Exception(Localize("%s is not a usable SQLite library.", name));
    return ConfirmDisconnect(*FMain.GetViewModels(), AllOf(*FMain.GetMetadataList()));
}

void TLibraryChoice::Load(const QString& name)
{
    TSQLite3Driver& driver = *SQLite3Drivers().SQLite3Driver();
    const bool loaded = !name.isEmpty() && driver.sqlite3drv_load_library(name);
    FName = name;
    FMain.SetSupportsEncryption(LibrarySupportsEncryption());
    FMain.SetSupportsEncryptionV2(loaded && driver.sqlite3_key_v2);
    FMain.SetDriverDescription(Localize("SQLite library") + ": " +
                               (loaded ? driver.GetDescription() : Localize("<none>")));
}
