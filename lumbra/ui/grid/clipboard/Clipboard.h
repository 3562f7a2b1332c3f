#pragma once

// The system's clipboard, by the names of its formats. Main thread only.

#include <QByteArray>
#include <QString>

#include <optional>

bool ClipboardHasFormat(const QString& format);
/// None when the clipboard does not hold that format.
std::optional<QByteArray> GetClipboardBytes(const QString& format);
/// Replaces all that the clipboard holds.
void SetClipboardBytes(const QString& format, const QByteArray& bytes);
