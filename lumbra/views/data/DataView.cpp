#include "lumbra/views/data/DataView.h"

#include "lumbra/ui/controls/Buttons.h"
#include "lumbra/ui/grid/DBNavigator.h"
#include "lumbra/views/common/Margins.h"
#include "platform/rtl/Localize.h"

#include <QBoxLayout>

TLumbraDataView::TLumbraDataView(QWidget* parent)
    : TViewPanel(parent), FTopPanel(new QWidget(this)), FResults(new TResultsPanel(*FDataSource, this)),
      FRefreshButton(new TZentButton(Localize("Refresh"), mrNone, FTopPanel))
{
    FRefreshButton->setFocusPolicy(Qt::TabFocus);
    auto* bar = new QHBoxLayout(FTopPanel);
    bar->setContentsMargins({});
    bar->addWidget(FResults->CreateNavigator(FTopPanel));
    bar->addWidget(FRefreshButton);
    bar->addStretch();
    FResults->ShowWithGrid(*FTopPanel);

    auto* rows = new QVBoxLayout(this);
    rows->addWidget(FTopPanel);
    rows->addWidget(FResults, 1);
    FMetrics.Add(this, {this, &TLumbraDataView::ApplyMetrics});
}

void TLumbraDataView::ApplyMetrics(QObject*)
{
    ApplySmallestMargins(*layout());
    FTopPanel->layout()->setSpacing(2 * GetUxGuide().GetSpacingSmallestSpaceBetweenControlsHorz());
}
