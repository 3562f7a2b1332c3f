#pragma once

// Connection strings, and data link files: text files that hold one.

#include <QStringList>

/// A connection string that begins so names a data link file.
inline const QString DataLinkPrefix = QStringLiteral("FILE NAME=");

/// Without a "/" at its end; it need not exist.
QString GetDataLinksFolder();
/// The names of the *.udl files, sorted.
QStringList GetDataLinkFiles(const QString& folder = GetDataLinksFolder());
/// What the file holds that the string names; any other string as it is. Raises when the file cannot be read.
QString ResolveDataLink(const QString& connectionString);

/// The string, with what its driver needs to serve an import well, unless it says otherwise itself.
QString WithDriverDefaults(const QString& connectionString);

/// The parts of a connection string that a user is asked for.
struct TConnectionParts {
    static TConnectionParts Parse(const QString& connectionString);
    QString ToString() const;
    /// Adds the driver's defaults for an import.
    void AddDriverDefaults(const QString& driverName);

    /// One of these two is empty.
    QString Driver, DataSource;
    QString Server, Port, Database, User, Password;
    /// All other attributes, as they were written.
    QStringList Others;
};
