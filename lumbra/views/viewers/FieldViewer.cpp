#include "lumbra/views/viewers/FieldViewer.h"

#include "lumbra/ui/controls/Buttons.h"
#include "lumbra/ui/controls/Labels.h"
#include "lumbra/ui/forms/DialogServices.h"
#include "lumbra/ui/forms/DragDrop.h"
#include "lumbra/ui/forms/MessageDlg.h"
#include "platform/data/DataSet.h"
#include "platform/rtl/Localize.h"

#include <QLayout>

TFieldViewer::TFieldViewer(TField& field, const QString& name, const char* title)
    : TSideButtonsForm(name, Localize(title) + ": " + field.GetFieldName()), FCell(field),
      FReadOnly(!field.GetCanModify()), FStatusBar(new TZentStatusBar(this)),
      FStatusPanelModified(FStatusBar->AddPanel())
{
    FDataSource.SetDataSet(field.GetDataSet());
    FLink.SetDataSource(&FDataSource);
    layout()->addWidget(FStatusBar);
}

void TFieldViewer::SetDataArea(QWidget& control)
{
    SetMainControl(control);
    auto* dropTarget = new TDragDrop(this);
    dropTarget->SetDropTarget(&control);
    dropTarget->SetAcceptDrag(!FReadOnly);
    dropTarget->OnDrop = {this, [this](QObject*, QPoint, const QStringList& files) {
                              if (files.size() == 1)
                                  LoadFromFile(files.first());
                          }};
}

TZentButton* TFieldViewer::AddEditButton(const char* caption, const char* hint, const std::function<void()>& onClick)
{
    TZentButton* button = AddButton(caption, hint, onClick);
    button->setEnabled(!FReadOnly);
    return button;
}

TZentButton* TFieldViewer::AddClosingButtons()
{
    TZentButton* ok = AddOkAndCancel([this] { Accept(); });
    // The text editor keeps Enter for itself.
    AddShortcut(Qt::CTRL | Qt::Key_Return, [ok] { ok->click(); });
    return ok;
}

void TFieldViewer::Accept()
{
    if (HasChanges())
        FCell.Write(GetValue());
}

bool TFieldViewer::CloseQuery()
{
    const bool dropsChanges = GetModalResult() != mrOk && HasChanges();
    return (!dropsChanges || ConfirmLoss(Localize("Discard the changes?"))) && TSideButtonsForm::CloseQuery();
}

TZentLabel* TFieldViewer::AddStatusPanel(const QString& text)
{
    TZentLabel* panel = FStatusBar->AddPanel();
    panel->setText(text);
    return panel;
}

void TFieldViewer::ShowModified()
{
    FStatusPanelModified->setText(IsModified() ? u' ' + Localize("Modified") : QString());
}

void TFieldViewer::AskAndLoad(const QString& title, const QString& filter)
{
    const std::shared_ptr<IOpenDialog> dialog = GetOpenDialog();
    dialog->SetTitle(title);
    dialog->SetFilter(filter);
    dialog->SetOptions(ofFileMustExist | ofEnableSizing);
    if (dialog->Execute())
        LoadFromFile(dialog->GetFileName());
}

QString TFieldViewer::AskFileToSave(const QString& title, const QString& filter)
{
    const std::shared_ptr<IOpenDialog> dialog = GetOpenDialog();
    dialog->SetIsSaveDialog(true);
    dialog->SetTitle(title);
    dialog->SetFilter(filter);
    dialog->SetOptions(ofOverwritePrompt | ofEnableSizing);
    return dialog->Execute() ? dialog->GetFileName() : QString();
}

QString TFieldViewer::AllFilesFilter()
{
    return Localize("All files") + " (*.*)|*.*";
}

QString TFieldViewer::InsertModeText(bool inserts)
{
    return inserts ? Localize("Insert") : Localize("Overwrite");
}
