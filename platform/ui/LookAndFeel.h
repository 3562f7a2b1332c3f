#pragma once

#include "platform/ui/DesktopColorScheme.h"

#include <QObject>
#include <QStringList>

/// The style and the colours of all windows, chosen by name. "Native" is what the desktop uses and follows
/// its switch for dark windows; "Light" and "Dark" are skins with colours of their own.
/// A program creates one, after its QApplication and before it changes style or palette. Main thread only.
class TLookAndFeel : public QObject {
    Q_OBJECT
public:
    explicit TLookAndFeel(const QDBusConnection& desktop = QDBusConnection::sessionBus());

    static QStringList Names();

    QString GetName() const { return FName; }
    /// An empty name changes nothing; one that is not known looks like "Native".
    void SetName(const QString& name);

Q_SIGNALS:
    /// The application's palette has changed, through us or through the desktop.
    void ColorsChanged();

protected:
    bool eventFilter(QObject* watched, QEvent* event) override;

private:
    void Apply();
    void UseStyle(const QString& style);

    QString FName;
    QString FNativeStyle;
    QString FAppliedStyle;
    TDesktopColorScheme FDesktop;
};
