#include "platform/ui/KeysBehindFailures.h"

#include "platform/rtl/UntoldFailures.h"

#include <QCoreApplication>
#include <QEvent>

TKeysBehindFailures::TKeysBehindFailures()
{
    QCoreApplication::instance()->installEventFilter(this);
}

bool TKeysBehindFailures::eventFilter(QObject*, QEvent* event)
{
    switch (event->type()) {
    case QEvent::ShortcutOverride:
    case QEvent::KeyPress:
    case QEvent::InputMethod:
        if (!IsFailureUntold())
            return false;
        // Otherwise the key would be looked for among the shortcuts.
        event->accept();
        return true;
    default: return false;
    }
}
