#include "lumbra/views/common/RecentFiles.h"

#include "lumbra/binding/PropertyBinding.h"
#include "lumbra/shell/common/Files.h"
#include "lumbra/views/common/MenuBuilder.h"
#include "platform/rtl/Guard.h"

TRecentFileList::TRecentFileList(QMenu& menu, TRecentFileSource source)
    : TObject(&menu), FMenu(menu), FSource(std::move(source))
{
    PropertyBinding().Add(FSource.Source, FSource.PropertyName, this, "Items");
    FItems.OnChange = {this, [this](QObject*) { UpdateEnabled(); }};
    ConnectGuarded(FSource.OpenAction, &QAction::changed, this, [this] { UpdateEnabled(); });
    // Not at each change of the list: choosing a file changes it while the chosen entry is still in use.
    ConnectGuarded(&menu, &QMenu::aboutToShow, this, [this] { Fill(); });
    UpdateEnabled();
}

void TRecentFileList::UpdateEnabled()
{
    FMenu.menuAction()->setEnabled(!FItems.IsEmpty() && FSource.OpenAction->isEnabled());
}

void TRecentFileList::Fill()
{
    FMenu.clear();
    for (const QString& fileName : FItems.Lines().mid(0, MostRecentFiles)) {
        if (fileName.isEmpty())
            continue;
        const QAction* entry = FMenu.addAction(QString(fileName).replace("&", "&&"));
        ConnectGuarded(entry, &QAction::triggered, this, [this, fileName] { FSource.Handler(this, fileName); });
    }
}

void RegisterRecentFileList(const QWidget& holder, const QString& itemName, const TRecentFileSource& source)
{
    for (QMenu* menu : FindMenuItems(holder, itemName))
        new TRecentFileList(*menu, source);
}
