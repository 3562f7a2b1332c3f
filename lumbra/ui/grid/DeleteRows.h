#pragma once

class TDataSet;
class TZentGridDBDataController;

enum class TConfirm { No, Yes };

/// Asks the user whether one item of a design, or all selected ones, are to be deleted.
bool ConfirmDeletion(bool several);

// A row that is gone already counts as deleted. One that others have changed since the user saw it is shown as it is
// now, and he is asked once more.

/// Deletes the selected rows of a grid in one transaction, which is committed after a failure too. Esc takes it back.
void DeleteSelection(TZentGridDBDataController& data, TConfirm confirm);
/// Deletes the current record once the user has agreed.
void PromptDeleteRecord(TDataSet& dataSet);
