#pragma once

#include "lumbra/ui/grid/cells/CellEditors.h"

class QInputMethodEvent;
class QInputMethodQueryEvent;
class QKeyEvent;
class TGridView;

/// A word that an input method composes in a cell's editor while the view keeps the focus, whose change would end the
/// word half-way. The view hands over its events, and the editor gets the focus with the first key that is no part of
/// the word. TCellEditing owns it.
class TComposedWord {
public:
    explicit TComposedWord(TGridView& view) : FView(view) {}

    /// The user has given the word up: the editor shows again what it did before.
    TMethodOf<> OnGivenUp;

    void Begin(ICellEditor& editor);
    void End() { FEditor = nullptr; }
    bool IsOpen() const { return FEditor != nullptr; }
    /// An event of the view, while the word is open. False for one that the view needs itself.
    bool HandleEvent(QEvent& event);

private:
    void Compose(QInputMethodEvent& event);
    void Answer(QInputMethodQueryEvent& event) const;
    bool HandleKey(QKeyEvent& event);

    TGridView& FView;
    ICellEditor* FEditor = nullptr;
    QString FFormerText;
};
