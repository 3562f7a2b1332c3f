#include "lumbra/shell/tools/repair/RepairPause.h"

#include "lumbra/shell/MainViewModel.h"
#include "lumbra/shell/databases/Confirmations.h"
#include "lumbra/shell/databases/DatabaseOpener.h"
#include "platform/rtl/Guard.h"

#include <QFile>

#include <algorithm>

#include <sys/stat.h>

bool IsSameFile(const QString& first, const QString& second)
{
    struct stat a = {}, b = {};
    return stat(QFile::encodeName(first).constData(), &a) == 0 &&
           stat(QFile::encodeName(second).constData(), &b) == 0 && a.st_dev == b.st_dev && a.st_ino == b.st_ino;
}

QList<TDLSQLiteMetadata*> DatabasesUsing(const TLumbraMainViewModel& main, const QString& fileName)
{
    const auto isIt = [&](const TDatabaseFile& file) { return IsSameFile(file.FileName, fileName); };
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
    if (!ConfirmReconnect(*FMain.GetViewModels(), databases))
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
