#pragma once

#include <QString>

// Hands a file to another program of the desktop. Both raise when none can be started. Main thread only.

/// With the user's usual program for its type.
void OpenInDefaultProgram(const QString& fileName);

/// Lets the user choose among the programs that the desktop knows for the file's type.
void OpenInChosenProgram(const QString& fileName);
