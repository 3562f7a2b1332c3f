#pragma once

#include <QString>

/// Where the maker publishes new versions, as lumbra.ini has it.
struct TUpdateInfo {
    QString CompanyName;
    QString ProductName;
    QString UrlHomePage;
    QString UrlVersion;
    /// A Debian package. Its signature has the same address, followed by ".sig".
    QString UrlInstaller;
    QString UrlMD5;
    /// The publisher's key, in PEM form. Without it no package is ever opened.
    QString PublicKeyFile;
};

/// By major, minor, release and build number; one that is missing or no number counts as 0.
/// Negative when the first is the older one.
int CompareVersions(const QString& a, const QString& b);
