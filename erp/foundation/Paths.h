#pragma once

// Paths in the configuration were often typed on Windows: "\" and "/" both separate.

#include <QString>

/// With "/" for every "\".
QString NativePath(QString path);
/// With "/" and exactly one of them between the two.
QString JoinPath(const QString& folder, const QString& name);
/// What follows the last separator.
QString ExtractFileName(const QString& path);
/// Up to and with the last separator; empty when there is none.
QString ExtractFilePath(const QString& path);
