#pragma once

#include <QString>

#include <functional>
#include <optional>

/// The folder in which mongorestore is found on the path, with "/" at its end; empty when it is not.
QString FindMongoTools();

/// One run of mongorestore, into the server of this machine. It adds to a database that exists.
struct TMongoRestore {
    QString ToolsFolder;
    QString Database;
    /// The dump must lie in exactly one folder at or below this one.
    QString BackupFolder;
    /// Empty when the dump's files are to tell.
    std::optional<bool> Gzip = {};

    /// Blocks, and hands on what the tool writes. Raises unless every document was restored.
    void Run(const std::function<void(const QString& line)>& onLine) const;
};
