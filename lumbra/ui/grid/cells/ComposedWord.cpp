#include "lumbra/ui/grid/cells/ComposedWord.h"

#include "platform/ui/grid/GridView.h"

#include <QCoreApplication>
#include <QGuiApplication>
#include <QInputMethod>
#include <QKeyEvent>

namespace {

/// Past the event filters, and without the way up to the parents that an ignored event would go: it comes from there.
void HandOver(QEvent& event, QObject& editor)
{
    editor.event(&event);
}

bool IsModifierKey(const QKeyEvent& key)
{
    return (key.key() >= Qt::Key_Shift && key.key() <= Qt::Key_ScrollLock) || key.key() == Qt::Key_AltGr;
}

} // namespace

void TComposedWord::Begin(ICellEditor& editor)
{
    FEditor = &editor;
    FFormerText = editor.GetText();
}

bool TComposedWord::HandleEvent(QEvent& event)
{
    switch (event.type()) {
    case QEvent::InputMethod: Compose(static_cast<QInputMethodEvent&>(event)); return true;
    case QEvent::InputMethodQuery: Answer(static_cast<QInputMethodQueryEvent&>(event)); return true;
    // Otherwise a window's command would take the key: Delete would delete the row.
    case QEvent::ShortcutOverride: HandOver(event, FEditor->GetWidget()); return event.isAccepted();
    case QEvent::KeyPress: return HandleKey(static_cast<QKeyEvent&>(event));
    case QEvent::KeyRelease: return true;
    default: return false;
    }
}

void TComposedWord::Compose(QInputMethodEvent& event)
{
    HandOver(event, FEditor->GetWidget());
    // The text may have been refused, and the editor closed.
    if (!FEditor)
        return;
    // The editor stays open: some input methods clear a syllable just before they commit it.
    if (event.preeditString().isEmpty() && FEditor->GetText().isEmpty()) {
        FEditor->SetText(FFormerText);
        OnGivenUp();
    }
    QGuiApplication::inputMethod()->update(Qt::ImCursorRectangle);
}

/// As the editor does, so that the candidates stand beside the word.
void TComposedWord::Answer(QInputMethodQueryEvent& event) const
{
    QWidget& editor = FEditor->GetWidget();
    HandOver(event, editor);
    const QPoint place = editor.mapTo(&FView, QPoint());
    for (const Qt::InputMethodQuery query :
         {Qt::ImCursorRectangle, Qt::ImAnchorRectangle, Qt::ImInputItemClipRectangle}) {
        if (event.queries().testFlag(query))
            event.setValue(query, event.value(query).toRectF().translated(place));
    }
}

bool TComposedWord::HandleKey(QKeyEvent& event)
{
    // It arrives in the midst of a word.
    if (IsModifierKey(event))
        return true;
    QWidget& editor = FEditor->GetWidget();
    End();
    editor.setFocus();
    QCoreApplication::sendEvent(&editor, &event);
    return true;
}
