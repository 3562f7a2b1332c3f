#include "lumbra/shell/objects/DesignCommands.h"

#include "lumbra/schema/viewmodels/DesignViewModel.h"
#include "lumbra/shell/MainViewModel.h"
#include "lumbra/shell/tabs/Tabs.h"
#include "lumbra/sql/Parser.h"

TDesignCommands::TDesignCommands(TLumbraMainViewModel& main) : TCommandGroup(main)
{
    if (!main.Tabs().HasView(TClass::Of<TLumbraDesignViewModel>()))
        return;
    Answer("acNewTable", [this] { NewDesign(TClass::Of<TSQLiteTableInfo>()); });
    Answer("acNewView", [this] { NewDesign(TClass::Of<TSQLiteViewInfo>()); });
    Answer("acNewVirtualTable", [this] { NewDesign(TClass::Of<TSQLiteVirtualTableInfo>()); });
}

TLumbraDesignViewModel* TDesignCommands::FindDesignTab() const
{
    return static_cast<TLumbraDesignViewModel*>(
        FMain.GetViewModels()->FindFirst([](TViewModel* tab) { return qobject_cast<TLumbraDesignViewModel*>(tab); }));
}

void TDesignCommands::NewDesign(TClass sourceClass)
{
    auto& tab = FMain.Tabs().FindOrAddViewModel<TLumbraDesignViewModel>();
    // First: a new design counts as modified at once, which locks the window on the tab that is in front.
    FMain.Tabs().Show(tab);
    tab.SetSourceObject(nullptr);
    tab.SetSourceClass(sourceClass);
    tab.ResetTab();
    // Only now is there a control to take the focus.
    FMain.Tabs().Show(tab);
}

void TDesignCommands::CancelChanges()
{
    TLumbraDesignViewModel* tab = FindDesignTab();
    if (!tab)
        return;
    tab->SetSourceObject(FMain.GetMetadataList()->GetCurrentObject());
    if (!tab->GetSourceObject())
        tab->SetSourceClass({});
}

void TDesignCommands::AfterExecuteSQL(const QString& sql)
{
    const TSQLCommand command = TSQLiteParser(sql).GetSQLCommand();
    if (command == scRollback || command == scAlterTable)
        FAsync->DoLater({this, &TDesignCommands::ReloadDesign}, toIfNotQueued);
}

void TDesignCommands::ReloadDesign()
{
    TLumbraDesignViewModel* tab = FindDesignTab();
    if (QObject* object = tab ? tab->GetSourceObject() : nullptr) {
        tab->SetSourceObject(nullptr);
        tab->SetSourceObject(object);
    }
}
