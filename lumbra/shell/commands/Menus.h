#pragma once

#include "lumbra/binding/Menus.h"

/// The menus, toolbars and popups of the main window, whose items name the commands of the action table.
/// The main view model owns them; they never change.
struct TMainMenus {
    TMainMenus();

    TZentMenu MainMenu;
    /// Its top level are the toolbars.
    TZentMenu ToolbarMenu;
    TZentMenu TreePopupMenu;
    /// Of the Data tab's grid.
    TZentMenu MainDataPopupMenu;
    /// Of all other grids.
    TZentMenu DataPopupMenu;
    TZentMenu SQLPopupMenu;
    TZentMenu SQLTabPopupMenu;
    TZentMenu TextPopupMenu;
    TZentMenu ExtensionPopupMenu;
};
