#include "lumbra/views/window/TabPages.h"

#include "lumbra/core/logging/Logging.h"
#include "lumbra/shell/sql/SQLViewModel.h"
#include "lumbra/ui/controls/ViewPanel.h"
#include "lumbra/ui/forms/ViewFactory.h"
#include "platform/rtl/Guard.h"
#include "platform/rtl/Localize.h"
#include "platform/ui/Bars.h"

#include <QApplication>
#include <QTabBar>

namespace {

template <class Control>
Control* ControlOn(const QObject* page)
{
    return page ? page->findChild<Control*>(QString(), Qt::FindDirectChildrenOnly) : nullptr;
}

} // namespace

TTabPages::TTabPages(TViewFactories& views, TPopupMenu& scriptTabMenu, QWidget* parent)
    : TZentPageControl(parent), FViews(views), FScriptTabMenu(scriptTabMenu)
{
    SetUp(*this);
}

void TTabPages::SetUp(TZentPageControl& pages)
{
    pages.setMovable(true);
    pages.OnChange = {this, &TTabPages::SelectActiveView};
    pages.OnPageChanging = {this, &TTabPages::PageChanging};
}

void TTabPages::Follow(TViewModelList& viewModels)
{
    for (TViewModel* viewModel : viewModels)
        AddView(*viewModel);
    viewModels.AddObserver(TZentCollectionNotifyEvent(this, &TTabPages::ViewModelsNotify));
}

void TTabPages::ViewModelsNotify(QObject*, QObject* item, TZentCollectionNotification action)
{
    if (action == vnAdded)
        AddView(*CheckedCast<TViewModel>(item));
    else if (action == vnRemoved || action == vnExtracted)
        delete CheckedCast<TViewModel>(item)->GetViewContainer();
}

void TTabPages::AddView(TViewModel& viewModel)
{
    TLogging::Log("TViewModelEvents.ViewModelAdded", viewModel.ClassName());
    const bool isScript = qobject_cast<TLumbraSQLViewModel*>(&viewModel);
    FViews.InitializeView(viewModel, isScript ? *CreateViewSubContainer(Localize("SQL")) : *CreateViewContainer());
}

TZentTabSheet* TTabPages::CreateViewContainer()
{
    return AddTab({});
}

TZentTabSheet* TTabPages::CreateViewSubContainer(const QString& mainTitle)
{
    if (!FScriptPages) {
        FScriptPages = new TZentPageControl(AddTab(mainTitle));
        FScriptPages->setDocumentMode(true);
        FillParent(*FScriptPages);
        SetUp(*FScriptPages);
        // Before the menu opens, whose commands depend on the tab.
        ConnectGuarded(FScriptPages, &QWidget::customContextMenuRequested, this, [this](QPoint position) {
            const QTabBar& bar = *FScriptPages->tabBar();
            FLastPopupTab = FScriptPages->GetPage(bar.tabAt(bar.mapFromParent(position)));
            OnPopupTabChange(this);
        });
        FScriptTabMenu.AttachTo(*FScriptPages);
    }
    return FScriptPages->AddTab({});
}

void TTabPages::SetDisableUI(bool value)
{
    FDisableUI = value;
    FLockedPage = currentWidget();
    // Qt drags a tab as the current one, and leaves it half-way when it is refused that.
    setMovable(!value);
}

void TTabPages::PageChanging(QObject*, TZentTabSheet* page, bool& allow)
{
    allow = !FDisableUI || page == FLockedPage || (page && page->GetTag() == AlwaysAllowedTag);
}

void TTabPages::ActivatePage(qint64 index)
{
    setCurrentIndex(int(std::clamp<qint64>(index, 0, std::max(count() - 1, 0))));
    SelectActiveView(this);
}

void TTabPages::SelectActiveView(QObject*)
{
    const TZentTabSheet* page = GetActivePage();
    if (const auto* inner = ControlOn<TZentPageControl>(page))
        page = inner->GetActivePage();
    if (auto* view = ControlOn<TViewPanel>(page); view && !::IsDestroying(window()))
        view->SetSelected(true);
}

void TTabPages::ShowTab(QObject* Sender)
{
    auto* view = ControlOn<TViewPanel>(CheckedCast<TViewModel>(Sender)->GetViewContainer());
    if (view && !(view->isVisible() && view->isAncestorOf(window()->focusWidget())))
        view->BringForward();
}
