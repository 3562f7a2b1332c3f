#pragma once

#include "lumbra/ui/grid/GridColumn.h"

#include <QWidget>

/// The control that lies over a cell while its text is edited. It knows nothing of datasets.
class ICellEditor {
public:
    virtual ~ICellEditor() = default;

    /// Deleting the widget ends the editor.
    virtual QWidget& GetWidget() = 0;
    virtual QString GetText() const = 0;
    /// With all of it selected; this is no change by the user.
    virtual void SetText(const QString& text) = 0;
    /// Opens the list, calendar or calculator, where there is one.
    virtual void DropDown() = 0;

    /// The user has changed the text.
    TMethodOf<> OnEdited;
    /// The user has picked a whole value from what dropped down.
    TMethodOf<> OnPicked;
};

/// A child of `parent`. A check box has no editor of its own, and gets that for texts.
ICellEditor* CreateCellEditor(const TColumnProperties& properties, QWidget* parent);
