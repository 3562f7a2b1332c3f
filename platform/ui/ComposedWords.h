#pragma once

#include <QObject>

class QInputMethodEvent;

/// Whether an input method shows an unfinished word. An accent that waits for its letter is none.
bool HoldsWord(const QInputMethodEvent& event);

/// Ends the word that an input method is composing as soon as the mouse is pressed in any window, or one is closed. A
/// click that moves no focus, on a toolbar for one, would otherwise work with the text before that word, and leave the
/// word to whatever is edited next; and a window would close without asking about it. Watches the whole application
/// while it lives; main thread only.
class TComposedWords : public QObject {
    Q_OBJECT
public:
    TComposedWords();

protected:
    bool eventFilter(QObject* watched, QEvent* event) override;

private:
    void EndWord();
    bool IsRepeated(const QInputMethodEvent& event);

    bool FIsComposing = false;
    bool FIsEnding = false;
    /// What the last press has made of the word.
    QString FCommitted;
};
