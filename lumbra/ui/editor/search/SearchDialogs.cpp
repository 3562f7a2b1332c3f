#include "lumbra/ui/editor/search/SearchDialogs.h"

#include "lumbra/ui/controls/Containers.h"
#include "lumbra/ui/controls/Labels.h"
#include "lumbra/ui/controls/UxGuide.h"
#include "platform/rtl/Localize.h"

#include <QBoxLayout>
#include <QFormLayout>
#include <QLineEdit>

namespace {

constexpr int HistoryLength = 10;

TZentGroupBox* CreateGroup(const QString& caption)
{
    const IUxGuide& guide = GetUxGuide();
    auto* group = new TZentGroupBox(caption);
    group->setMinimumWidth(2 * guide.GetCommandButtonWidth() + guide.GetSpacingBetweenButtonsHorz());
    (new QVBoxLayout(group))->setSpacing(guide.GetSpacingBetweenControlsInGroupBoxVert());
    return group;
}

template <class Button>
Button* AddChoice(QWidget& group, const QString& caption)
{
    auto* button = new Button(caption);
    group.layout()->addWidget(button);
    return button;
}

} // namespace

TfrmTextSearchDialog::TfrmTextSearchDialog(QWidget* owner)
    : TDialogForm(Localize("Search Text"), owner), FTextRows(new QFormLayout)
{
    const IUxGuide& guide = GetUxGuide();
    Content().addLayout(FTextRows);
    FTextRows->setFieldGrowthPolicy(QFormLayout::AllNonFixedFieldsGrow);
    FTextRows->setHorizontalSpacing(guide.GetSpacingTextLabelHorz());
    FTextRows->setVerticalSpacing(guide.GetSpacingRelatedControlsVert());
    FSearchTextComboBox = AddTextRow(Localize("Search for:"));

    auto* middle = new QHBoxLayout;
    auto* right = new QVBoxLayout;
    Content().addLayout(middle);
    middle->setSpacing(guide.GetSpacingUnrelatedControlsHorz());
    middle->addWidget(CreateOptions(), 1);
    middle->addLayout(right, 1);
    right->addWidget(CreateDirection());
    right->addStretch();
    // The buttons stand beside the options, not below everything.
    layout()->removeItem(&ButtonRow());
    ButtonRow().setParent(nullptr);
    right->addLayout(&ButtonRow());
    AddOkAndCancel();
}

TZentComboBox* TfrmTextSearchDialog::AddTextRow(const QString& label)
{
    auto* box = new TZentComboBox(this);
    // Completing would turn "ABC" into the "abc" of the history, or "a" into all of it.
    box->SetAutoComplete(false);
    box->setSizeAdjustPolicy(QComboBox::AdjustToMinimumContentsLengthWithIcon);
    if (const int rows = FTextRows->rowCount(); rows > 0)
        setTabOrder(FTextRows->itemAt(rows - 1, QFormLayout::FieldRole)->widget(), box);
    FTextRows->addRow(new TZentLabel(label), box);
    return box;
}

QWidget* TfrmTextSearchDialog::CreateOptions()
{
    TZentGroupBox* group = CreateGroup(Localize("Options"));
    FSearchCaseSensitiveCheckBox = AddChoice<TZentCheckBox>(*group, Localize("Case sensitive"));
    FSearchWholeWordsCheckBox = AddChoice<TZentCheckBox>(*group, Localize("Whole words only"));
    FSearchFromCursorCheckBox = AddChoice<TZentCheckBox>(*group, Localize("Search from cursor"));
    FSearchSelectedOnlyCheckBox = AddChoice<TZentCheckBox>(*group, Localize("Selected text only"));
    FRegularExpressionCheckBox = AddChoice<TZentCheckBox>(*group, Localize("Regular expression"));
    return group;
}

QWidget* TfrmTextSearchDialog::CreateDirection()
{
    TZentGroupBox* group = CreateGroup(Localize("Direction"));
    FForwardButton = AddChoice<TZentRadioButton>(*group, Localize("Forward"));
    FBackwardButton = AddChoice<TZentRadioButton>(*group, Localize("Backward"));
    FForwardButton->setChecked(true);
    return group;
}

QString TfrmTextSearchDialog::HistoryOf(TZentComboBox& box)
{
    return box.GetItems()->Lines().mid(0, HistoryLength).join(u'\n');
}

void TfrmTextSearchDialog::SetHistory(TZentComboBox& box, const QString& history)
{
    box.GetItems()->SetLines(SplitLines(history));
}

void TfrmTextSearchDialog::RememberText(TZentComboBox& box, Qt::CaseSensitivity sameEntry)
{
    const QString text = box.currentText();
    if (text.isEmpty())
        return;
    QStringList entries = box.GetItems()->Lines();
    entries.removeIf([&](const QString& entry) { return entry.compare(text, sameEntry) == 0; });
    box.GetItems()->SetLines(QStringList(text) + entries);
}

void TfrmTextSearchDialog::UpdateHistories()
{
    RememberText(*FSearchTextComboBox, Qt::CaseSensitive);
}

bool TfrmTextSearchDialog::CloseQuery()
{
    if (!TDialogForm::CloseQuery())
        return false;
    if (GetModalResult() == mrOk)
        UpdateHistories();
    return true;
}

void TfrmTextSearchDialog::DoShow()
{
    FSearchTextComboBox->setFocus();
    FSearchTextComboBox->lineEdit()->selectAll();
    TDialogForm::DoShow();
}

TfrmTextReplaceDialog::TfrmTextReplaceDialog(QWidget* owner)
    : TfrmTextSearchDialog(owner), FReplaceTextComboBox(AddTextRow(Localize("Replace with:")))
{}

void TfrmTextReplaceDialog::UpdateHistories()
{
    TfrmTextSearchDialog::UpdateHistories();
    RememberText(*FReplaceTextComboBox, Qt::CaseInsensitive);
}
