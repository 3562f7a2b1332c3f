#pragma once

// Controls that hold others.

#include "platform/ui/Control.h"

#include <QGroupBox>
#include <QSplitter>
#include <QTabWidget>

class TZentPageControl;

/// Makes the control fill its parent, which has no layout yet or a box layout.
void FillParent(QWidget& control);

/// One page of a TZentPageControl, which owns it. Freeing it removes its tab.
class TZentTabSheet : public TControl<QWidget> {
    Q_OBJECT
    PUBLISHED_CONTROL
    Q_PROPERTY(QString Caption READ GetCaption WRITE SetCaption)
    Q_PROPERTY(bool TabVisible READ GetTabVisible WRITE SetTabVisible)
public:
    explicit TZentTabSheet(TZentPageControl& pageControl);

    TZentPageControl& GetPageControl() const { return FPageControl; }
    QString GetCaption() const { return FCaption; }
    /// Shown as it is: captions are names of files and tables, in which "&" marks nothing.
    void SetCaption(const QString& value);
    bool GetTabVisible() const;
    void SetTabVisible(bool value);

private:
    TZentPageControl& FPageControl;
    QString FCaption;
};

/// Sender, the page that is to become the active one, and whether it may.
using TPageChangingEvent = TMethodOf<QObject*, TZentTabSheet*, bool&>;

class TZentPageControl : public TControl<QTabWidget> {
    Q_OBJECT
    PUBLISHED_CONTROL
    Q_PROPERTY(int TabIndex READ currentIndex WRITE setCurrentIndex)
    Q_PROPERTY(TNotifyEvent OnChange MEMBER OnChange)
public:
    explicit TZentPageControl(QWidget* parent = nullptr);
    ~TZentPageControl() override;

    /// Can refuse a change of page, whether mouse, keys or code ask for it, unless the active page is gone.
    TPageChangingEvent OnPageChanging;
    /// Another page has become the active one.
    TNotifyEvent OnChange;

    TZentTabSheet* AddTab(const QString& caption);
    /// Null when there is no such page.
    TZentTabSheet* GetPage(int index) const { return qobject_cast<TZentTabSheet*>(widget(index)); }
    TZentTabSheet* GetActivePage() const { return GetPage(currentIndex()); }

private:
    void TabChosen(int index);

    QPointer<QWidget> FShownPage;
};

class TZentGroupBox : public TControl<QGroupBox> {
    Q_OBJECT
    PUBLISHED_CONTROL
    Q_PROPERTY(QString Caption READ title WRITE setTitle)
public:
    explicit TZentGroupBox(const QString& caption = {}, QWidget* parent = nullptr) : TControl(caption, parent) {}
};

/// Two controls with a handle between them. Align is the side of the one that keeps its size when the
/// window's changes: left and top mean the first, right and bottom the second.
class TZentSplitter : public TControl<QSplitter> {
    Q_OBJECT
    PUBLISHED_CONTROL
    Q_PROPERTY(ControlTypes::TAlign Align READ GetAlign WRITE SetAlign)
    Q_PROPERTY(ControlTypes::TResizeStyle ResizeStyle READ GetResizeStyle WRITE SetResizeStyle)
public:
    explicit TZentSplitter(QWidget* parent = nullptr);

    TAlign GetAlign() const { return FAlign; }
    /// Ignores what is not a side.
    void SetAlign(TAlign value);
    TResizeStyle GetResizeStyle() const { return opaqueResize() ? rsUpdate : rsNone; }
    void SetResizeStyle(TResizeStyle value) { setOpaqueResize(value == rsUpdate); }

protected:
    void showEvent(QShowEvent* event) override;

private:
    void ShareSpace();

    TAlign FAlign = alLeft;
};
