#include "platform/ui/Placement.h"

#include "platform/rtl/Exceptions.h"

#include <QApplication>
#include <QScreen>
#include <QStyle>
#include <QtEndian>

#include <algorithm>
#include <cstring>

namespace {

/// The layout that settings files have always had.
struct TPlacementRecord {
    qint32_le Length, Flags, ShowCommand;
    qint32_le MinimizedX, MinimizedY, MaximizedX, MaximizedY;
    qint32_le Left, Top, Right, Bottom;
};
static_assert(sizeof(TPlacementRecord) == 44);

constexpr int ShowNormal = 1;
constexpr int ShowMaximized = 3;
/// Beyond any desktop, and small enough that sums of coordinates cannot overflow.
constexpr int LargestCoordinate = 1'000'000;

} // namespace

QString BufferToHex(QByteArrayView buffer)
{
    return QString::fromLatin1(buffer.toByteArray().toHex().toUpper());
}

QByteArray HexToBuffer(const QString& text, qsizetype size)
{
    // fromHex passes over what is no digit: the way back shows it.
    const QByteArray buffer = QByteArray::fromHex(text.toLatin1());
    if (text.size() != 2 * size || BufferToHex(buffer).compare(text, Qt::CaseInsensitive) != 0)
        throw Exception("Invalid buffer size");
    return buffer;
}

QString TWindowPlacement::ToText() const
{
    TPlacementRecord record{};
    record.Length = sizeof record;
    record.ShowCommand = Maximized ? ShowMaximized : ShowNormal;
    record.MinimizedX = record.MinimizedY = record.MaximizedX = record.MaximizedY = qint32_le(-1);
    record.Left = NormalGeometry.x();
    record.Top = NormalGeometry.y();
    record.Right = NormalGeometry.x() + NormalGeometry.width();
    record.Bottom = NormalGeometry.y() + NormalGeometry.height();
    return BufferToHex({reinterpret_cast<const char*>(&record), sizeof record});
}

TWindowPlacement TWindowPlacement::FromText(const QString& text)
{
    TPlacementRecord record;
    std::memcpy(static_cast<void*>(&record), HexToBuffer(text, sizeof record).constData(), sizeof record);
    const auto isCoordinate = [](qint32 value) { return value >= -LargestCoordinate && value <= LargestCoordinate; };
    if (!std::ranges::all_of(std::initializer_list<qint32>{record.Left, record.Top, record.Right, record.Bottom},
                             isCoordinate) ||
        record.Right <= record.Left || record.Bottom <= record.Top)
        throw Exception("Invalid window rectangle");
    return {QRect(record.Left, record.Top, record.Right - record.Left, record.Bottom - record.Top),
            record.ShowCommand == ShowMaximized};
}

QRect UsableArea(const QScreen& screen)
{
    return screen.availableGeometry().adjusted(0, QApplication::style()->pixelMetric(QStyle::PM_TitleBarHeight), 0, 0);
}

qsizetype NearestMonitor(const QRect& rect, const QList<QRect>& monitors)
{
    const auto remoteness = [&](const QRect& monitor) {
        const QRect shown = monitor.intersected(rect);
        return std::pair(-qint64(shown.width()) * shown.height(),
                         (MovedInto(rect, monitor).center() - rect.center()).manhattanLength());
    };
    return monitors.isEmpty() ? -1 : std::ranges::min_element(monitors, {}, remoteness) - monitors.begin();
}

QRect MovedInto(const QRect& rect, const QRect& area)
{
    const QSize size = rect.size().boundedTo(area.size());
    return {QPoint(std::clamp(rect.x(), area.x(), area.x() + area.width() - size.width()),
                   std::clamp(rect.y(), area.y(), area.y() + area.height() - size.height())),
            size};
}

QRect PlacedOnMonitor(const QRect& rect, const QList<QRect>& monitors, const std::optional<QRect>& target)
{
    if (monitors.isEmpty())
        return rect;
    const QRect nearest = monitors[NearestMonitor(rect, monitors)];
    const QRect monitor = target.value_or(nearest);
    return MovedInto(rect.translated(monitor.topLeft() - nearest.topLeft()), monitor);
}
