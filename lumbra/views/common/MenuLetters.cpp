#include "lumbra/views/common/MenuLetters.h"

#include "platform/rtl/Guard.h"

#include <QCoreApplication>
#include <QKeyEvent>
#include <QMenu>

#include <algorithm>

namespace {

void Press(QMenu& menu, Qt::Key key)
{
    QKeyEvent event(QEvent::KeyPress, key, Qt::NoModifier);
    QCoreApplication::sendEvent(&menu, &event);
}

bool GoToLetter(QMenu& menu, const QString& letter)
{
    QList<QAction*> entries = menu.actions();
    std::rotate(entries.begin(), entries.begin() + entries.indexOf(menu.activeAction()) + 1, entries.end());
    entries.removeIf([&](const QAction* entry) {
        return !entry->isVisible() || !entry->text().startsWith(letter, Qt::CaseInsensitive);
    });
    const auto next = std::ranges::find_if(entries, &QAction::isEnabled);
    if (next == entries.end())
        return false;
    // Not by setActiveAction, which opens a sub-menu; that would get the next letter.
    for (qsizetype steps = menu.actions().size(); steps > 0 && menu.activeAction() != *next; --steps)
        Press(menu, Qt::Key_Down);
    // Greyed entries count too: the letter that walks to "Release Savepoint" must never roll back at once.
    if (entries.size() == 1 && menu.activeAction() == *next)
        Press(menu, Qt::Key_Return);
    return true;
}

/// Watches the keys of the menu that owns it.
class TLetterFilter : public QObject {
public:
    using QObject::QObject;

protected:
    bool eventFilter(QObject* menu, QEvent* event) override
    {
        if (event->type() != QEvent::KeyPress)
            return false;
        const QString text = static_cast<QKeyEvent*>(event)->text();
        return !text.isEmpty() && text.front().isLetter() &&
               GuardOr(true, [&] { return GoToLetter(*static_cast<QMenu*>(menu), text); });
    }
};

} // namespace

void ChooseByFirstLetter(QMenu& menu)
{
    menu.installEventFilter(new TLetterFilter(&menu));
}
