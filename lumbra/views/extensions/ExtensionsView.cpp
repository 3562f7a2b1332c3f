#include "lumbra/views/extensions/ExtensionsView.h"

#include "lumbra/ui/grid/DBGrid.h"
#include "lumbra/ui/settings/SettingsInterfaces.h"
#include "lumbra/views/common/Margins.h"
#include "platform/rtl/Guard.h"
#include "platform/rtl/Localize.h"
#include "platform/ui/Bars.h"

#include <QBoxLayout>

TLumbraExtensionsView::TLumbraExtensionsView(QWidget* parent)
    : TViewPanel(parent), FExtensionPopupMenu(new TPopupMenu(this)), FHorzSplitter(new TZentSplitter(this))
{
    FExtensionPopupMenu->SetName("ExtensionGridPopupMenu");
    FillParent(*FHorzSplitter);
    TZentDBGrid& extensions = AddGrid(Localize("Extensions"), *FExtensionsDataSource, *FHorzSplitter);
    extensions.PopupMenu = FExtensionPopupMenu;
    extensions.SetCellAutoHeight(true);

    auto* details = new QWidget(FHorzSplitter);
    auto* row = new QHBoxLayout(details);
    row->setContentsMargins({});
    row->addWidget(AddGrid(Localize("Functions"), *FFunctionsDataSource, *details).parentWidget(), 1);
    row->addWidget(AddGrid(Localize("Collations"), *FCollationsDataSource, *details).parentWidget(), 1);

    FHorzSplitter->SetAlign(alTop);
    RememberHeight();
    FMetrics.Add(this, {this, &TLumbraExtensionsView::ApplyMetrics});
}

TZentDBGrid& TLumbraExtensionsView::AddGrid(const QString& caption, TDataSource& source, QWidget& parent)
{
    auto* grid = new TZentDBGrid(new TZentGroupBox(caption, &parent));
    FillParent(*grid);
    grid->SetShowFilter(false);
    grid->SetDataSource(&source);
    grid->SetStretchColumn(1);
    return *grid;
}

/// Only what the user has dragged is stored: a layout that lacks room squeezes the list too.
void TLumbraExtensionsView::RememberHeight()
{
    constexpr int DefaultLines = 9;
    const QString key = "ExtensionsGridHeight";
    const int stored = GetKeyValueSettings()->GetValues(key).toInt();
    FHorzSplitter->setSizes({stored > 0 ? stored : DefaultLines * GetUxGuide().GetTextBoxHeight(), 1});
    ConnectGuarded(FHorzSplitter, &QSplitter::splitterMoved, this, [this, key] {
        GetKeyValueSettings()->SetValues(key, QString::number(FHorzSplitter->sizes().first()));
    });
}

void TLumbraExtensionsView::ApplyMetrics(QObject*)
{
    ApplySmallestMargins(*layout());
    for (const TZentGroupBox* group : findChildren<TZentGroupBox*>())
        ApplySmallestMargins(*group->layout());
    FHorzSplitter->setHandleWidth(GetUxGuide().GetDefaultSplitterHeight());
}
