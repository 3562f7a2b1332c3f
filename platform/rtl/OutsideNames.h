#pragma once

#include <QString>

#include <optional>

/// A name from an archive or a peer as a path below some folder, with "/" between its parts ("\" separates too).
/// Nothing when it is empty, absolute, names a drive or has a ".." part: it could then lead out of that folder.
std::optional<QString> ConfinedPath(const QString& name);

/// Whether the name can only mean a file directly inside some folder.
bool IsPlainFileName(const QString& name);
