#include "lumbra/views/common/MenuBuilder.h"

#include "lumbra/binding/Actions.h"
#include "lumbra/binding/Menus.h"
#include "lumbra/core/logging/Logging.h"
#include "lumbra/views/common/Bindings.h"
#include "lumbra/views/common/MenuLetters.h"
#include "platform/rtl/Text.h"
#include "platform/ui/Form.h"
#include "platform/ui/Pictures.h"

namespace {

const QString ActionListName = "MainActions";
constexpr int ToolBarRow = 1;

QObject* GetActionList(const TForm& owner)
{
    return owner.findChild<QObject*>(ActionListName, Qt::FindDirectChildrenOnly);
}

void RecreateActions(const TZentActionList& actions, TForm& owner)
{
    delete GetActionList(owner);
    auto* list = new QObject(&owner);
    list->setObjectName(ActionListName);
    for (TZentAction* source : actions) {
        auto* action = new TAction(list);
        action->setObjectName(source->GetName());
        action->setIcon(FindPicture(source->GetImageName()));
        // The handler is looked up at the click: some actions get theirs from a tab that is created later.
        action->OnExecute = {source, [source](QObject*) { source->GetOnExecute()(source); }};
        BindProperties(source, action, {"Caption", {"Caption", "Hint"}, "Enabled", "Visible", "Shortcut"});
        // Keys must also work for the commands that only a popup menu offers.
        owner.addAction(action);
    }
}

/// Stands for the action where a menu calls it by another caption.
QAction* CreateAlias(QAction& action, const QString& caption, QObject& owner)
{
    auto* alias = new QAction(action.icon(), caption, &owner);
    const auto follow = [alias, &action] {
        alias->setVisible(action.isVisible());
        alias->setEnabled(action.isEnabled());
    };
    QObject::connect(&action, &QAction::changed, alias, follow);
    QObject::connect(alias, &QAction::triggered, &action, &QAction::trigger);
    follow();
    return alias;
}

QAction* CreateEntry(const TZentMenu& menu, const TZentMenuItem& item, QWidget& holder, const TForm& owner)
{
    if (item.GetIsSeparator()) {
        auto* separator = new QAction(&holder);
        separator->setSeparator(true);
        return separator;
    }
    Assert(!item.GetName().isEmpty());
    if (item.GetIsSubItem() || menu.ChildCount(item.GetName()) > 0) {
        auto* subMenu = new QMenu(item.GetCaption(), &holder);
        subMenu->setObjectName(item.GetName());
        subMenu->setIcon(FindPicture(item.GetImageName()));
        ChooseByFirstLetter(*subMenu);
        return subMenu->menuAction();
    }
    TAction& action = FindAction(owner, item.GetActionName());
    return item.GetCaption().isEmpty() ? &action : CreateAlias(action, item.GetCaption(), holder);
}

void PopulateLinks(const TZentMenu& menu, QWidget& root, const TForm& owner)
{
    const auto trace = TLogging::BeginProc("PopulateLinks");
    QHash<QString, QWidget*> holders{{QString(), &root}};
    for (const TZentMenuItem* item : menu) {
        QWidget* holder = holders.value(LowerCase(item->GetParentName()));
        if (!holder)
            continue;
        QAction* entry = CreateEntry(menu, *item, *holder, owner);
        holder->addAction(entry);
        if (entry->menu())
            holders.insert(LowerCase(item->GetName()), entry->menu());
    }
}

void HideWhileEmpty(QMenu& menu)
{
    const auto update = [&menu] { menu.menuAction()->setVisible(HasVisibleActions(menu)); };
    for (const QAction* action : menu.actions())
        QObject::connect(action, &QAction::visibleChanged, &menu, update);
    update();
}

/// The first letter that no menu before it has, in whichever language the titles are.
void AddAccelerator(QMenu& menu, QString& taken)
{
    QString title = menu.title();
    const auto isFree = [&](QChar c) { return c.isLetter() && !taken.contains(c, Qt::CaseInsensitive); };
    const qsizetype index = std::ranges::find_if(std::as_const(title), isFree) - title.cbegin();
    if (title.contains(u'&') || index == title.size())
        return;
    taken += title[index];
    menu.setTitle(title.insert(index, u'&'));
}

void InternalCreateMainMenu(const TZentMenu& mainMenu, TForm& owner)
{
    QMenuBar& bar = *GetBarManager(owner).menuBar();
    PopulateLinks(mainMenu, bar, owner);
    QString accelerators;
    for (const QAction* title : bar.actions()) {
        if (QMenu* menu = title->menu()) {
            AddAccelerator(*menu, accelerators);
            HideWhileEmpty(*menu);
        }
    }
}

void CreateMainToolbar(const TZentMenu& toolbarMenu, TForm& owner)
{
    TBarManager& bars = GetBarManager(owner);
    for (const TZentMenuItem* item : toolbarMenu) {
        Assert(!item->GetName().isEmpty());
        if (item->GetParentName().isEmpty()) {
            bars.AddToolBar("bar_" + item->GetName(), item->GetCaption(), ToolBarRow);
            continue;
        }
        TToolBar* bar = bars.FindToolBar("bar_" + item->GetParentName());
        Assert(bar != nullptr, "Bar not found: " + item->GetParentName());
        TAction& action = FindAction(owner, item->GetActionName());
        bar->addAction(&action);
        bar->widgetForAction(&action)->setObjectName("tbitem_" + item->GetName());
    }
}

} // namespace

void CreateMainMenu(const TZentActionList& actions, const TZentMenu& mainMenu, const TZentMenu& toolbarMenu,
                    TForm& owner)
{
    const auto trace = TLogging::BeginProc("CreateMainMenu");
    RecreateActions(actions, owner);
    InternalCreateMainMenu(mainMenu, owner);
    CreateMainToolbar(toolbarMenu, owner);
}

void InitPopupMenu(const TZentMenu& menu, TPopupMenu& popupMenu, const TForm& owner)
{
    const auto trace = TLogging::BeginProc("InitPopupMenu");
    PopulateLinks(menu, popupMenu, owner);
    ChooseByFirstLetter(popupMenu);
}

TBarManager& GetBarManager(TForm& owner)
{
    auto* bars = owner.findChild<TBarManager*>(QString(), Qt::FindDirectChildrenOnly);
    return bars ? *bars : *new TBarManager(owner);
}

TAction& FindAction(const TForm& owner, const QString& name)
{
    const QObject* list = GetActionList(owner);
    for (QObject* action : list ? list->children() : QObjectList()) {
        if (SameText(action->objectName(), name))
            return *CheckedCast<TAction>(action);
    }
    FailAssertion("Action not found: " + name);
}

QList<QMenu*> FindMenuItems(const QWidget& holder, const QString& itemName)
{
    return holder.findChildren<QMenu*>(itemName);
}

bool HasVisibleActions(const QWidget& holder)
{
    return std::ranges::any_of(holder.actions(),
                               [](const QAction* action) { return action->isVisible() && !action->isSeparator(); });
}
