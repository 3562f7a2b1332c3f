#pragma once

#include <QString>

/// `watchpost --install <program>`, which the update unit runs as root: installs the newest package of that
/// program in the home folder, and sees that its service runs that version. The group can write to the home folder,
/// so this trusts nothing there, and neither reads the settings nor writes to it. It reports on standard error.
int RunInstaller(int argc, char** argv, const QString& program);
