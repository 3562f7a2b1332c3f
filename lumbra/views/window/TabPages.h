#pragma once

#include "lumbra/binding/ViewModel.h"
#include "lumbra/ui/controls/Containers.h"

class TPopupMenu;
class TViewFactories;

/// The tabs of the main window: one page for each view model of a list, and one page for all SQL scripts, with a
/// row of tabs of its own. The view on the active page is the selected one. Its parent owns it.
class TTabPages : public TZentPageControl {
    Q_OBJECT
    Q_PROPERTY(bool DisableUI READ GetDisableUI WRITE SetDisableUI)
    Q_PROPERTY(QObject* LastPopupTab READ GetLastPopupTab)
    Q_PROPERTY(TNotifyEvent OnPopupTabChange MEMBER OnPopupTabChange)
public:
    /// The Tag of a page that may be looked at while a design has unapplied changes.
    static constexpr qint64 AlwaysAllowedTag = 1;

    /// `scriptTabMenu` opens on the row of the scripts' tabs.
    TTabPages(TViewFactories& views, TPopupMenu& scriptTabMenu, QWidget* parent);

    TNotifyEvent OnPopupTabChange;

    /// Creates pages and views for the view models that are there, and keeps them in step with the list.
    void Follow(TViewModelList& viewModels);
    /// While it is set, only the page that was active then and those with AlwaysAllowedTag can be chosen.
    bool GetDisableUI() const { return FDisableUI; }
    void SetDisableUI(bool value);
    /// The script's tab on which the menu was last opened; null beside the tabs.
    QObject* GetLastPopupTab() const { return FLastPopupTab; }

    /// The nearest one when there is no such page.
    void ActivatePage(qint64 index);
    /// Brings the view of that view model to the front, and gives it the focus.
    Q_INVOKABLE void ShowTab(QObject* Sender);

private:
    void SetUp(TZentPageControl& pages);
    void ViewModelsNotify(QObject* sender, QObject* item, TZentCollectionNotification action);
    void AddView(TViewModel& viewModel);
    TZentTabSheet* CreateViewContainer();
    TZentTabSheet* CreateViewSubContainer(const QString& mainTitle);
    void SelectActiveView(QObject* sender);
    void PageChanging(QObject* sender, TZentTabSheet* page, bool& allow);

    TViewFactories& FViews;
    TPopupMenu& FScriptTabMenu;
    TZentPageControl* FScriptPages = nullptr;
    QPointer<QObject> FLastPopupTab;
    QPointer<QWidget> FLockedPage;
    bool FDisableUI = false;
};
