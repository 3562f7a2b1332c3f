#pragma once

#include "lumbra/ui/editor/Options.h"
#include "lumbra/ui/editor/commands/Commands.h"
#include "lumbra/ui/editor/text/SearchEngines.h"
#include "lumbra/ui/editor/view/Marks.h"
#include "platform/rtl/Observers.h"
#include "platform/ui/Color.h"

#include <QKeyCombination>
#include <QPoint>

class QMouseEvent;
class QPainter;

/// Colours of its own for one line, such as that of an error. `clNone` keeps the usual one.
struct TSpecialLineColors {
    bool Special = false;
    TColor Foreground = clNone;
    TColor Background = clNone;
};

/// A match about which the user is to be asked.
struct TReplaceQuestion {
    QString Found;
    QString Replacement;
    TBufferCoord Position;
};

/// A handler takes the key away by setting it to `Qt::Key_unknown`, and the character by setting it to 0.
using TSynKeyEvent = TMethodOf<QObject*, QKeyCombination&>;
using TSynKeyPressEvent = TMethodOf<QObject*, QChar&>;
using TSynMouseEvent = TMethodOf<QObject*, const QMouseEvent&>;
using TMouseCursorEvent = TMethodOf<QObject*, TBufferCoord, Qt::CursorShape&>;

/// A handler cancels the command by setting it to `ecNone`.
using TProcessCommandEvent = TMethodOf<QObject*, TCommandCall&>;
enum class TCommandPhase { Before, After };
/// Called before and after each command. Setting the flag beforehand cancels it.
using THookedCommandEvent = TMethodOf<QObject*, TCommandPhase, TCommandCall&, bool&>;

/// A handler may replace the mark, or reset it so that none is placed.
using TPlaceMarkEvent = TMethodOf<QObject*, std::unique_ptr<TSynEditMark>&>;
using TClearMarkEvent = TMethodOf<QObject*, TSynEditMark*>;
/// With the line, and the mark that was hit, if any.
using TGutterClickEvent = TMethodOf<QObject*, Qt::MouseButton, QPoint, int, TSynEditMark*>;
using TGutterGetTextEvent = TMethodOf<QObject*, int, QString&>;
/// With the line and the first free point of its row.
using TGutterPaintEvent = TMethodOf<QObject*, QPainter&, int, QPoint>;
using TSynPaintEvent = TMethodOf<QObject*, QPainter&>;
using TSpecialLineColorsEvent = TMethodOf<QObject*, int, TSpecialLineColors&>;

using TSynTextEvent = TMethodOf<QObject*, const QString&>;
using TDropFilesEvent = TMethodOf<QObject*, QPoint, const QStringList&>;
using TReplaceTextEvent = TMethodOf<QObject*, const TReplaceQuestion&, TSynReplaceAction&>;
using TSynScrollEvent = TMethodOf<QObject*, Qt::Orientation>;
using TStatusChangeEvent = TMethodOf<QObject*, TSynStatusChanges>;

/// For helpers that attach themselves to an editor, such as a completion list: any number of them
/// can listen here, after the editor's own event, which belongs to its host.
struct TSynEditKbdHandler {
    TObserverList<TSynKeyEvent> KeyDown;
    TObserverList<TSynKeyEvent> KeyUp;
    TObserverList<TSynKeyPressEvent> KeyPress;
    TObserverList<TSynMouseEvent> MouseDown;
    TObserverList<TSynMouseEvent> MouseUp;
    TObserverList<TMouseCursorEvent> MouseCursor;
};
