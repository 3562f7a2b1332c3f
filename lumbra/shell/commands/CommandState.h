#pragma once

class TLumbraMainViewModel;

/// All that decides which commands are possible, read once for each recomputation.
struct TCommandState {
    /// No design has unapplied changes.
    bool NoDesign = false;

    // The current database
    bool Database = false;
    bool InTransaction = false;
    bool NoTransaction = false;
    bool Savepoints = false;
    bool Attached = false;
    bool Extension = false;

    // The object tree
    int SelectedTableCount = 0;
    int SelectedVirtualTableCount = 0;
    int SelectedViewCount = 0;
    /// The current object is a table or a virtual table.
    bool CurrentTable = false;
    /// One of those two, or a view.
    bool CurrentObject = false;
    /// No object of another database is selected: names would be sent to the wrong connection.
    bool OwnSelection = false;
    /// Something is selected, and nothing but tables, views and virtual tables of one database.
    bool CopyableSelection = false;
    bool ObjectsOnClipboard = false;

    // The focus
    bool TreeFocus = false;
    bool TextFocus = false;
    bool FilterRowFocus = false;
    bool GridEditing = false;

    // The current dataset
    bool Rows = false;
    bool Records = false;
    bool Modifiable = false;
    bool Editing = false;
    bool BlobField = false;

    // The tabs
    bool SQLTab = false;
    bool SelectedSQL = false;
    bool SQLLine = false;
    bool PopupTab = false;
    bool OtherSQLTabs = false;

    int SelectedObjectCount() const { return SelectedTableCount + SelectedVirtualTableCount + SelectedViewCount; }
};

TCommandState ReadCommandState(const TLumbraMainViewModel& main);
