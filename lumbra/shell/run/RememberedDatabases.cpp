#include "lumbra/shell/run/RememberedDatabases.h"

#include "lumbra/core/SQLLiterals.h"
#include "lumbra/core/logging/Logging.h"
#include "lumbra/shell/MainViewModel.h"
#include "lumbra/shell/databases/DatabaseOpener.h"
#include "lumbra/ui/settings/Settings.h"
#include "platform/rtl/Guard.h"

#include <QFileInfo>

namespace {

enum class TKeys { Forget, Remember };

TDatabaseFile ReadFile(const TDbItem& item)
{
    return {item.FileName, item.AliasName, BlobLiteralToBytes(item.EncryptionKey)};
}

template <class Item>
std::unique_ptr<Item> StoreFile(const TDatabaseFile& file, TKeys keys)
{
    auto item = std::make_unique<Item>();
    item->FileName = file.FileName;
    item->AliasName = file.Alias;
    if (keys == TKeys::Remember)
        item->EncryptionKey = BytesToBlobLiteral(file.Key);
    return item;
}

TConnectionState ReadState(TDbCacheItem& item)
{
    TConnectionState state{ReadFile(item), item.OpenReadOnly, item.Layout};
    for (const TSQLiteExtension* extension : *item.GetExtensions()) {
        if (!extension->GetAuto())
            state.Extras.Extensions.append({extension->GetFileName(), extension->GetEntryPoint()});
    }
    for (const TDbItem* attached : *item.GetDbItems())
        state.Extras.Attached.append(ReadFile(*attached));
    return state;
}

std::unique_ptr<TDbCacheItem> StoreState(const TConnectionState& state, TKeys keys)
{
    auto item = StoreFile<TDbCacheItem>(state.File, keys);
    item->OpenReadOnly = state.ReadOnly;
    item->Layout = state.Layout;
    for (const TExtensionFile& extension : state.Extras.Extensions)
        item->GetExtensions()->Add(std::make_unique<TSQLiteExtension>(extension.FileName, extension.EntryPoint));
    for (const TDatabaseFile& attached : state.Extras.Attached)
        item->GetDbItems()->Add(StoreFile<TDbItem>(attached, keys));
    return item;
}

void PruneColumnsCache(TColumnsCache& cache, const TMetadataList& databases)
{
    for (TColumnsCacheItem* item : cache) {
        const TDLSQLiteMetadata* metadata = databases.FindAlias(item->AliasName);
        // Of a database that stayed closed nobody knows which tables it has.
        if (!metadata || (metadata->GetDatabase()->GetConnected() && !metadata->FindObject(item->TableName)))
            cache.Remove(item);
    }
}

} // namespace

void RestoreDbCache(TLumbraMainViewModel& main)
{
    TDbCache remembered;
    remembered.CopyFrom(main.Settings().GetDbCache());
    for (TDbCacheItem* item : remembered) {
        if (IsMemoryDatabase(item->FileName) || QFileInfo::exists(item->FileName))
            Guard([&] { main.Opener().Open(ReadState(*item)); });
    }
}

void SaveDbCache(TLumbraMainViewModel& main)
{
    const auto trace = TLogging::BeginProc("TLumbraMainViewModel.SaveDbCache");
    TLumbraSettings& settings = main.Settings();
    const TKeys keys = settings.GetRememberEncryptionKeys() ? TKeys::Remember : TKeys::Forget;
    TDbCache& cache = *settings.GetDbCache();
    cache.Update([&] {
        cache.Clear();
        for (const TDLSQLiteMetadata* metadata : *main.GetMetadataList())
            cache.Add(StoreState(main.Opener().Describe(*metadata), keys));
    });
    PruneColumnsCache(*settings.GetColumnsCache(), *main.GetMetadataList());
}
