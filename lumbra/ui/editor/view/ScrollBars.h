#pragma once

#include <QLabel>

class QScrollBar;
class TCustomSynEdit;

/// Keeps the two scroll bars of an editor in step with its window, and shows the line number in a
/// hint while the thumb is dragged. The values of the bars are `LeftChar` and `TopLine`.
class TEditorScrollBars {
public:
    explicit TEditorScrollBars(TCustomSynEdit& editor);

    /// Returns whether a bar came or went, which changes the size of the window.
    bool ShowThoseNeeded();
    void ShowPosition();
    /// The user has moved a bar.
    void Moved(Qt::Orientation orientation);
    bool IsThumbHeld() const;

private:
    Qt::ScrollBarPolicy PolicyFor(Qt::Orientation orientation) const;
    QString HintText() const;
    void ShowHint();

    TCustomSynEdit& FEditor;
    /// A child of the editor, made when it is first needed.
    QLabel* FHint = nullptr;
};
