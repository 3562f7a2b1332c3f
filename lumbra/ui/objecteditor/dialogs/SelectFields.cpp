#include "lumbra/ui/objecteditor/dialogs/SelectFields.h"

#include "lumbra/ui/controls/Buttons.h"
#include "lumbra/ui/controls/Labels.h"
#include "lumbra/ui/controls/Lists.h"
#include "lumbra/ui/controls/UxGuide.h"
#include "lumbra/ui/objecteditor/Descriptors.h"
#include "platform/rtl/Localize.h"

#include <QBoxLayout>
#include <QScrollBar>

namespace {

void Fill(TZentListBox& list, const QList<int>& columns, const QStringList& displayNames, int row)
{
    const int scrolled = list.verticalScrollBar()->value();
    list.clear();
    for (const int column : columns)
        list.addItem(displayNames[column]);
    list.doItemsLayout();
    list.verticalScrollBar()->setValue(scrolled);
    list.setCurrentRow(std::min(std::max(row, 0), list.count() - 1));
}

} // namespace

TfrmSelectFields::TfrmSelectFields(const QString& caption, QStringList displayNames, QList<int> chosen,
                                   TNoneSelected noneSelected)
    : TDialogForm(caption), FDisplayNames(std::move(displayNames)), FChosen(std::move(chosen))
{
    SetName("TfrmSelectFields");
    SetPersistPlacement(true);
    SetFrame(TFormFrame::Sizeable);
    SetPosition(TFormPosition::MainFormCenter);
    resize(480, 320);

    auto* columns = new QHBoxLayout;
    Content().addLayout(columns);
    columns->setSpacing(GetUxGuide().GetSpacingRelatedControlsHorz());
    columns->addLayout(CreateList(Localize("Available columns"), FAvailableList, &TfrmSelectFields::Add), 1);
    columns->addLayout(CreateButtons());
    columns->addLayout(CreateList(Localize("Selected columns"), FSelectedList, &TfrmSelectFields::Remove), 1);
    AddOkAndCancel();
    FillLists(0, 0);
    // Who only looks at the list and presses OK goes on meaning all columns.
    if (noneSelected == TNoneSelected::AllColumns)
        FAvailableList->clearSelection();
}

QList<int> TfrmSelectFields::GetChosen() const
{
    const bool isForgotten = !FHadChosen && !FAvailableList->selectedItems().isEmpty();
    return isForgotten ? QList{FAvailableList->currentRow()} : FChosen;
}

QLayout* TfrmSelectFields::CreateList(const QString& caption, TZentListBox*& list,
                                      void (TfrmSelectFields::*onDblClick)())
{
    list = new TZentListBox(this);
    list->setUniformItemSizes(true);
    list->OnClick = {this, [this](QObject*) { EnableButtons(); }};
    list->OnDblClick = {this, [this, onDblClick](QObject*) { (this->*onDblClick)(); }};

    auto* column = new QVBoxLayout;
    column->setSpacing(GetUxGuide().GetSpacingTextLabelVert());
    column->addWidget(new TZentLabel(caption + ":", this));
    column->addWidget(list);
    return column;
}

QLayout* TfrmSelectFields::CreateButtons()
{
    auto* column = new QVBoxLayout;
    const auto add = [&](const QString& caption, void (TfrmSelectFields::*action)(), std::function<bool()> enabled) {
        auto* button = new TZentButton(caption, mrNone, this);
        button->OnClick = {this, [this, action](QObject*) { (this->*action)(); }};
        column->addWidget(button);
        FButtons.emplaceBack(button, std::move(enabled));
    };
    const auto canAdd = [this] { return FAvailableList->currentRow() >= 0; };
    const auto canRemove = [this] { return FSelectedList->currentRow() >= 0; };

    column->setSpacing(GetUxGuide().GetSpacingBetweenButtonsVert());
    column->addStretch();
    add(Localize("Add") + "->", &TfrmSelectFields::Add, canAdd);
    add(Localize("Add All") + " ->", &TfrmSelectFields::AddAll, canAdd);
    add("<- " + Localize("Remove"), &TfrmSelectFields::Remove, canRemove);
    add("<- " + Localize("Remove All"), &TfrmSelectFields::RemoveAll, canRemove);
    add(Localize("Move Up"), &TfrmSelectFields::MoveUp, [this] { return FSelectedList->currentRow() > 0; });
    add(Localize("Move Down"), &TfrmSelectFields::MoveDown,
        [this, canRemove] { return canRemove() && FSelectedList->currentRow() < FSelectedList->count() - 1; });
    column->addStretch();
    return column;
}

void TfrmSelectFields::DoShow()
{
    FAvailableList->setFocus();
    TDialogForm::DoShow();
}

void TfrmSelectFields::Add()
{
    const int row = FAvailableList->currentRow();
    FChosen.append(Available().at(row));
    FillLists(row, int(FChosen.size()) - 1);
}

void TfrmSelectFields::AddAll()
{
    FChosen.append(Available());
    FillLists(0, 0);
}

void TfrmSelectFields::Remove()
{
    const int row = FSelectedList->currentRow();
    const int column = FChosen.takeAt(row);
    FillLists(int(Available().indexOf(column)), row);
}

void TfrmSelectFields::RemoveAll()
{
    FChosen.clear();
    FillLists(0, 0);
}

void TfrmSelectFields::MoveBy(int distance)
{
    const int row = FSelectedList->currentRow();
    FChosen.swapItemsAt(row, row + distance);
    FillLists(FAvailableList->currentRow(), row + distance);
}

QList<int> TfrmSelectFields::Available() const
{
    const QSet<int> chosen(FChosen.begin(), FChosen.end());
    QList<int> columns;
    for (int column = 0; column < FDisplayNames.size(); ++column) {
        if (!chosen.contains(column))
            columns.append(column);
    }
    return columns;
}

void TfrmSelectFields::FillLists(int availableRow, int selectedRow)
{
    FHadChosen = FHadChosen || !FChosen.isEmpty();
    {
        // A button that is disabled for a moment would lose the focus.
        const QSignalBlocker silentAvailable(FAvailableList);
        const QSignalBlocker silentSelected(FSelectedList);
        Fill(*FAvailableList, Available(), FDisplayNames, availableRow);
        Fill(*FSelectedList, FChosen, FDisplayNames, selectedRow);
    }
    EnableButtons();
}

void TfrmSelectFields::EnableButtons()
{
    for (const auto& [button, enabled] : std::as_const(FButtons))
        button->setEnabled(enabled());
}

bool SelectFields(const QStringList& fieldNames, const QStringList& displayNames, QStringList& selected,
                  const QString& caption, TNoneSelected noneSelected)
{
    if (displayNames.size() < fieldNames.size())
        FailAssertion("Field name not found: " + fieldNames[displayNames.size()]);
    QList<int> chosen;
    for (const QString& name : std::as_const(selected)) {
        if (const int column = IndexOfChoice(fieldNames, name); column >= 0)
            chosen.append(column);
    }

    TfrmSelectFields form(caption, displayNames.first(fieldNames.size()), chosen, noneSelected);
    if (form.ShowModal() != mrOk)
        return false;
    QStringList names;
    for (const int column : form.GetChosen())
        names.append(fieldNames[column]);
    selected = names;
    return true;
}
