#include "lumbra/ui/controls/Containers.h"

#include "lumbra/ui/controls/UxGuide.h"
#include "platform/rtl/Guard.h"

#include <QStackedWidget>
#include <QTabBar>
#include <QVBoxLayout>

void FillParent(QWidget& control)
{
    QWidget* parent = control.parentWidget();
    Assert(parent != nullptr);
    if (!parent->layout())
        (new QVBoxLayout(parent))->setContentsMargins({});
    CheckedCast<QBoxLayout>(parent->layout())->addWidget(&control, 1);
}

TZentTabSheet::TZentTabSheet(TZentPageControl& pageControl) : TControl(&pageControl), FPageControl(pageControl)
{
    pageControl.addTab(this, QString());
}

void TZentTabSheet::SetCaption(const QString& value)
{
    FCaption = value;
    FPageControl.setTabText(FPageControl.indexOf(this), QString(value).replace("&", "&&"));
}

bool TZentTabSheet::GetTabVisible() const
{
    return FPageControl.isTabVisible(FPageControl.indexOf(this));
}

void TZentTabSheet::SetTabVisible(bool value)
{
    FPageControl.setTabVisible(FPageControl.indexOf(this), value);
}

TZentPageControl::TZentPageControl(QWidget* parent) : TControl(parent)
{
    // Every change of page begins in the tab bar, so that is where it can still be refused.
    disconnect(tabBar(), &QTabBar::currentChanged, this, nullptr);
    ConnectGuarded(tabBar(), &QTabBar::currentChanged, this, [this](int index) { TabChosen(index); });
    ConnectGuarded(this, &QTabWidget::currentChanged, this, [this] { OnChange(this); });
}

TZentPageControl::~TZentPageControl()
{
    disconnect(tabBar(), &QTabBar::currentChanged, this, nullptr);
}

void TZentPageControl::TabChosen(int index)
{
    const int shown = indexOf(FShownPage);
    bool allow = true;
    if (shown >= 0 && shown != index)
        Guard([&] { OnPageChanging(this, GetPage(index), allow); });
    if (!allow) {
        const QSignalBlocker silent(tabBar());
        tabBar()->setCurrentIndex(shown);
        return;
    }
    FShownPage = widget(index);
    findChild<QStackedWidget*>(QString(), Qt::FindDirectChildrenOnly)->setCurrentIndex(index);
    Q_EMIT currentChanged(index);
}

TZentTabSheet* TZentPageControl::AddTab(const QString& caption)
{
    auto* sheet = new TZentTabSheet(*this);
    sheet->SetCaption(caption);
    return sheet;
}

TZentSplitter::TZentSplitter(QWidget* parent) : TControl(parent)
{
    setChildrenCollapsible(false);
    setHandleWidth(GetUxGuide().GetDefaultSplitterWidth());
}

void TZentSplitter::SetAlign(TAlign value)
{
    if (value == alNone || value == alClient)
        return;
    FAlign = value;
    setOrientation(value == alLeft || value == alRight ? Qt::Horizontal : Qt::Vertical);
    ShareSpace();
}

void TZentSplitter::showEvent(QShowEvent* event)
{
    ShareSpace();
    QSplitter::showEvent(event);
}

void TZentSplitter::ShareSpace()
{
    const int keepsSize = FAlign == alLeft || FAlign == alTop ? 0 : count() - 1;
    for (int index = 0; index < count(); ++index)
        setStretchFactor(index, index == keepsSize ? 0 : 1);
}
