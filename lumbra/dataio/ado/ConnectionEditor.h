#pragma once

// The dialogs in which a data source is chosen. Main thread only.

#include "lumbra/ui/forms/DialogForm.h"

class TZentComboBox;
class TZentEdit;
class TZentRadioButton;

/// Lets the user name a data link file, or type or build a connection string.
class TfrmConnEdit : public TDialogForm {
    Q_OBJECT
public:
    TfrmConnEdit();

    /// Shows the dialog; after Cancel the answer is the given string.
    QString Edit(const QString& connectionString);

protected:
    void DoShow() override;

private:
    void UpdateControls();
    QString GetDataLinkFile() const;

    TZentRadioButton* FUseDataLinkFileRadioButton;
    TZentComboBox* FDataLinkFileComboBox;
    TZentButton* FBrowseButton;
    TZentRadioButton* FUseConnectionStringRadioButton;
    TZentEdit* FConnectionStringEdit;
    TZentButton* FBuildButton;
};

/// True when the user has changed the string.
bool EditConnectionString(QString& connectionString);
/// When the user cancels, the prompts answer what they were given.
QString PromptDataLinkFile(const QString& fileName);
QString PromptDataSource(const QString& connectionString);
