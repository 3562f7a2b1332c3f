#pragma once

#include "lumbra/dataio/wizard/ChoicePages.h"
#include "lumbra/dataio/wizard/TransferRun.h"
#include "lumbra/ui/forms/DialogForm.h"

class QStackedWidget;
class TObjectsPage;
class TProgressPage;
class TZentLabel;

/// The window that walks the user through an export from the current database, or an import into it, and runs that.
/// It opens with the choices of the last time. During a transfer, closing it counts as Cancel and it stays.
/// The list outlives it. Main thread only.
class TDataTransferWizardForm : public TDialogForm {
    Q_OBJECT
public:
    explicit TDataTransferWizardForm(TMetadataList& databases);

    TWizardPage GetPage() const;

protected:
    void DoShow() override;
    bool CloseQuery() override;
    void DoClose() override;

private:
    void CreatePages();
    void CreateButtons();
    TWizardChoices GetChoices() const;
    void ChoiceChanged(QObject* sender);
    void NextClick(QObject* sender);
    void ShowPage(TWizardPage page);
    void ShowReplaced(const TWizardChoices& choices);
    void UpdateButtons();
    void CheckScriptTransaction();
    void FillObjectsTree();
    void RunTransfer();

    TTransferRun FRun;
    TChoicePages FChoicePages;
    TZentLabel* FTitle;
    QStackedWidget* FPages;
    TObjectsPage* FObjectsPage;
    TProgressPage* FInProgressPage;
    TZentButton* FBackButton = nullptr;
    TZentButton* FNextButton = nullptr;
    TZentButton* FCancelButton = nullptr;
    /// Unknown until the script has been read, and again for another file or encoding.
    std::optional<bool> FSourceScriptUsesTransaction;
    bool FInProgress = false;
};
