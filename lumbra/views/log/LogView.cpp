#include "lumbra/views/log/LogView.h"

#include "lumbra/ui/controls/Buttons.h"
#include "lumbra/ui/settings/Settings.h"
#include "lumbra/views/common/Popups.h"
#include "platform/rtl/Localize.h"

#include <QBoxLayout>

TLumbraLogView::TLumbraLogView(QWidget* parent) : TViewPanel(parent), FGrid(new TSQLiteDBGrid(this))
{
    FGrid->SetDataSource(FDataSource);
    FGrid->SetReadOnly(true);
    FGrid->SetSorting(true);
    FGrid->SetCellSelect(false);
    FGrid->SetShowNullValues(false);
    FGrid->SetShowImages(false);
    FGrid->SetHighlightSuspiciousValues(false);
    FGrid->SetShowEditButtons(true);
    FGrid->PopupMenu = &GetDataPopup();

    auto* clear = new TZentButton(Localize("Clear"), mrNone, this);
    clear->OnClick = {this, [this](QObject*) { OnClear(this); }};
    auto* rows = new QVBoxLayout(this);
    rows->addWidget(FGrid, 1);
    rows->addWidget(clear, 0, Qt::AlignLeft);
    FMetrics.Add(this, {this, &TLumbraLogView::ApplyMetrics});
}

void TLumbraLogView::ApplyMetrics(QObject*)
{
    const int horizontal = GetUxGuide().GetSpacingSmallestSpaceBetweenControlsHorz();
    const int vertical = GetUxGuide().GetSpacingSmallestSpaceBetweenControlsVert();
    layout()->setContentsMargins(horizontal, 0, horizontal, vertical);
    layout()->setSpacing(2 * vertical);
}

void TLumbraLogViewFactory::Bind(TLumbraLogViewModel& viewModel, TLumbraLogView& view, TLumbraMainViewModel& main) const
{
    BindProperties(&viewModel, view.GetDataSource(), {"DataSet"});
    BindProperties(&main.Settings(), &view, {"ShowCellHints"});
    BindEvents(&view, &viewModel, {{"OnClear", "Clear"}});
    BindProperties(&main, &viewModel, {"MetadataList"});
}
