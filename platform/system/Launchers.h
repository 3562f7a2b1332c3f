#pragma once

// Icons on the user's desktop that start a program. Failures raise.

#include <QStringList>

/// `command` is the program and its arguments. A launcher of the same name is replaced.
void CreateDesktopLauncher(const QString& name, const QStringList& command, const QString& workingFolder);
/// A missing one is no failure.
void RemoveDesktopLauncher(const QString& name);
