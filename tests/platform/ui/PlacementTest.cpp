#include "platform/ui/Placement.h"
#include "tests/support/Testing.h"

namespace {

TEST(Placement, HexTextMustBeExact)
{
    EXPECT_EQ(BufferToHex("\x0A\xFF"), "0AFF");
    EXPECT_EQ(HexToBuffer("0aff", 2), "\x0A\xFF");
    for (const char* text : {"0af", "0afg", "0a f", "0aff00", "0afÿ"})
        EXPECT_RAISES(HexToBuffer(text, 2), Exception, "Invalid buffer size");
}

TEST(Placement, KeepsTheStoredLayout)
{
    const QString maximized = "2C0000000000000003000000FFFFFFFFFFFFFFFFFFFFFFFFFFFFFFFF"
                              "F6FFFFFF14000000360100000401"
                              "0000";
    const TWindowPlacement placement{QRect(-10, 20, 320, 240), true};
    EXPECT_EQ(placement.ToText(), maximized);
    EXPECT_EQ(TWindowPlacement::FromText(maximized), placement);

    const QString minimized = QString(maximized).replace(16, 2, "02");
    EXPECT_FALSE(TWindowPlacement::FromText(minimized).Maximized);
    EXPECT_RAISES(TWindowPlacement::FromText(QString(88, u'7')), Exception, "Invalid window rectangle");
}

TEST(Placement, EndsUpOnAMonitorThatExists)
{
    const QRect left(0, 0, 1920, 1080);
    const QRect right(1920, 0, 1280, 1024);
    const struct {
        QRect Stored;
        std::optional<QRect> Target;
        QRect Expected;
    } cases[] = {
        {{2000, 50, 400, 300}, std::nullopt, {2000, 50, 400, 300}},
        {{2000, 50, 400, 300}, left, {80, 50, 400, 300}},
        {{1400, 50, 400, 300}, right, {2800, 50, 400, 300}},
        {{5000, 2000, 400, 300}, std::nullopt, {2800, 724, 400, 300}},
        {{-3000, -100, 2500, 1400}, std::nullopt, left},
    };
    for (const auto& each : cases)
        EXPECT_EQ(PlacedOnMonitor(each.Stored, {left, right}, each.Target), each.Expected);
}

} // namespace
