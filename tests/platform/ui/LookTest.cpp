#include "platform/ui/Color.h"
#include "platform/ui/LookAndFeel.h"
#include "platform/ui/Pictures.h"
#include "tests/support/Testing.h"

#include <QApplication>
#include <QDBusConnection>
#include <QDBusMessage>
#include <QDBusVariant>
#include <QDBusVirtualObject>
#include <QProcess>
#include <QProxyStyle>
#include <QRegularExpression>
#include <QScopeGuard>
#include <QSignalSpy>
#include <QStyle>

namespace {

/// The switch of the desktop on which the tests run must have no say.
const QDBusConnection& NoDesktop()
{
    static const QDBusConnection none("not connected");
    return none;
}

bool WindowsAreDark()
{
    return IsDarkColor(clWindow) && !IsDarkColor(clWindowText);
}

/// The colour of the picture's most opaque pixel; invalid for a picture that shows nothing.
QColor InkOf(const QPixmap& picture)
{
    const QImage image = picture.toImage().convertToFormat(QImage::Format_ARGB32);
    QRgb strongest = 0;
    for (int y = 0; y < image.height(); ++y) {
        for (int x = 0; x < image.width(); ++x) {
            if (qAlpha(image.pixel(x, y)) > qAlpha(strongest))
                strongest = image.pixel(x, y);
        }
    }
    return strongest ? QColor(strongest) : QColor();
}

TEST(Color, DarknessAndBlending)
{
    EXPECT_TRUE(IsDarkColor(RGB(164, 164, 164)));
    EXPECT_FALSE(IsDarkColor(RGB(165, 165, 165)));
    EXPECT_EQ(BlendColors(clWhite, clBlack, 192), RGB(192, 192, 192));
    EXPECT_EQ(BlendColors(clBlack, clWhite, 192), RGB(63, 63, 63));
    EXPECT_EQ(BlendColors(clBlack, clWhite, 128), RGB(127, 127, 127));
    EXPECT_EQ(ToQColor(TColor(8388608)), QColor(0, 0, 128));
}

TEST(LookAndFeel, EveryLookCanBeLeftAgain)
{
    TLookAndFeel look(NoDesktop());
    const QPalette native = QApplication::palette();
    QSignalSpy changes(&look, &TLookAndFeel::ColorsChanged);
    for (const QString& name : TLookAndFeel::Names()) {
        look.SetName(name);
        EXPECT_EQ(WindowsAreDark(), name == "Dark") << name;
        const QStyle* base = dynamic_cast<QProxyStyle&>(*QApplication::style()).baseStyle();
        EXPECT_EQ(base->name() == "windows", name == "Standard") << name;
    }
    EXPECT_GT(changes.count(), 0);
    look.SetName("a skin of another version");
    EXPECT_EQ(QApplication::palette(), native);
}

/// Answers "dark" as the settings portal does.
class TPortal : public QDBusVirtualObject {
public:
    QString introspect(const QString&) const override { return {}; }
    bool handleMessage(const QDBusMessage& call, const QDBusConnection& bus) override
    {
        const bool asked =
            call.member() == "Read" && call.arguments() == QVariantList{"org.freedesktop.appearance", "color-scheme"};
        return asked && bus.send(call.createReply(Wrapped(Wrapped(1U))));
    }
    static QVariant Wrapped(const QVariant& value) { return QVariant::fromValue(QDBusVariant(value)); }
};

TEST(LookAndFeel, NativeFollowsTheDesktopsSwitchForDarkWindows)
{
    QProcess daemon;
    daemon.start("dbus-daemon", {"--session", "--nofork", "--print-address"});
    const auto stop = qScopeGuard([&] {
        daemon.terminate();
        daemon.waitForFinished();
    });
    ASSERT_TRUE(daemon.waitForReadyRead());
    const QString address = daemon.readLine().trimmed();
    QDBusConnection bus = QDBusConnection::connectToBus(address, "portal");
    TPortal portal;
    ASSERT_TRUE(bus.registerVirtualObject("/org/freedesktop/portal/desktop", &portal));
    ASSERT_TRUE(bus.registerService("org.freedesktop.portal.Desktop"));

    const TLookAndFeel look(QDBusConnection::connectToBus(address, "program"));
    EXPECT_FALSE(WindowsAreDark()) << "the start must not wait for the answer";
    ASSERT_TRUE(WaitUntil(WindowsAreDark));

    bus.send(QDBusMessage::createSignal("/org/freedesktop/portal/desktop", "org.freedesktop.portal.Settings",
                                        "SettingChanged")
             << "org.freedesktop.appearance"
             << "color-scheme" << TPortal::Wrapped(0U));
    EXPECT_TRUE(WaitUntil([] { return !WindowsAreDark(); }));
}

TEST(Pictures, EachOneDrawsSomethingAtTheExactSize)
{
    ASSERT_TRUE(PictureNames().contains("pngApply"));
    for (const QString& name : PictureNames()) {
        const QPixmap picture = FindPicture(name.toUpper()).pixmap({24, 24}, 1.5);
        EXPECT_EQ(picture.size(), QSize(36, 36)) << name;
        EXPECT_TRUE(InkOf(picture).isValid()) << name;
    }
    EXPECT_TRUE(FindPicture("pngNothing").isNull());
}

TEST(Pictures, ThoseOfTheSchemaAndOfTransactionsDifferEvenWhenDisabled)
{
    QHash<QByteArray, QString> seen;
    for (const QString& name : PictureNames().filter(QRegularExpression("Table|View|Database|Transaction|Commit"))) {
        const QImage image = FindPicture(name).pixmap(16, QIcon::Disabled).toImage();
        const QByteArray pixels(reinterpret_cast<const char*>(image.constBits()), image.sizeInBytes());
        EXPECT_EQ(seen.value(pixels), QString()) << name;
        seen.insert(pixels, name);
    }
}

TEST(Pictures, FollowTheLookAndAreDimmerWhenDisabled)
{
    TLookAndFeel look(NoDesktop());
    const QIcon icon = FindPicture("pngCopy");
    EXPECT_LT(InkOf(icon.pixmap(16)).lightness(), InkOf(icon.pixmap(16, QIcon::Disabled)).lightness());
    look.SetName("Dark");
    EXPECT_EQ(InkOf(icon.pixmap(16)), QApplication::palette().color(QPalette::WindowText));
    EXPECT_GT(InkOf(icon.pixmap(16)).lightness(), InkOf(icon.pixmap(16, QIcon::Disabled)).lightness());
}

} // namespace
