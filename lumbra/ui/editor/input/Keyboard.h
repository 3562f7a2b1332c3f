#pragma once

#include <QKeyCombination>
#include <QString>

#include <optional>

class QInputMethodEvent;
class QKeyEvent;
class TCustomSynEdit;

/// Turns an editor's key and input-method events into commands, by its key bindings.
class TKeyboardInput {
public:
    explicit TKeyboardInput(TCustomSynEdit& editor) : FEditor(editor) {}

    /// Keeps a key that the editor has a use for from the shortcuts of menus. Returns whether it did.
    bool ClaimShortcut(QKeyEvent& event) const;
    /// Returns whether the key was used; if not, it goes on to the window.
    bool KeyDown(const QKeyEvent& event);
    void KeyUp(const QKeyEvent& event);
    void Compose(const QInputMethodEvent& event);
    /// What the input method shows at the caret but has not committed yet.
    const QString& GetComposition() const { return FComposition; }

private:
    bool BelongsToWindow(QKeyCombination key) const;
    bool CollectCharCode(const QKeyEvent& event);
    void Type(const QString& text);

    TCustomSynEdit& FEditor;
    /// The first of two keys that make a command.
    std::optional<QKeyCombination> FChordStart;
    /// The digits typed on the number pad while Alt is held.
    QString FCharCode;
    QString FComposition;
};
