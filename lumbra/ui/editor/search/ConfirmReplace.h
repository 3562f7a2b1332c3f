#pragma once

#include "lumbra/ui/forms/MessageWindow.h"

class TZentLabel;

/// Asks whether a match is to be replaced, next to it and without covering it. The answers are
/// `mrYes`, `mrNo`, `mrYesToAll` and `mrCancel`. It can be shown again for the next match.
class TConfirmReplaceDialog : public TMessageWindow {
    Q_OBJECT
public:
    explicit TConfirmReplaceDialog(QWidget* owner = nullptr);

    /// On the screen: the editor's text area, the left edge of the match, and the top and the bottom of its row.
    void PrepareShow(const QRect& editorRect, int x, int y1, int y2, const QString& foundText);

private:
    TZentLabel* FConfirmationLabel;
    TZentButton* FReplaceButton = nullptr;
};
