#pragma once

#include <QDBusConnection>
#include <QDBusVariant>
#include <QObject>

/// The numbers are those of the settings portal.
enum class TColorScheme { NoPreference = 0, Dark = 1, Light = 2 };

/// The switch for dark windows that desktops share, which Qt 6.4 doesn't know. It is read from the settings
/// portal without waiting; until the answer comes, and where there is no portal, there is no preference.
class TDesktopColorScheme : public QObject {
    Q_OBJECT
public:
    explicit TDesktopColorScheme(QDBusConnection bus);

    TColorScheme GetScheme() const { return FScheme; }

Q_SIGNALS:
    void Changed();

private Q_SLOTS:
    void SettingChanged(const QString& group, const QString& key, const QDBusVariant& value);

private:
    TColorScheme FScheme = TColorScheme::NoPreference;
};
