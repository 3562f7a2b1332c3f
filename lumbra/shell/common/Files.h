#pragma once

#include <QStringList>

// What the commands need to know about the files that they are given.

class TStringList;

/// The extensions, each with its full stop, that the desktop opens with that program.
QStringList GetRegisteredExtensions(const QString& exeName);

/// For an IOpenDialog: the usual extensions and the registered ones, then all files.
QString BuildDatabaseFileFilter();

bool IsSQLScriptFile(const QString& fileName);
/// By its extension, or else by its first bytes.
bool IsDatabaseFile(const QString& fileName);

/// False for a file that is missing or no library. Loading a library runs its start-up code.
bool LibraryExportsSymbol(const QString& fileName, const QString& symbol);

/// With its parents, unless it exists. Raises EStreamError.
void ForceFolder(const QString& folder);

inline constexpr int MostRecentFiles = 10;

/// Moves the name to the top of the list, and drops the oldest ones. Names compare with case, as files do.
void AddToRecentList(const QString& fileName, TStringList& list);
