#include "lumbra/shell/tabs/Tabs.h"

#include "lumbra/binding/PropertyBinding.h"
#include "lumbra/shell/MainViewModel.h"
#include "lumbra/shell/databases/Confirmations.h"
#include "lumbra/shell/sql/SQLViewModel.h"
#include "lumbra/shell/tabs/TabKinds.h"
#include "lumbra/ui/forms/ViewFactory.h"

#include <QFileInfo>

#include <algorithm>

namespace {

template <class Condition>
TLumbraSQLViewModel* FindLast(const QList<TLumbraSQLViewModel*>& tabs, Condition condition)
{
    const auto found = std::find_if(tabs.rbegin(), tabs.rend(), condition);
    return found != tabs.rend() ? *found : nullptr;
}

} // namespace

TTabs::TTabs(TLumbraMainViewModel& main) : FMain(main)
{
    main.AddObserver({this, &TTabs::MainChanged});
    PropertyBinding().Add(&FViewModels, "Selected", &main, "SelectedViewModel");
}

void TTabs::OpenFirstTabs()
{
    for (const TTabKind& kind : TabKinds()) {
        if (kind.Opening == TTabOpening::AtStart && HasView(kind.Class))
            Add(kind.Class);
    }
}

bool TTabs::HasView(TClass viewModelClass) const
{
    return FMain.Views().GetViewFactoryClass(viewModelClass) != nullptr;
}

TViewModel& TTabs::Add(TClass viewModelClass)
{
    const auto kind = std::ranges::find(TabKinds(), viewModelClass, &TTabKind::Class);
    Assert(kind != TabKinds().end(), "Unknown kind of tab: " + viewModelClass.Name());
    return *FViewModels.Add(kind->Create(FMain));
}

TViewModel& TTabs::FindOrAddViewModel(TClass viewModelClass)
{
    TViewModel* tab = FViewModels.FindFirst([&](const TViewModel* item) { return ClassOf(item) == viewModelClass; });
    return tab ? *tab : Add(viewModelClass);
}

void TTabs::Show(TViewModel& tab)
{
    tab.SetSelected(true);
    FMain.OnShowTab(&tab);
}

TViewModel* TTabs::TabOnShow() const
{
    if (TViewModel* selected = FMain.GetSelectedViewModel())
        return selected;
    return FViewModels.IndexOf(FLastSelected) >= 0 ? FLastSelected : nullptr;
}

QList<TLumbraSQLViewModel*> TTabs::SQLTabs() const
{
    QList<TLumbraSQLViewModel*> tabs;
    for (TViewModel* item : FViewModels) {
        if (auto* tab = qobject_cast<TLumbraSQLViewModel*>(item))
            tabs.append(tab);
    }
    return tabs;
}

TLumbraSQLViewModel* TTabs::SQLTabOnShow() const
{
    return qobject_cast<TLumbraSQLViewModel*>(TabOnShow());
}

TLumbraSQLViewModel* TTabs::SQLTabOfPage(const QObject* page) const
{
    return page ? FindLast(SQLTabs(), [&](const TViewModel* tab) { return tab->GetViewContainer() == page; }) : nullptr;
}

TLumbraSQLViewModel& TTabs::NewSQLTab()
{
    TViewModel& tab = Add(TClass::Of<TLumbraSQLViewModel>());
    Show(tab);
    return static_cast<TLumbraSQLViewModel&>(tab);
}

TLumbraSQLViewModel& TTabs::GetEmptySQLTab()
{
    TLumbraSQLViewModel* tab = FindLast(SQLTabs(), std::mem_fn(&TLumbraSQLViewModel::IsBlank));
    if (!tab)
        return NewSQLTab();
    Show(*tab);
    return *tab;
}

void TTabs::OpenSQLScriptFile(const QString& fileName)
{
    const QString path = QFileInfo(fileName).canonicalFilePath();
    const auto hasFile = [&](const TLumbraSQLViewModel* tab) {
        return !path.isEmpty() && QFileInfo(tab->GetStoredFileName()).canonicalFilePath() == path;
    };
    if (TLumbraSQLViewModel* tab = FindLast(SQLTabs(), hasFile))
        Show(*tab);
    else
        GetEmptySQLTab().Open(fileName);
}

void TTabs::CloseSQLTab(TLumbraSQLViewModel& tab)
{
    if (ConfirmPendingEdits({&tab.Rows()}) && tab.CanClose())
        FViewModels.Remove(&tab);
}

void TTabs::MainChanged(QObject*, const QString& propertyName)
{
    if (propertyName != u"SelectedViewModel")
        return;
    FLastSelected = TabOnShow();
    const TLumbraSQLViewModel* tab = SQLTabOnShow();
    FMain.SetSQL(tab ? tab->GetSQL() : QString());
    FMain.SetSelectedSQL(tab ? tab->GetSelectedSQL() : QString());
    FMain.SetCurrentSQLLine(tab ? tab->GetCurrentSQLLine() : QString());
}
