#pragma once

#include "lumbra/shell/commands/CommandGroup.h"
#include "lumbra/ui/forms/DialogServices.h"

class TDLSQLiteMetadata;

/// The File menu: creating, opening, attaching and closing databases.
/// A command that needs a current database does nothing without one.
class TFileCommands : public TCommandGroup {
public:
    explicit TFileCommands(TLumbraMainViewModel& main);

private:
    void LoadExtension();
    /// Nothing when the user cancels.
    std::optional<QString> AskForDatabase(TOpenOptions options) const;

    void NewDatabase();
    void OpenDatabase();
    void CloseDatabase(TDLSQLiteMetadata& metadata);
    void CloseAllDatabases();
    void RenameAlias(TDLSQLiteMetadata& metadata);
    void Attach(TDLSQLiteMetadata& metadata);
    void Detach(TDLSQLiteMetadata& metadata);
};
