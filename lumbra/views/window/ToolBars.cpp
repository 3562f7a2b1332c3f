#include "lumbra/views/window/ToolBars.h"

#include "lumbra/ui/controls/Labels.h"
#include "lumbra/ui/controls/Lists.h"
#include "lumbra/ui/controls/UxGuide.h"
#include "lumbra/ui/settings/Settings.h"
#include "lumbra/views/common/Bindings.h"
#include "lumbra/views/common/MenuBuilder.h"
#include "platform/rtl/Guard.h"
#include "platform/rtl/Localize.h"
#include "platform/ui/LookAndFeel.h"

TToolBars::TToolBars(TBarManager& bars, TLumbraSettings& settings, TLookAndFeel& look)
    : FSettings(settings), FLook(look), FBars(bars.ToolBars())
{
    BindProperties(&settings, &bars, {{"LargeToolbarIcons", "LargeIcons"}});
    BindProperties(&bars, &settings, {{"LargeIcons", "LargeToolbarIcons"}}, "OnLargeIconsChange");
    BindProperties(&settings, this, {"ShowToolbar", "LookAndFeel"});
    AddObserver({this, &TToolBars::Changed});

    for (TToolBar* bar : std::as_const(FBars)) {
        ConnectGuarded(bar->toggleViewAction(), &QAction::triggered, this,
                       [this, bar](bool shown) { SetHidden(*bar, !shown); });
        for (const QAction* action : bar->actions())
            ConnectGuarded(action, &QAction::visibleChanged, this, [this] { UpdateVisibility(); });
    }
    if (!FBars.isEmpty())
        CreateLookAndFeelCombo(*FBars.last());
    UpdateVisibility();
}

void TToolBars::CreateLookAndFeelCombo(TToolBar& bar)
{
    FCombo = new TZentComboBox(&bar);
    FCombo->SetStyle(csDropDownList);
    FCombo->setMaxVisibleItems(16);
    FCombo->GetItems()->SetLines(TLookAndFeel::Names());
    FCombo->SetText(GetLookAndFeel());
    // The commands beside it are meant for the control in which the user was.
    FCombo->setFocusPolicy(Qt::NoFocus);
    ConnectGuarded(FCombo, &QComboBox::textActivated, this, [this](const QString& name) {
        // The list closes before its Enter is delivered, which would then go to the control that has the focus.
        FCombo->grabKeyboard();
        FAsync->DoLater([this] { FCombo->releaseKeyboard(); });
        FSettings.SetLookAndFeel(name);
    });

    auto* label = new TZentLabel(Localize("Look and Feel"), &bar);
    label->setContentsMargins(0, 0, GetUxGuide().GetSpacingTextLabelHorz(), 0);
    bar.AddStretch();
    bar.addWidget(label);
    bar.addWidget(FCombo);
}

void TToolBars::Changed(QObject*, const QString& propertyName)
{
    // Later, because the combo that has asked for the new look would lose its list in the middle of a click.
    if (propertyName == "LookAndFeel")
        FAsync->DoLater({this, &TToolBars::ApplyLookAndFeel}, toIfNotQueued);
    else
        UpdateVisibility();
}

void TToolBars::SetHidden(const TToolBar& bar, bool hidden)
{
    QStringList names = FSettings.GetHiddenToolbars()->Lines();
    names.removeAll(bar.GetName());
    if (hidden)
        names.append(bar.GetName());
    FSettings.GetHiddenToolbars()->SetLines(names);
}

void TToolBars::UpdateVisibility()
{
    for (TToolBar* bar : std::as_const(FBars)) {
        const bool offered = GetShowToolbar() && HasVisibleActions(*bar);
        bar->SetAllowClose(offered);
        bar->setVisible(offered && FSettings.GetHiddenToolbars()->IndexOf(bar->GetName()) < 0);
    }
}

void TToolBars::ApplyLookAndFeel()
{
    FLook.SetName(GetLookAndFeel());
    if (FCombo)
        FCombo->SetText(GetLookAndFeel());
}
