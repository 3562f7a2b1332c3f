#pragma once

#include "lumbra/core/ServiceLocator.h"
#include "platform/ui/Bars.h"

// The main window's popup menus that other views attach to their controls. The window owns them, and the three
// functions raise while there is none.

/// For texts that are only read.
class ILumbraTextPopup {
public:
    virtual ~ILumbraTextPopup() = default;
    virtual TPopupMenu& TextPopupMenu() const = 0;
};
Q_DECLARE_INTERFACE(ILumbraTextPopup, "{6F0B7A0C-3C59-4B0E-9F55-0D2B6C1E7A41}")

/// For grids that are only read.
class ILumbraDataPopup {
public:
    virtual ~ILumbraDataPopup() = default;
    virtual TPopupMenu& DataPopupMenu() const = 0;
};
Q_DECLARE_INTERFACE(ILumbraDataPopup, "{A4D1E2B7-81F3-4C6A-B7D0-52E9C3F8146D}")

/// For grids whose rows can be changed.
class ILumbraMainDataPopup {
public:
    virtual ~ILumbraMainDataPopup() = default;
    virtual TPopupMenu& MainDataPopupMenu() const = 0;
};
Q_DECLARE_INTERFACE(ILumbraMainDataPopup, "{1C97F5D8-6E24-47AB-8C31-E07A4B9D2F63}")

inline TPopupMenu& GetTextPopup()
{
    return GetService<ILumbraTextPopup>()->TextPopupMenu();
}

inline TPopupMenu& GetDataPopup()
{
    return GetService<ILumbraDataPopup>()->DataPopupMenu();
}

inline TPopupMenu& GetMainDataPopup()
{
    return GetService<ILumbraMainDataPopup>()->MainDataPopupMenu();
}
