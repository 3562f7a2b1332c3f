#include "lumbra/ui/forms/MessageWindow.h"

#include <QKeyEvent>
#include <QWindow>

void TMessageWindow::DoShow()
{
    // Before any control gets them.
    windowHandle()->installEventFilter(this);
    TDialogForm::DoShow();
}

bool TMessageWindow::eventFilter(QObject* watched, QEvent* event)
{
    constexpr int TimeToNotice = 400;
    if (watched == windowHandle() && event->type() == QEvent::FocusIn)
        FUnseen.setRemainingTime(TimeToNotice);
    if (watched == windowHandle() && event->type() == QEvent::KeyPress && IsUnread(*static_cast<QKeyEvent*>(event)))
        return true;
    return TDialogForm::eventFilter(watched, event);
}

bool TMessageWindow::IsUnread(const QKeyEvent& key)
{
    constexpr int TimeBehindText = 1000;
    const bool isText = QChar::isLetterOrNumber(char32_t(key.key()));
    if (key.key() == Qt::Key_Escape || (isText && key.modifiers().testFlag(Qt::AltModifier)))
        return false;
    if (isText && !key.modifiers().testFlag(Qt::ControlModifier))
        FTyping.setRemainingTime(TimeBehindText);
    const bool answers = QList<int>{Qt::Key_Return, Qt::Key_Enter, Qt::Key_Space}.contains(key.key());
    return !FUnseen.hasExpired() || (answers && !FTyping.hasExpired());
}
