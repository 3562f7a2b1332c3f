#include "lumbra/views/data/ResultsPanel.h"

#include "lumbra/sqlite/dataset/UntouchedRow.h"
#include "lumbra/ui/controls/Edits.h"
#include "lumbra/ui/grid/DBNavigator.h"
#include "lumbra/ui/grid/StoppableWork.h"
#include "lumbra/views/common/Popups.h"
#include "lumbra/views/data/DataTools.h"
#include "lumbra/views/data/SQLiteDBGrid.h"
#include "platform/data/DataLink.h"
#include "platform/rtl/Guard.h"

#include <QStackedLayout>
#include <QToolButton>

namespace {

constexpr qint64 MiB = 1 << 20;

} // namespace

class TResultsPanel::TLink : public TDataLink {
public:
    explicit TLink(TResultsPanel& panel) : FPanel(panel) {}

protected:
    void ActiveChanged() override { FPanel.RowsChanged(); }
    void EditingChanged() override { FPanel.RowsChanged(); }
    void DataSetChanged() override { FPanel.RowsChanged(); }
    void DataSetScrolled() override {}

private:
    TResultsPanel& FPanel;
};

TResultsPanel::TResultsPanel(TDataSource& dataSource, QWidget* parent)
    : TControl(parent), FPages(new QStackedLayout(this)), FGrid(new TSQLiteDBGrid(this)),
      FTextResults(new TZentRichEdit(this)), FLink(std::make_unique<TLink>(*this))
{
    FGrid->SetDataSource(&dataSource);
    FGrid->SetSorting(true);
    FGrid->PopupMenu = &GetMainDataPopup();

    FTextResults->setReadOnly(true);
    FTextResults->setTextInteractionFlags(Qt::TextSelectableByMouse | Qt::TextSelectableByKeyboard);
    FTextResults->SetWordWrap(false);
    FTextResults->setContextMenuPolicy(Qt::CustomContextMenu);
    ConnectGuarded(FTextResults, &QWidget::customContextMenuRequested, this,
                   [this](const QPoint& point) { GetTextPopup().popup(FTextResults->viewport()->mapToGlobal(point)); });

    FPages->addWidget(FGrid);
    FPages->addWidget(FTextResults);
    setFocusProxy(FGrid);
    FLink->SetDataSource(&dataSource);
}

TResultsPanel::~TResultsPanel() = default;

TZentDBNavigator* TResultsPanel::CreateNavigator(QWidget* parent)
{
    auto* navigator = new TZentDBNavigator(parent);
    navigator->SetDataSource(FLink->GetDataSource());
    navigator->GetButton(nbFilter).hide();
    navigator->OnButtonClick = {this, &TResultsPanel::NavigatorButtonClick};
    return navigator;
}

void TResultsPanel::NavigatorButtonClick(QObject*, int button, bool& act)
{
    // The keys that follow are meant for the new or current row; in the tree, Del would offer to drop the table.
    // Whoever is filtering goes on with that, unless a row is to be typed into.
    const bool beginsTyping = button == nbInsert || button == nbAppend || button == nbEdit;
    if (!Grid().isAncestorOf(window()->focusWidget()) || (beginsTyping && Grid().IsFilterRowFocused()))
        Grid().GetView().setFocus();
    if (TDataSet* rows = FLink->GetDataSet())
        act = PrepareButton(button, *rows);
}

/// Whether the navigator is to go on with the button's own action.
bool TResultsPanel::PrepareButton(int button, TDataSet& rows)
{
    switch (button) {
    // Enter behind the last value has stored the record already, and has opened the next row.
    case nbPost: return !IsInUntouchedRow(rows);
    case nbDelete: FGrid->PromptDeleteSelectedRows(); return false;
    case nbRefresh: RefreshRows(rows); return false;
    default: return true;
    }
}

void TResultsPanel::RefreshRows(TDataSet& rows)
{
    if (!IsInUntouchedRow(rows))
        rows.CheckBrowseMode();
    const TUntouchedRowPause untouchedRow(rows);
    // The record may no longer match the filter, and what is typed next was meant for it.
    FGrid->RunLongWork([&] { rows.RefreshKeepingChoice([&] { rows.Refresh(); }); });
}

void TResultsPanel::ShowWithGrid(QWidget& control)
{
    FGridCompanion = &control;
}

TShowResults TResultsPanel::GetShowResults() const
{
    return FPages->currentWidget() == FGrid ? srGrid : srText;
}

void TResultsPanel::SetShowResults(TShowResults value)
{
    if (value == GetShowResults())
        return;
    QWidget* page = value == srGrid ? static_cast<QWidget*>(FGrid) : FTextResults;
    FPages->setCurrentWidget(page);
    setFocusProxy(page);
    if (FGridCompanion)
        FGridCompanion->setVisible(value == srGrid);
    FTextResults->SetText({});
    RowsChanged();
}

void TResultsPanel::SetMaxTextSize(int value)
{
    if (std::exchange(FMaxTextSize, value) != value)
        RowsChanged();
}

void TResultsPanel::showEvent(QShowEvent* event)
{
    TControl::showEvent(event);
    if (FTextOutdated)
        Guard([this] { RowsChanged(); });
    SetShown(true);
}

void TResultsPanel::hideEvent(QHideEvent* event)
{
    TControl::hideEvent(event);
    SetShown(false);
}

void TResultsPanel::SetShown(bool value)
{
    if (std::exchange(FShown, value) != value)
        Guard([this] { OnShownChange(this); });
}

void TResultsPanel::RowsChanged()
{
    FTextOutdated = true;
    if (GetShowResults() == srText)
        FAsync->DoLater({this, &TResultsPanel::UpdateText}, toIfNotQueued);
}

/// Whatever keeps the text from being built now ends with a notice from the dataset, or with being shown.
void TResultsPanel::UpdateText()
{
    TDataSet* rows = FLink->GetDataSet();
    if (!FTextResults->isVisible() || (rows && (rows->IsEditing() || rows->ControlsDisabled())))
        return;
    try {
        RunStoppable(
            rows, [&] { ShowDataSetAsText(rows, *FTextResults, FMaxTextSize * MiB); }, TWorkOrigin::Program);
        FTextOutdated = false;
    } catch (const ELoadRefused&) {
        FTextOutdated = true;
    }
}
