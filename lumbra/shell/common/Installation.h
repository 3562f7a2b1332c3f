#pragma once

// What came with the program, or was set up by whoever installed it.

#include <QString>

/// A key of the section "Addresses" in lumbra.ini.
QString GetAddress(const QString& key, const QString& fallback = {});

/// In the common data folder, or else beside the program; empty when it is in neither.
QString FindInstalledFile(const QString& relativePath);
/// The file itself if the user may change it, else the user's own copy, which is made when it is first asked for.
QString WritableCopyOf(const QString& installedFile);
