#pragma once

class TZentGridDBDataController;

enum class TConfirm { No, Yes };

/// Asks the user whether one record, or all selected ones, are to be deleted.
bool ConfirmDeletion(bool several);

/// Deletes the selected rows of a grid in one transaction, which is committed after a failure too. Esc takes it back.
void DeleteSelection(TZentGridDBDataController& data, TConfirm confirm);
