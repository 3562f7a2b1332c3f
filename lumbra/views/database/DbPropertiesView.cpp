#include "lumbra/views/database/DbPropertiesView.h"

#include "lumbra/ui/controls/Buttons.h"
#include "lumbra/ui/controls/Containers.h"
#include "lumbra/ui/grid/DBGrid.h"
#include "lumbra/views/common/Margins.h"
#include "lumbra/views/common/Popups.h"
#include "platform/rtl/Guard.h"
#include "platform/rtl/Localize.h"

#include <QBoxLayout>

namespace {

// Among the columns that are on show
constexpr int FileNameColumn = 2;
constexpr int ValueColumn = 1;

} // namespace

TLumbraDbPropertiesView::TLumbraDbPropertiesView(QWidget* parent)
    : TViewPanel(parent), FSplitter(new TZentSplitter(this))
{
    (new QVBoxLayout(this))->addWidget(FSplitter, 1);
    FSplitter->SetAlign(alTop);
    CreateGrid(*FSplitter, Localize("Databases"), DbDataSource, FileNameColumn);
    auto* pragmas = new QWidget(FSplitter);
    (new QHBoxLayout(pragmas))->setContentsMargins({});
    CreatePragmaGrid(*pragmas, Localize("Database properties"), DbPropertiesDataSource, OnEditDbProperties);
    CreatePragmaGrid(*pragmas, Localize("Library/Session/Connection properties"), LibPropertiesDataSource,
                     OnEditLibProperties);
    CreateButtonBar();

    FDbGridHeight = 8 * fontMetrics().height();
    ConnectGuarded(FSplitter, &QSplitter::splitterMoved, this, [this] {
        FDbGridHeight = FSplitter->sizes().front();
        OnDbGridResize(this);
    });
    FMetrics.Add(this, {this, &TLumbraDbPropertiesView::ApplyMetrics});
}

TZentDBGrid& TLumbraDbPropertiesView::CreateGrid(QWidget& parent, const QString& caption, TDataSource* source,
                                                 int stretchColumn)
{
    auto* box = new TZentGroupBox(caption, &parent);
    // The two lists share the width evenly, whatever their captions need.
    box->setSizePolicy(QSizePolicy::Ignored, QSizePolicy::Preferred);
    auto* grid = new TZentDBGrid(box);
    (new QVBoxLayout(box))->addWidget(grid);
    grid->SetDataSource(source);
    grid->SetReadOnly(true);
    grid->SetCellAutoHeight(true);
    // The list of compile options has more lines than a row.
    grid->SetShowCellHints(true);
    grid->SetStretchColumn(stretchColumn);
    grid->PopupMenu = &GetDataPopup();
    return *grid;
}

void TLumbraDbPropertiesView::CreatePragmaGrid(QWidget& parent, const QString& caption, TDataSource* source,
                                               const TNotifyEvent& onEdit)
{
    TZentDBGrid& grid = CreateGrid(parent, caption, source, ValueColumn);
    parent.layout()->addWidget(grid.parentWidget());
    grid.OnDblClick = {this, [this, &onEdit](QObject*) { onEdit(this); }};
    grid.OnKeyDown = {this, [this, &onEdit](QObject*, QKeyCombination& key) {
                          if (key.key() != Qt::Key_Return && key.key() != Qt::Key_Enter)
                              return;
                          key = Qt::Key_unknown;
                          onEdit(this);
                      }};
}

void TLumbraDbPropertiesView::CreateButtonBar()
{
    FButtonBar = new QHBoxLayout;
    static_cast<QBoxLayout*>(layout())->addLayout(FButtonBar);
    auto* first = new QHBoxLayout;
    auto* second = new QHBoxLayout;
    FButtonBar->addLayout(first, 1);
    FButtonBar->addLayout(second);
    const auto add = [this](QBoxLayout* row, const char* caption) {
        auto* button = new TZentButton(Localize(caption), mrNone, this);
        row->addWidget(button);
        return button;
    };
    ApplyButton = add(first, "Apply");
    CancelButton = add(first, "Cancel");
    first->addStretch();
    RefreshButton = add(first, "Refresh");
    IntegrityCheckButton = add(first, "Check");
    second->addStretch();
    VacuumButton = add(second, "Vacuum");
    ReindexButton = add(second, "Reindex All Tables");
    RepairButton = add(second, "Repair");
    BackupButton = add(second, "Backup");
}

void TLumbraDbPropertiesView::WrapButtonBar()
{
    const int needed = FButtonBar->itemAt(0)->minimumSize().width() + FButtonBar->spacing() +
                       FButtonBar->itemAt(1)->minimumSize().width();
    const bool fits = needed <= rect().marginsRemoved(layout()->contentsMargins()).width();
    FButtonBar->setDirection(fits ? QBoxLayout::LeftToRight : QBoxLayout::TopToBottom);
}

void TLumbraDbPropertiesView::ApplyMetrics(QObject*)
{
    const IUxGuide& guide = GetUxGuide();
    const int horizontal = guide.GetSpacingSmallestSpaceBetweenControlsHorz();
    const int vertical = guide.GetSpacingSmallestSpaceBetweenControlsVert();
    ApplySmallestMargins(*layout());
    for (const TZentGroupBox* box : findChildren<TZentGroupBox*>())
        box->layout()->setContentsMargins(horizontal, vertical, horizontal, vertical);
    FSplitter->setHandleWidth(guide.GetDefaultSplitterHeight());
    FSplitter->widget(1)->layout()->setSpacing(horizontal);
    FButtonBar->setSpacing(horizontal);
    // In a narrow window the buttons give up their spare room, and not the longest caption its letters.
    for (TZentButton* button : findChildren<TZentButton*>(Qt::FindDirectChildrenOnly))
        button->setMinimumWidth(button->fontMetrics().horizontalAdvance(button->GetCaption()) +
                                button->iconSize().width() + 2 * guide.GetHorzBaseUnits());
    WrapButtonBar();
}

void TLumbraDbPropertiesView::SetDbGridHeight(int value)
{
    FDbGridHeight = value;
    FSplitter->setSizes({value, std::max(FSplitter->height() - FSplitter->handleWidth() - value, 1)});
}

void TLumbraDbPropertiesView::showEvent(QShowEvent* event)
{
    TViewPanel::showEvent(event);
    // Until now the splitter had no height to share.
    SetDbGridHeight(FDbGridHeight);
}

void TLumbraDbPropertiesView::resizeEvent(QResizeEvent* event)
{
    TViewPanel::resizeEvent(event);
    WrapButtonBar();
}
