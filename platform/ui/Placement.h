#pragma once

// Where a window stood, as a text for the settings, and where it should stand the next time.

#include <QList>
#include <QRect>
#include <QString>

#include <optional>

class QScreen;

/// Two upper-case digits for each byte.
QString BufferToHex(QByteArrayView buffer);
/// Raises "Invalid buffer size" unless the text is exactly 2 * size hexadecimal digits.
QByteArray HexToBuffer(const QString& text, qsizetype size);

struct TWindowPlacement {
    /// The window's inside while it is neither maximized nor minimized.
    QRect NormalGeometry;
    bool Maximized = false;

    QString ToText() const;
    /// Raises for a damaged text.
    static TWindowPlacement FromText(const QString& text);

    bool operator==(const TWindowPlacement&) const = default;
};

/// Where the inside of a window may lie, so that its title bar can still be reached.
QRect UsableArea(const QScreen& screen);
/// The index of the monitor that shows most of the rectangle, or else lies closest to it; -1 without monitors.
qsizetype NearestMonitor(const QRect& rect, const QList<QRect>& monitors);
/// Shrinks and moves the rectangle no more than it takes to lie within the area.
QRect MovedInto(const QRect& rect, const QRect& area);
/// Where a window goes that was stored at this rectangle: to the same offset on the target monitor, or without
/// one on the nearest, and wholly into view.
QRect PlacedOnMonitor(const QRect& rect, const QList<QRect>& monitors, const std::optional<QRect>& target);
