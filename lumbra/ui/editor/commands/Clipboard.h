#pragma once

#include "lumbra/ui/editor/text/Coords.h"

#include <optional>

/// Text on the clipboard, with the mode in which it was selected if an editor put it there.
struct TClipboardBlock {
    QString Text;
    std::optional<TSynSelectionMode> Mode;
};

/// One byte for the mode, the text in UTF-8, and a zero byte.
inline const QString BlockClipboardFormat = QStringLiteral("SynEdit Control Block Type");

void WriteClipboard(const TClipboardBlock& block);
bool ClipboardHasText();
TClipboardBlock ReadClipboard();

/// As other programs expect text.
QString WithLfBreaks(QString text);
