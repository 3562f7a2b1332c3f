// How Qt's events reach the editor's parts, and how commands pass through it.

#include "lumbra/ui/editor/SynEdit.h"

#include "lumbra/ui/editor/commands/Dispatch.h"
#include "lumbra/ui/editor/input/DragAndDrop.h"
#include "lumbra/ui/editor/input/Keyboard.h"
#include "lumbra/ui/editor/input/Mouse.h"
#include "platform/rtl/Guard.h"

#include <QKeyEvent>
#include <QMenu>

void TCustomSynEdit::CommandProcessor(TCommandCall call)
{
    (call.Command >= ecUserFirst ? OnProcessUserCommand : OnProcessCommand)(this, call);
    NotifyCommandHandlers(TCommandPhase::Before, call);
    if (call.Command != ecNone && call.Command < ecUserFirst)
        ExecuteCommand(call);
    NotifyCommandHandlers(TCommandPhase::After, call);
    OnCommandProcessed(this, call);
}

void TCustomSynEdit::NotifyCommandHandlers(TCommandPhase phase, TCommandCall& call)
{
    if (call.Command == ecNone)
        return;
    bool handled = false;
    FCommandHandlers.Notify(this, phase, call, handled);
    if (handled)
        call.Command = ecNone;
}

void TCustomSynEdit::ExecuteCommand(const TCommandCall& call)
{
    Update([&] { DispatchCommand(*this, call); });
}

void TCustomSynEdit::AddKey(TSynEditorCommand command, QKeyCombination key, std::optional<QKeyCombination> secondKey)
{
    FKeystrokes.Add({command, key, secondKey});
}

void TCustomSynEdit::DragDrop(TCustomSynEdit& source, QPoint point, Qt::KeyboardModifiers modifiers)
{
    FDragAndDrop->DropText(source, point, modifiers);
}

void TCustomSynEdit::SetFocus()
{
    FFocusList.removeAll(nullptr);
    QWidget* control = FFocusList.isEmpty() ? this : FFocusList.last().data();
    if (control == this || (control->isVisible() && control->isEnabled()))
        control->setFocus();
}

QMenu* TCustomSynEdit::GetPopupMenu() const
{
    return static_cast<QMenu*>(FPopupMenu.data());
}

void TCustomSynEdit::SetPopupMenu(QMenu* value)
{
    FPopupMenu = value;
}

bool TCustomSynEdit::focusNextPrevChild(bool next)
{
    return !FWantTabs && QAbstractScrollArea::focusNextPrevChild(next);
}

QVariant TCustomSynEdit::inputMethodQuery(Qt::InputMethodQuery query) const
{
    switch (query) {
    case Qt::ImEnabled: return !FReadOnly;
    case Qt::ImHints: return int(Qt::ImhMultiLine | Qt::ImhNoAutoUppercase);
    case Qt::ImCursorRectangle: return FView.CaretRect().translated(viewport()->pos());
    default: return QAbstractScrollArea::inputMethodQuery(query);
    }
}

bool TCustomSynEdit::event(QEvent* event)
{
    const bool consumed = !IsDestroying() && GuardOr(true, [&] { return HandleEvent(*event); });
    return consumed || QAbstractScrollArea::event(event);
}

bool TCustomSynEdit::HandleEvent(QEvent& event)
{
    switch (event.type()) {
    case QEvent::ShortcutOverride: return FKeyboard->ClaimShortcut(static_cast<QKeyEvent&>(event));
    case QEvent::KeyRelease: FKeyboard->KeyUp(static_cast<QKeyEvent&>(event)); return false;
    case QEvent::InputMethod: FKeyboard->Compose(static_cast<QInputMethodEvent&>(event)); return true;
    case QEvent::FocusIn: FocusChanged(ecGotFocus); return false;
    case QEvent::FocusOut: FocusChanged(ecLostFocus); return false;
    case QEvent::FontChange: MeasureFont(); return false;
    case QEvent::Show:
        // Qt doesn't make room for scroll bars that appeared while the editor was hidden.
        setVerticalScrollBarPolicy(verticalScrollBarPolicy());
        Repaint();
        return false;
    case QEvent::ContextMenu:
        return static_cast<QContextMenuEvent&>(event).reason() == QContextMenuEvent::Keyboard &&
               ShowPopupMenu(FView.CaretRect().bottomLeft());
    default: return false;
    }
}

void TCustomSynEdit::keyPressEvent(QKeyEvent* event)
{
    event->setAccepted(GuardOr(true, [&] { return FKeyboard->KeyDown(*event); }));
}

bool TCustomSynEdit::viewportEvent(QEvent* event)
{
    const bool consumed = !IsDestroying() && GuardOr(true, [&] { return HandleViewportEvent(*event); });
    return consumed || QAbstractScrollArea::viewportEvent(event);
}

bool TCustomSynEdit::HandleViewportEvent(QEvent& event)
{
    switch (event.type()) {
    case QEvent::Paint: Paint(static_cast<QPaintEvent&>(event).rect()); return true;
    case QEvent::Resize:
        Repaint();
        OnResize(this);
        return true;
    case QEvent::MouseButtonPress: FMouse->Press(static_cast<QMouseEvent&>(event)); return true;
    case QEvent::MouseButtonDblClick: FMouse->DoubleClick(static_cast<QMouseEvent&>(event)); return true;
    case QEvent::MouseMove:
        if (FMouse->Move(static_cast<QMouseEvent&>(event)) == TMouseInput::TIntent::Drag)
            FDragAndDrop->DragSelection();
        return true;
    case QEvent::MouseButtonRelease: FMouse->Release(static_cast<QMouseEvent&>(event)); return true;
    case QEvent::Wheel: FMouse->Wheel(static_cast<QWheelEvent&>(event)); return true;
    case QEvent::ContextMenu: return ShowPopupMenu(static_cast<QContextMenuEvent&>(event).pos());
    case QEvent::DragEnter:
    case QEvent::DragMove: FDragAndDrop->DragOver(static_cast<QDragMoveEvent&>(event)); return true;
    case QEvent::DragLeave: FDragAndDrop->DragLeft(); return true;
    case QEvent::Drop: FDragAndDrop->Drop(static_cast<QDropEvent&>(event)); return true;
    default: return false;
    }
}

void TCustomSynEdit::FocusChanged(TSynEditorCommand command)
{
    Repaint();
    CommandProcessor({command});
}

bool TCustomSynEdit::ShowPopupMenu(QPoint point)
{
    if (QMenu* menu = GetPopupMenu())
        menu->popup(viewport()->mapToGlobal(point));
    return FPopupMenu;
}
