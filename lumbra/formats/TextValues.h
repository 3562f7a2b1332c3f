#pragma once

// What the characters of delimited text mean for a field.

#include "lumbra/core/values/GroupedNumbers.h"

#include <QVariant>

class TField;

/// The other one of "." and "," groups the thousands.
TFormatSettings SettingsFor(QChar decimalSeparator);
/// The bytes of x'0AFF'; none for any other text.
std::optional<QByteArray> TryReadBlobLiteral(QStringView text);
/// A whole number stays exact. Null for a text that is no number.
QVariant ReadNumber(QStringView text, const TFormatSettings& settings);

/// Writes a text into a field of the record in editing. A text field gets the very characters; for all others an
/// empty text is Null. Raises for a text that the field cannot read.
void AssignText(TField& field, const QString& text, const TFormatSettings& settings);
