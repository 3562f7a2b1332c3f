#pragma once

#include "lumbra/shell/commands/CommandGroup.h"
#include "lumbra/shell/common/Events.h"
#include "lumbra/shell/objects/DropObjects.h"

class TDLSQLiteMetadata;
class TViewModelList;

/// The commands on the tables and views that are selected in the object tree. They send names to the current
/// database, so they are enabled only while the whole selection is its own. The tree follows by itself.
class TObjectCommands : public TCommandGroup {
public:
    explicit TObjectCommands(TLumbraMainViewModel& main);

private:
    QList<TNamedObject> SelectedObjects() const;
    QList<TNamedObject> SelectedTables() const;

    void RenameTable(TDLSQLiteMetadata& metadata);
    void ReindexTables(TDLSQLiteMetadata& metadata);
    void EmptyTables(TDLSQLiteMetadata& metadata);
    void DeleteObjects(TDLSQLiteMetadata& metadata);
    void CopyToClipboard() const;
    void PasteFromClipboard(TDLSQLiteMetadata& target);
};

/// Asks the user, and has the IObjectCopier copy the source's tables and views among the objects, with what has been
/// typed into their rows on the tabs.
void ConfirmAndCopyObjects(const TObjectArray& objects, TDLSQLiteMetadata& source, TDLSQLiteMetadata& target,
                           const TViewModelList& tabs);
