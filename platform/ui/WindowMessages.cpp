#include "platform/ui/WindowMessages.h"

#include <QApplication>
#include <QKeyEvent>
#include <QPointer>
#include <QWidget>
#include <QWindow>

#include <algorithm>

namespace {

constexpr QEvent::Type UserInput[] = {QEvent::KeyPress,
                                      QEvent::KeyRelease,
                                      QEvent::InputMethod,
                                      QEvent::Shortcut,
                                      QEvent::MouseButtonPress,
                                      QEvent::MouseButtonRelease,
                                      QEvent::MouseButtonDblClick,
                                      QEvent::MouseMove,
                                      QEvent::Wheel,
                                      QEvent::ContextMenu,
                                      QEvent::DragEnter,
                                      QEvent::DragMove,
                                      QEvent::Drop,
                                      QEvent::Close};

constexpr QEvent::Type FocusingInput[] = {QEvent::MouseButtonPress, QEvent::MouseButtonDblClick, QEvent::Wheel};

/// Drops the user's input for as long as it lives.
class TInputLock : public QObject {
public:
    static inline int Count = 0;

    explicit TInputLock(QWidget* exempt) : FExempt(exempt)
    {
        qApp->installEventFilter(this);
        ++Count;
    }
    ~TInputLock() override { --Count; }

    bool SawEscape() const { return FSawEscape; }

protected:
    bool eventFilter(QObject* receiver, QEvent* event) override
    {
        // A message that opens meanwhile runs its own loop under this filter, and must be answerable.
        if (const QWidget* modal = QApplication::activeModalWidget(); modal && modal != FModalAtStart)
            return false;
        // Where Esc is a shortcut, no key press follows the offer to override it.
        if (event->type() == QEvent::KeyPress || event->type() == QEvent::ShortcutOverride)
            FSawEscape |= static_cast<QKeyEvent*>(event)->key() == Qt::Key_Escape;
        if (std::ranges::find(UserInput, event->type()) == std::end(UserInput) || MayHave(receiver, *event))
            return false;
        // Accepting stops input from going on to the parent; a close request is refused by ignoring it.
        event->setAccepted(event->isInputEvent());
        return true;
    }

private:
    bool MayHave(const QObject* receiver, const QEvent& event) const
    {
        if (receiver->isWindowType())
            return MayPassOn(*receiver, event);
        const auto* widget = qobject_cast<const QWidget*>(receiver);
        return FExempt && widget && (widget == FExempt || FExempt->isAncestorOf(widget));
    }

    /// A window passes input on to one of its widgets, where it is judged. For a click or the wheel that is too
    /// late: Qt moves the focus first, which ends edits and selects other views.
    bool MayPassOn(const QObject& window, const QEvent& event) const
    {
        if (std::ranges::find(FocusingInput, event.type()) == std::end(FocusingInput))
            return event.type() != QEvent::Close || (FExempt && FExempt->windowHandle() == &window);
        if (!FExempt || FExempt->window()->windowHandle() != &window)
            return false;
        const QPoint position = static_cast<const QSinglePointEvent&>(event).position().toPoint();
        return FExempt->rect().contains(FExempt->mapFrom(FExempt->window(), position));
    }

    QPointer<QWidget> FExempt;
    const QWidget* FModalAtStart = QApplication::activeModalWidget();
    bool FSawEscape = false;
};

} // namespace

void ProcessWindowMessages(QWidget& control)
{
    TInputLock lock(&control);
    QCoreApplication::processEvents();
}

bool ProcessMessagesAndCheckEscape()
{
    TInputLock lock(nullptr);
    QCoreApplication::processEvents();
    return lock.SawEscape();
}

void ProcessMessagesButInput()
{
    TInputLock lock(nullptr);
    QCoreApplication::processEvents(QEventLoop::ExcludeUserInputEvents);
}

bool IsInsideCommand()
{
    return TInputLock::Count > 0 || QApplication::activeModalWidget();
}
