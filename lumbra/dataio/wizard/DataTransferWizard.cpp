#include "lumbra/dataio/wizard/DataTransferWizard.h"

#include "lumbra/dataio/migration/DataMigration.h"
#include "lumbra/dataio/wizard/ObjectsPage.h"
#include "lumbra/dataio/wizard/ProgressPage.h"
#include "lumbra/schema/WaitCursor.h"
#include "lumbra/shell/common/Installation.h"
#include "lumbra/shell/sql/ScriptReader.h"
#include "lumbra/ui/controls/Buttons.h"
#include "lumbra/ui/controls/Labels.h"
#include "lumbra/ui/controls/UxGuide.h"
#include "lumbra/ui/settings/SettingsInterfaces.h"
#include "platform/rtl/Localize.h"

#include <QBoxLayout>
#include <QScopeGuard>
#include <QStackedWidget>

namespace {

QString TitleOf(TWizardPage page, const TWizardChoices& choices)
{
    using enum TWizardPage;
    switch (page) {
    case Welcome: return Localize("Welcome");
    case Action: return Localize("Action");
    case Destination: return Localize("Destination");
    case Source: return Localize("Source");
    case TargetDatabase: return Localize("Select the SQLite database to export to");
    case SourceDatabase: return Localize("SQLite database");
    case TargetScriptFileName:
    case SourceScriptFileName: return Localize("SQL script file name");
    case TargetScriptEncoding:
    case SourceScriptEncoding: return Localize("SQL script encoding");
    case SourceConnection: return Localize("ADO connection");
    case Options: return Localize("Options");
    case ObjectTypes: return Localize("Object types");
    case Objects:
        return choices.IsExport() ? Localize("Select objects to export") : Localize("Select objects to import");
    case ReadyToStart: return Localize("Ready to start");
    case InProgress: return Localize("Data transfer in progress");
    case Finish: break;
    }
    return Localize("Finish");
}

QLabel* CreateLink(const QString& address)
{
    auto* link = new QLabel(Format(R"(<a href="%0:s">%0:s</a>)", address.toHtmlEscaped()));
    link->setOpenExternalLinks(true);
    return link;
}

/// Its first control; of radio buttons the checked one, for the arrow keys to start from.
void FocusPage(const QWidget& page, QWidget& otherwise)
{
    for (QWidget* control : page.findChildren<QWidget*>(Qt::FindDirectChildrenOnly)) {
        const auto* radioButton = qobject_cast<QRadioButton*>(control);
        if (control->focusPolicy() != Qt::NoFocus && !control->isHidden() && (!radioButton || radioButton->isChecked()))
            return control->setFocus();
    }
    otherwise.setFocus();
}

} // namespace

TDataTransferWizardForm::TDataTransferWizardForm(TMetadataList& databases)
    : TDialogForm(Localize("Data Transfer Wizard")), FRun(databases), FTitle(new TZentLabel({}, this)),
      FPages(new QStackedWidget(this)), FObjectsPage(new TObjectsPage), FInProgressPage(new TProgressPage)
{
    const IUxGuide& guide = GetUxGuide();
    SetPosition(TFormPosition::MainFormCenter);
    resize(90 * guide.GetHorzBaseUnits(), 30 * guide.GetVertBaseUnits());
    CreatePages();
    CreateButtons();
    FChoicePages.RestoreState(GetLumbraUISettings()->GetDataTransferWizardState()->Lines());
    FChoicePages.OnChange = {this, &TDataTransferWizardForm::ChoiceChanged};
}

void TDataTransferWizardForm::CreatePages()
{
    QFont heading = font();
    heading.setPointSizeF(QFontInfo(heading).pointSizeF() * 1.4);
    FTitle->setFont(heading);
    Content().addWidget(FTitle);
    Content().addWidget(FPages, 1);
    for (int index = 0; index <= int(TWizardPage::Finish); ++index) {
        if (TWizardPage(index) == TWizardPage::Objects)
            FPages->addWidget(FObjectsPage);
        else if (TWizardPage(index) == TWizardPage::InProgress)
            FPages->addWidget(FInProgressPage);
        else
            FPages->addWidget(FChoicePages.CreatePage(TWizardPage(index)));
    }
}

void TDataTransferWizardForm::CreateButtons()
{
    if (const QString address = GetAddress("HomePage"); !address.isEmpty())
        ButtonRow().insertWidget(0, CreateLink(address));
    FBackButton = AddButton(Localize("Back"), mrNone);
    FNextButton = AddButton(Localize("Next"), mrNone);
    FCancelButton = AddButton(Localize("Cancel"), mrCancel);
    FBackButton->OnClick = {this, [this](QObject*) { ShowPage(PreviousPage(GetPage(), GetChoices())); }};
    FNextButton->OnClick = {this, &TDataTransferWizardForm::NextClick};
    FNextButton->SetDefault(true);
    // Not through the Cancel button, which the last page disables.
    AddShortcut(Qt::Key_Escape, [this] { Close(); });
}

TWizardPage TDataTransferWizardForm::GetPage() const
{
    return TWizardPage(FPages->currentIndex());
}

