#include "platform/ui/ComposedWords.h"

#include <QCoreApplication>
#include <QGuiApplication>
#include <QInputMethod>
#include <QInputMethodEvent>
#include <QScopedValueRollback>

#include <algorithm>

bool HoldsWord(const QInputMethodEvent& event)
{
    return std::ranges::any_of(event.preeditString(), [](QChar character) {
        return character.isLetterOrNumber() && character.category() != QChar::Letter_Modifier;
    });
}

TComposedWords::TComposedWords()
{
    QCoreApplication::instance()->installEventFilter(this);
}

bool TComposedWords::eventFilter(QObject* watched, QEvent* event)
{
    const bool leavesWord = event->type() == QEvent::MouseButtonPress || event->type() == QEvent::Close;
    if (leavesWord && watched->isWindowType() && FIsComposing)
        EndWord();
    return event->type() == QEvent::InputMethod && IsRepeated(static_cast<const QInputMethodEvent&>(*event));
}

void TComposedWords::EndWord()
{
    const QScopedValueRollback ending(FIsEnding, true);
    FCommitted.clear();
    QInputMethod& inputMethod = *QGuiApplication::inputMethod();
    inputMethod.commit();
    // Some hand the word over only now.
    inputMethod.reset();
    FIsComposing = false;
}

/// Some input methods commit the word once more, a moment later, into whatever has the focus by then. The user can do
/// so too, but not without composing it first.
bool TComposedWords::IsRepeated(const QInputMethodEvent& event)
{
    FIsComposing = HoldsWord(event);
    if (FIsEnding)
        FCommitted += event.commitString();
    else if (!event.preeditString().isEmpty())
        FCommitted.clear();
    else if (!FCommitted.isEmpty() && event.commitString() == FCommitted) {
        FCommitted.clear();
        return true;
    }
    return false;
}
