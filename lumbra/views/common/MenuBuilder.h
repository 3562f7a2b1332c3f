#pragma once

#include "platform/ui/Bars.h"

// Turns the actions and menus that a view model declares into those of a form, which owns them. From then on a
// change of an action shows wherever it is offered. A name that leads nowhere is a broken assumption.

class TZentActionList;
class TZentMenu;

/// The form's actions, its main menu and one tool bar for each top-level item of `toolbarMenu`.
/// A menu in which nothing is visible hides itself.
void CreateMainMenu(const TZentActionList& actions, const TZentMenu& mainMenu, const TZentMenu& toolbarMenu,
                    TForm& owner);

/// After CreateMainMenu.
void InitPopupMenu(const TZentMenu& menu, TPopupMenu& popupMenu, const TForm& owner);

/// Creates one when the form has none.
TBarManager& GetBarManager(TForm& owner);

/// Case is ignored. Raises when there is none.
TAction& FindAction(const TForm& owner, const QString& name);

/// The sub-menus of a menu or a menu bar, at any depth, that were made from the item of that name.
QList<QMenu*> FindMenuItems(const QWidget& holder, const QString& itemName);

/// A separator doesn't count.
bool HasVisibleActions(const QWidget& holder);
