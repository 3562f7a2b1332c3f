#pragma once

#include "lumbra/binding/ViewModel.h"

class TLumbraMainViewModel;
class TLumbraSQLViewModel;

/// The documents of the main window, which keeps one tab for each view model of the list.
/// The main view model owns it. Classes are those of TabKinds. Main thread only.
class TTabs : public TObject {
    Q_OBJECT
public:
    explicit TTabs(TLumbraMainViewModel& main);

    TViewModelList& List() { return FViewModels; }
    void OpenFirstTabs();
    bool HasView(TClass viewModelClass) const;

    /// The first tab of that class, which is added if there is none.
    TViewModel& FindOrAddViewModel(TClass viewModelClass);
    template <class Tab>
    Tab& FindOrAddViewModel()
    {
        return static_cast<Tab&>(FindOrAddViewModel(TClass::Of<Tab>()));
    }
    void ShowTab(TClass viewModelClass) { Show(FindOrAddViewModel(viewModelClass)); }
    /// Selects the tab, brings it to the front and gives it the focus.
    void Show(TViewModel& tab);

    /// The selected tab, or while the focus is in the tree and none is selected, the one that was last. May be null.
    TViewModel* TabOnShow() const;

    QList<TLumbraSQLViewModel*> SQLTabs() const;
    /// An SQL tab, or null when the tab is of another kind. A page is a tab's view container.
    TLumbraSQLViewModel* SQLTabOnShow() const;
    TLumbraSQLViewModel* SQLTabOfPage(const QObject* page) const;
    /// Opening an SQL tab or a script shows its tab.
    TLumbraSQLViewModel& NewSQLTab();
    TLumbraSQLViewModel& GetEmptySQLTab();
    /// A tab that has the file already keeps its text.
    void OpenSQLScriptFile(const QString& fileName);
    /// Frees the tab, unless the user wants to keep its text or its edited row.
    void CloseSQLTab(TLumbraSQLViewModel& tab);

private:
    TViewModel& Add(TClass viewModelClass);
    void MainChanged(QObject* sender, const QString& propertyName);

    TLumbraMainViewModel& FMain;
    TViewModelList FViewModels;
    QPointer<TViewModel> FLastSelected;
};
