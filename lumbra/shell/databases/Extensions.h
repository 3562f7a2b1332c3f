#pragma once

#include "lumbra/shell/databases/Confirmations.h"
#include "lumbra/shell/databases/ConnectionState.h"

class TLumbraMainViewModel;
class TSQLiteExtension;

enum class TExtensionScope { CurrentDatabase, Auto };

/// Loads and unloads extensions, and keeps the automatic ones from run to run. SQLite cannot take an extension out
/// of a connection, so that is opened anew, after the user has been asked about all that this would cost.
/// A connection that does not come back goes to the program's exception handler; other failures raise.
class TExtensions {
public:
    explicit TExtensions(TLumbraMainViewModel& main) : FMain(main) {}

    void LoadExtension(const TExtensionFile& file, TExtensionScope scope);
    /// An automatic one from all databases, another from the current one.
    void UnloadExtension(const TSQLiteExtension& extension);

    /// Registers those of the settings. A failure goes to the program's exception handler, and the next one follows.
    void LoadAutoExtensions();
    /// Does nothing unless they have been loaded, which takes a library.
    void SaveAutoExtensions();

private:
    void LoadAutoExtension(const TExtensionFile& file);
    void UnloadAutoExtension(const TExtensionFile& file);
    TDatabases GetConnected() const;
    void Reconnect(const TDatabases& databases);

    TLumbraMainViewModel& FMain;
    bool FAutoExtensionsLoaded = false;
};
