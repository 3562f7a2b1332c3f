#pragma once

#include "erp/tools/common/ListGrid.h"
#include "erp/tools/setwell/stations/EditButtons.h"

/// A tab with a grid whose rows are edited one at a time, in a panel below it, and stored at once. The main window
/// owns it through its tabs. A failed write raises, and leaves the row being edited.
class TRowsPage : public QWidget {
public:
    /// After editing has begun or ended.
    THandler OnStateChanged;

    bool IsEditing() const { return FEditing; }
    /// Rows were stored or deleted while the station was being edited; cancelling that does not bring them back.
    bool HasStored() const { return FHasStored; }
    TEditButtons& Buttons() const { return *FButtons; }
    /// Rows can be changed only while a station is being edited.
    void Allow(bool changing, bool adding);

protected:
    void Arrange(TCellGrid* grid, QWidget* panel, const TEditButtons::TCommands& commands);
    void BeginEditing(QLineEdit& firstField);
    void EndEditing();
    void NoteStored() { FHasStored = true; }

private:
    void UpdateControls();

    TCellGrid* FGrid = nullptr;
    QWidget* FPanel = nullptr;
    TEditButtons* FButtons = nullptr;
    bool FEditing = false;
    bool FHasStored = false;
    bool FMayChange = false;
    bool FMayAdd = false;
};
