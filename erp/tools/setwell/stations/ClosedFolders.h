#pragma once

#include <QString>

/// The folder that keeps the services from working in `path`: one on the way that they may not enter, the last one if
/// they may not write into it, or one in which this user may not make what is missing. What he makes with
/// CreateSharedFolder is open to them. They work as the owner of `home`. Empty when there is none; raises ESystemError.
QString FolderClosedToServices(const QString& path, const QString& home);
