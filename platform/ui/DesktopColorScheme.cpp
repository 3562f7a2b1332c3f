#include "platform/ui/DesktopColorScheme.h"

#include <QDBusMessage>
#include <QDBusPendingCallWatcher>
#include <QDBusPendingReply>

namespace {

constexpr auto Portal = "org.freedesktop.portal.Desktop";
constexpr auto PortalPath = "/org/freedesktop/portal/desktop";
constexpr auto SettingsInterface = "org.freedesktop.portal.Settings";
constexpr auto Appearance = "org.freedesktop.appearance";
constexpr auto SchemeKey = "color-scheme";

TColorScheme SchemeOf(QVariant value)
{
    // "Read" wraps its answer in one more variant than the signal does.
    while (value.metaType() == QMetaType::fromType<QDBusVariant>())
        value = value.value<QDBusVariant>().variant();
    const auto scheme = static_cast<TColorScheme>(value.toInt());
    return scheme == TColorScheme::Dark || scheme == TColorScheme::Light ? scheme : TColorScheme::NoPreference;
}

} // namespace

TDesktopColorScheme::TDesktopColorScheme(QDBusConnection bus)
{
    if (!bus.isConnected())
        return;
    // The slot's parameter types are looked up by name, and this one is unknown until something has used it.
    qRegisterMetaType<QDBusVariant>();
    bus.connect(Portal, PortalPath, SettingsInterface, "SettingChanged", this,
                SLOT(SettingChanged(QString, QString, QDBusVariant)));

    QDBusMessage question = QDBusMessage::createMethodCall(Portal, PortalPath, SettingsInterface, "Read");
    question << Appearance << SchemeKey;
    auto* call = new QDBusPendingCallWatcher(bus.asyncCall(question), this);
    connect(call, &QDBusPendingCallWatcher::finished, this, [this, call] {
        const QDBusPendingReply<QDBusVariant> reply = *call;
        if (reply.isValid())
            SettingChanged(Appearance, SchemeKey, reply.value());
        call->deleteLater();
    });
}

void TDesktopColorScheme::SettingChanged(const QString& group, const QString& key, const QDBusVariant& value)
{
    if (group != Appearance || key != SchemeKey)
        return;
    const TColorScheme scheme = SchemeOf(value.variant());
    if (std::exchange(FScheme, scheme) != scheme)
        Q_EMIT Changed();
}
