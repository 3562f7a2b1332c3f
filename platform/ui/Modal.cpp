#include "platform/ui/Modal.h"

#include "platform/ui/Form.h"

#include <QApplication>
#include <QCursor>
#include <QElapsedTimer>
#include <QMouseEvent>
#include <QStyleHints>
#include <QWindow>

namespace {

/// Many people double click also where one click is enough, and the second one would choose something in the window
/// that the first has opened.
class TSecondClickFilter : public QObject {
public:
    TSecondClickFilter()
    {
        FSinceOpening.start();
        qApp->installEventFilter(this);
    }

protected:
    bool eventFilter(QObject* watched, QEvent* event) override
    {
        const bool isPress = event->type() == QEvent::MouseButtonPress || event->type() == QEvent::MouseButtonDblClick;
        if (!isPress || !watched->isWindowType() ||
            FSinceOpening.elapsed() > QGuiApplication::styleHints()->mouseDoubleClickInterval())
            return false;
        const QPoint place = static_cast<QMouseEvent*>(event)->globalPosition().toPoint();
        return (place - FFirstClick).manhattanLength() <= QApplication::startDragDistance();
    }

private:
    QElapsedTimer FSinceOpening;
    QPoint FFirstClick = QCursor::pos();
};

} // namespace

int RunModal(QDialog& dialog)
{
    // Without a transient parent the desktop may put the dialog behind the window that it blocks.
    const QWidget* active = TForm::ActiveWindow();
    if (active && active != &dialog && !dialog.parentWidget()) {
        dialog.winId();
        dialog.windowHandle()->setTransientParent(active->windowHandle());
    }
    const TSecondClickFilter secondClick;
    return ModalHook()(dialog);
}

THook<int(QDialog&)>& ModalHook()
{
    static THook<int(QDialog&)> hook([](QDialog& dialog) { return dialog.exec(); });
    return hook;
}
