#include "lumbra/shell/tools/repair/RepairPause.h"

#include "lumbra/shell/MainViewModel.h"
#include "lumbra/shell/databases/Confirmations.h"
#include "lumbra/shell/databases/DatabaseOpener.h"
#include "lumbra/shell/tools/DatabaseFiles.h"
#include "platform/rtl/Guard.h"

#include <algorithm>

QList<TDLSQLiteMetadata*> DatabasesUsing(const TLumbraMainViewModel& main, const QString& fileName)
{
    const auto isIt = [&](const TDatabaseFile& file) { return BelongsToDatabase(fileName, file.FileName); };
    TDatabases databases = AllOf(*main.GetMetadataList());
    databases.removeIf([&](const TDLSQLiteMetadata* metadata) {
        const TConnectionState state = main.Opener().Describe(*metadata);
        return !isIt(state.File) && std::ranges::none_of(state.Extras.Attached, isIt);
    });
    return databases;
}

void TRepairPause::Begin()
{
    Assert(FMain.CurrentDatabase() != nullptr);
    const TDatabases databases = DatabasesUsing(FMain, FMain.CurrentDatabase()->GetFileName());
    if (!ConfirmDisconnect(*FMain.GetViewModels(), databases))
        throw EAbort();
    for (TDLSQLiteMetadata* metadata : databases) {
        FClosed.append(metadata);
        FMain.Opener().Disconnect(*metadata);
    }
}

void TRepairPause::End()
{
    for (TDLSQLiteMetadata* metadata : std::exchange(FClosed, {})) {
        if (metadata)
            Guard([&] { FMain.Opener().Connect(*metadata); });
    }
}
