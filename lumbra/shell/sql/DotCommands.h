#pragma once

#include <QList>
#include <QStringView>

// The lines of a script that are meant for the program instead of SQLite:
//
//     .set param :name = value
//     .reset params

class TParams;

/// The statements and dot commands of a script, trimmed, as stretches of its text. A line that begins with "." is
/// a dot command, unless it lies in a literal, a quoted name or a comment. What holds nothing to run is left out.
QList<QStringView> SplitScript(QStringView script);

/// False for a dot command.
bool IsSQLStatement(QStringView entry);

/// Raises "Extended syntax error".
void ExecuteDotCommand(QStringView entry, TParams& params);