TWizardChoices TDataTransferWizardForm::GetChoices() const
{
    TWizardChoices choices = FChoicePages.Read();
    choices.ScriptUsesTransaction = FSourceScriptUsesTransaction.value_or(false);
    return choices;
}

void TDataTransferWizardForm::DoShow()
{
    TDialogForm::DoShow();
    FChoicePages.SetCurrentAlias(FRun.GetCurrentAlias());
    FChoicePages.SetOtherAliases(FRun.GetOtherAliases());
    ShowPage(TWizardPage::Welcome);
}

bool TDataTransferWizardForm::CloseQuery()
{
    if (FInProgress)
        FInProgressPage->Abort();
    return !FInProgress && TDialogForm::CloseQuery();
}

void TDataTransferWizardForm::DoClose()
{
    TStringList state(FChoicePages.SaveState());
    GetLumbraUISettings()->SetDataTransferWizardState(&state);
    TDialogForm::DoClose();
}

void TDataTransferWizardForm::ChoiceChanged(QObject* sender)
{
    FObjectsPage->Clear();
    if (sender->objectName().startsWith(u"SourceSQLScript"))
        FSourceScriptUsesTransaction.reset();
    UpdateButtons();
}

void TDataTransferWizardForm::NextClick(QObject*)
{
    using enum TWizardPage;
    if (GetPage() == Finish)
        return SetModalResult(mrOk);
    if (GetPage() == TargetScriptFileName && !FChoicePages.ConfirmTargetFile())
        return;
    // The script is read once, when its encoding is settled.
    if (GetPage() == SourceScriptEncoding)
        CheckScriptTransaction();

    const TWizardPage page = NextPage(GetPage(), GetChoices());
    if (page == SourceScriptEncoding) {
        const TWaitCursor waitCursor;
        FChoicePages.SetSourceEncoding(DetectScriptEncoding(GetChoices().Partner));
    }
    ShowPage(page);
    if (page == Objects && FObjectsPage->IsEmpty())
        FillObjectsTree();
    if (page == InProgress)
        RunTransfer();
}

void TDataTransferWizardForm::ShowPage(TWizardPage page)
{
    const TWizardChoices choices = GetChoices();
    FChoicePages.ShowBoxesFor(choices);
    FTitle->setText(TitleOf(page, choices));
    FPages->setCurrentIndex(int(page));
    UpdateButtons();
    FocusPage(*FPages->currentWidget(), *FNextButton);
    if (page == TWizardPage::ReadyToStart)
        ShowReplaced(choices);
}

void TDataTransferWizardForm::ShowReplaced(const TWizardChoices& choices)
{
    const QString destination = choices.IsExport() ? choices.Partner : FRun.GetCurrentAlias();
    FChoicePages.SetReplacedNames(destination, {});
    FChoicePages.SetReplacedNames(destination, FRun.ListReplaced(choices, FObjectsPage->GetSelection()));
}

void TDataTransferWizardForm::UpdateButtons()
{
    const TWizardPage page = GetPage();
    const TWizardChoices choices = GetChoices();
    FBackButton->setEnabled(!FInProgress && PreviousPage(page, choices) != page);
    FNextButton->setEnabled(!FInProgress && IsNextEnabled(page, choices));
    FNextButton->SetCaption(page == TWizardPage::Finish ? Localize("Finish") : Localize("Next"));
    FCancelButton->setEnabled(page != TWizardPage::Finish);
}

void TDataTransferWizardForm::CheckScriptTransaction()
{
    if (FSourceScriptUsesTransaction)
        return;
    const TWaitCursor waitCursor;
    const TWizardChoices choices = GetChoices();
    FSourceScriptUsesTransaction = SQLScriptHasTransaction(choices.Partner, GetScriptEncoding(choices));
    // A script with its own transaction runs without ours. The box is remembered for other transfers, so it stays.
    if (!*FSourceScriptUsesTransaction)
        FChoicePages.TickUseTransaction();
}

void TDataTransferWizardForm::FillObjectsTree()
{
    const TWaitCursor waitCursor;
    const TWizardChoices choices = GetChoices();
    FInProgressPage->Start();
    FInProgress = true;
    UpdateButtons();
    const auto end = qScopeGuard([this] {
        FInProgress = false;
        // Without a model, there is no way on.
        FBackButton->setEnabled(true);
    });
    FObjectsPage->Fill(ListObjectNodes(FRun.ReadSourceModel(choices, {FInProgressPage, &TProgressPage::CheckAbort}),
                                       choices.ObjectTypes));
    FInProgress = false;
    UpdateButtons();
}

void TDataTransferWizardForm::RunTransfer()
{
    FInProgressPage->Start();
    FInProgress = true;
    UpdateButtons();
    const auto end = qScopeGuard([this] {
        FInProgress = false;
        UpdateButtons();
        FNextButton->setFocus();
    });
    bool started = false;
    try {
        FRun.Run(GetChoices(), FObjectsPage->GetSelection(), [&](TDataMigrationService& service) {
            started = true;
            FInProgressPage->Observe(service);
            service.Execute();
        });
    } catch (const Exception& failure) {
        // A service logs its own failure.
        if (!started)
            FInProgressPage->TransferError(this, failure.Message());
        throw;
    }
}
