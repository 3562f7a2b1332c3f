#pragma once

// How an extension comes to open with this program on a Linux desktop: it gets a MIME type of its own, and a
// desktop file of ours becomes that type's default. Taking the type away gives the files back to their former
// type and its program. Changes go through xdg-mime, and its failures raise.

#include <QStringList>

/// One full stop, in front, and lower case: desktops match extensions without regard to case.
/// Empty when nothing else is left.
QString NormalizeExtension(const QString& extension);

/// Normalized. Runs no other program, because every start asks.
QStringList GetAssociatedExtensions(const QString& programPath);
/// Does nothing for an empty extension; raises for one with characters that a MIME type cannot hold.
void RegisterFileExtension(const QString& extension, const QString& programPath);
void UnregisterFileExtension(const QString& extension);
