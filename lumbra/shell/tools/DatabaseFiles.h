#pragma once

// A database as the files that it is made of. None of these opens one, which would drop SQLite's locks on it.

#include <QStringList>

/// What SQLite appends to a database's name for the files that belong to it; the first is empty.
const QStringList& DatabaseFileSuffixes();

/// By device and inode, so by any path and any link. False when one of them does not exist.
bool IsSameFile(const QString& first, const QString& second);
/// The file is that database, or its journal.
bool BelongsToDatabase(const QString& fileName, const QString& databaseFileName);

/// False when one of the files stays.
bool RemoveDatabaseFiles(const QString& fileName);
/// All of them or none: a journal that stayed behind would be played into the next file of that name.
bool MoveDatabaseFiles(const QString& from, const QString& to);
/// The name, or else the first of name_1, name_2 … under which there is no database and no journal.
QString FreeDatabaseFileName(const QString& name);
