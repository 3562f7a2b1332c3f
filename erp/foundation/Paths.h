#pragma once

// Paths in the configuration were often typed on Windows: "\" and "/" both separate.

#include <QString>

#include <optional>

/// With "/" for every "\".
QString NativePath(QString path);
/// With "/" and exactly one of them between the two.
QString JoinPath(const QString& folder, const QString& name);
/// What follows the last separator.
QString ExtractFileName(const QString& path);
/// Up to and with the last separator; empty when there is none.
QString ExtractFilePath(const QString& path);

/// The file of exactly that name, else the only one in its folder whose name differs just in case: names of
/// archives and parts are stored in upper case. Empty when there is none, or several.
std::optional<QString> FindFileIgnoringCase(const QString& path);
/// The same for a file that is about to be opened: without a match the path itself, so that the failure names it.
QString LocateFile(const QString& path);
