#pragma once

#include <QDesktopServices>
#include <QObject>
#include <QUrl>

/// Takes the addresses of one scheme in place of the desktop.
class TOpenedUrls : public QObject {
    Q_OBJECT
public:
    explicit TOpenedUrls(const QString& scheme) : FScheme(scheme)
    {
        QDesktopServices::setUrlHandler(scheme, this, "Open");
    }
    ~TOpenedUrls() override { QDesktopServices::unsetUrlHandler(FScheme); }
    Q_INVOKABLE void Open(const QUrl& url) { Urls.append(url); }

    QList<QUrl> Urls;

private:
    QString FScheme;
};
