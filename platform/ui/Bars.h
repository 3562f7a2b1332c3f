#pragma once

// Menus, tool bars and the commands on them, with the names that bindings use. Main thread only.

#include "platform/ui/Control.h"

#include <QAction>
#include <QMainWindow>
#include <QMenu>
#include <QMenuBar>
#include <QToolBar>

class TForm;

/// One command, shown alike by every menu and tool bar that it is added to. Its owner frees it.
class TAction : public TAnnouncing<QAction> {
    Q_OBJECT
    Q_PROPERTY(QString Name READ objectName WRITE setObjectName)
    Q_PROPERTY(QString Caption READ text WRITE setText)
    Q_PROPERTY(QString Hint READ GetHint WRITE SetHint)
    Q_PROPERTY(bool Enabled READ GetEnabled WRITE SetEnabled)
    Q_PROPERTY(bool Visible READ isVisible WRITE setVisible)
    Q_PROPERTY(QKeySequence Shortcut READ shortcut WRITE setShortcut)
    Q_PROPERTY(TNotifyEvent OnExecute MEMBER OnExecute)
public:
    explicit TAction(QObject* owner = nullptr);

    TNotifyEvent OnExecute;

    QString GetHint() const { return FHint; }
    /// May be the caption: its accelerator marks don't show.
    void SetHint(const QString& value);
    /// Qt calls a hidden action disabled; a binding has to see what it last wrote.
    bool GetEnabled() const { return FEnabled; }
    void SetEnabled(bool value);

private:
    QString FHint;
    bool FEnabled = true;
};

/// A menu that opens at the mouse. Its sub-menus take its font.
class TPopupMenu : public TControl<QMenu> {
    Q_OBJECT
    PUBLISHED_CONTROL
public:
    explicit TPopupMenu(QWidget* owner = nullptr);

    /// Becomes the control's context menu.
    void AttachTo(QWidget& control);
};

/// The menu bar of a TBarManager, which owns it. Its menus take its font.
class TMainMenuBar : public TControl<QMenuBar> {
    Q_OBJECT
    PUBLISHED_CONTROL
public:
    explicit TMainMenuBar(QWidget* owner) : TControl(owner) {}

protected:
    void actionEvent(QActionEvent* event) override;
};

/// A tool bar that stays in its row. Made by TBarManager::AddToolBar.
class TToolBar : public TControl<QToolBar> {
    Q_OBJECT
    PUBLISHED_CONTROL
    Q_PROPERTY(QString Caption READ windowTitle WRITE setWindowTitle)
public:
    TToolBar(int row, QWidget* owner);

    int GetRow() const { return FRow; }
    /// Whether the bars' context menu offers to hide it.
    void SetAllowClose(bool value) { toggleViewAction()->setVisible(value); }
    /// What is added afterwards stands at the right end.
    void AddStretch();

private:
    int FRow;
};

/// Fills a form with a main menu (menuBar, named "bar_MainMenu"), rows of tool bars, a central widget and a
/// status bar. The form owns it.
class TBarManager : public TControl<QMainWindow> {
    Q_OBJECT
    PUBLISHED_CONTROL
    Q_PROPERTY(bool LargeIcons READ GetLargeIcons WRITE SetLargeIcons)
    Q_PROPERTY(TNotifyEvent OnLargeIconsChange MEMBER OnLargeIconsChange)
public:
    static constexpr int SmallIconSide = 16;
    static constexpr int LargeIconSide = 24;

    explicit TBarManager(TForm& form);

    TNotifyEvent OnLargeIconsChange;

    bool GetLargeIcons() const { return iconSize().width() == LargeIconSide; }
    void SetLargeIcons(bool value);

    /// At the end of its row; rows may be filled in any order.
    TToolBar* AddToolBar(const QString& name, const QString& caption, int row);
    /// Row by row.
    QList<TToolBar*> ToolBars() const;
    /// Null when there is none of that name.
    TToolBar* FindToolBar(const QString& name) const;
};
