#pragma once

// Debian's package system. It works on this machine's own database unless DPKG_ROOT and APT_CONFIG in the
// environment name another. Failures raise ESystemError with the tool's own words.

#include <QString>

#include <optional>

struct TPackageInfo {
    QString Name;
    QString Version;
    QString Architecture;

    bool operator==(const TPackageInfo&) const = default;
};

/// What a ".deb" says of itself.
TPackageInfo ReadPackageInfo(const QString& fileName);
QString MachineArchitecture();

/// Empty for a package that is not on this machine. While its installation is unfinished, the version is "".
std::optional<QString> InstalledVersion(const QString& package);
/// Where a package's file with that absolute path lies.
QString InstalledFile(const QString& path);

/// Asks no questions and waits for other installations. An older version, or one whose dependencies cannot
/// be had, is refused and changes nothing.
void InstallPackage(const QString& fileName);
