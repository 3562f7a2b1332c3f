#include "erp/tools/setwell/stations/RowsPage.h"

void TRowsPage::Arrange(TCellGrid* grid, QWidget* panel, const TEditButtons::TCommands& commands)
{
    FGrid = grid;
    FPanel = panel;
    FButtons = new TEditButtons(QBoxLayout::TopToBottom, commands);
    setLayout(Row({Column({grid, panel}), FButtons}));
    grid->OnCurrentChanged = [this] { UpdateControls(); };
    UpdateControls();
}

void TRowsPage::Allow(bool changing, bool adding)
{
    FMayChange = changing;
    FMayAdd = adding;
    FHasStored = FHasStored && changing;
    UpdateControls();
}

void TRowsPage::BeginEditing(QLineEdit& firstField)
{
    FEditing = true;
    UpdateControls();
    OnStateChanged();
    firstField.setFocus();
}

void TRowsPage::EndEditing()
{
    FEditing = false;
    UpdateControls();
    OnStateChanged();
    FGrid->setFocus();
}

void TRowsPage::UpdateControls()
{
    FGrid->setEnabled(!FEditing);
    FPanel->setEnabled(FEditing);
    FPanel->setVisible(FEditing);
    FButtons->Allow({.Insert = FMayAdd && !FEditing,
                     .EditAndDelete = FMayChange && !FEditing && FGrid->currentIndex().isValid(),
                     .SaveAndCancel = FEditing});
}
