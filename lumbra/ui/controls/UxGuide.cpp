#include "lumbra/ui/controls/UxGuide.h"

#include "platform/rtl/Guard.h"
#include "platform/ui/Form.h"

#include <QApplication>
#include <QFontMetrics>

#include <cmath>

namespace {

QSize BaseUnitsOf(const QFont& font)
{
    constexpr int LetterPairs = 26;
    const QSize alphabet = AlphabetExtent(font);
    return {static_cast<int>(std::lrint((double(alphabet.width()) / LetterPairs + 1) / 2)), alphabet.height()};
}

} // namespace

QSize AlphabetExtent(const QFont& font)
{
    const QFontMetrics metrics(font);
    return {metrics.horizontalAdvance("ABCDEFGHIJKLMNOPQRSTUVWXYZabcdefghijklmnopqrstuvwxyz"), metrics.height()};
}

TUxGuide::TUxGuide() : FBaseUnits(BaseUnitsOf(TUxGuide::GetMainFont())) {}

QFont TUxGuide::GetMainFont() const
{
    const QWidget* form = FMainForm ? FMainForm.data() : TForm::MainForm();
    return form ? form->font() : QApplication::font();
}

void TUxGuide::SetMainForm(QWidget* form)
{
    if (FMainForm)
        FMainForm->removeEventFilter(this);
    FMainForm = form;
    if (form)
        form->installEventFilter(this);
    CheckModified();
}

void TUxGuide::CheckModified()
{
    const QSize measured = BaseUnitsOf(GetMainFont());
    if (std::exchange(FBaseUnits, measured) != measured)
        NotifyPropertyChanged("BaseUnits");
}

QSize TUxGuide::BaseUnits() const
{
    // Without a main form nothing tells us of a new font.
    return FMainForm ? FBaseUnits : BaseUnitsOf(GetMainFont());
}

bool TUxGuide::eventFilter(QObject*, QEvent* event)
{
    if (event->type() == QEvent::FontChange || event->type() == QEvent::StyleChange)
        Guard([this] { CheckModified(); });
    return false;
}

TUxGuide& GetUxGuide()
{
    static QPointer<TUxGuide> guide;
    if (!guide) {
        guide = new TUxGuide;
        guide->setParent(qApp);
    }
    return *guide;
}

TUxGuideNotify::TUxGuideNotify()
{
    GetUxGuide().AddObserver({this, &TUxGuideNotify::GuideChanged});
}

void TUxGuideNotify::Add(QObject* target, const TNotifyEvent& proc)
{
    proc(target);
    FItems.append({target, proc});
}

void TUxGuideNotify::Remove(QObject* target, const TNotifyEvent& proc)
{
    FItems.removeAll(TNotifyItem{target, proc});
}

void TUxGuideNotify::GuideChanged(QObject*, const QString&)
{
    FItems.removeIf([](const TNotifyItem& item) { return !item.Target; });
    const QPointer<TUxGuideNotify> self = this;
    for (const TNotifyItem& item : QList(FItems)) {
        if (self && item.Target && FItems.contains(item))
            item.Proc(item.Target);
    }
}
