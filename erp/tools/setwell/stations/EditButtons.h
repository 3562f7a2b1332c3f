#pragma once

#include "erp/tools/common/Controls.h"

#include <QBoxLayout>
#include <QMap>

/// The buttons with which the rows of one grid are edited, and their function keys. Its page owns it.
class TEditButtons : public QWidget {
public:
    /// A command without a handler has no button.
    struct TCommands {
        THandler Insert = {};
        THandler Edit = {};
        THandler Delete = {};
        THandler Save = {};
        THandler Cancel = {};
    };

    struct TAllowed {
        bool Insert = false;
        bool EditAndDelete = false;
        bool SaveAndCancel = false;
    };

    TEditButtons(QBoxLayout::Direction direction, const TCommands& commands);

    void Allow(const TAllowed& allowed);
    /// Clicks the button of F2, F3, F4 or F8. False when that is off or not to be seen.
    bool Press(Qt::Key key);

private:
    QMap<Qt::Key, QAbstractButton*> FButtons;
};
