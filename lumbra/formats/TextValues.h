#pragma once

// What the characters of a text mean for a field.

#include "lumbra/core/values/GroupedNumbers.h"

#include <QVariant>

class TField;

/// The other one of "." and "," groups the thousands.
TFormatSettings SettingsFor(QChar decimalSeparator);
/// The bytes of x'0AFF'; none for any other text.
std::optional<QByteArray> TryReadBlobLiteral(QStringView text);
/// A whole number stays exact, and TRUE is 1. Null for a text that is no number.
QVariant ReadNumber(QStringView text, const TFormatSettings& settings);
/// What an edited text is stored as where its column has no say: bytes where it replaces a blob, a number where it
/// replaces one and is one.
QVariant ValueForText(const QString& text, const QVariant& former);

/// A text as the field reads it: only a text field keeps foreign digits and direction marks, and a currency behind a
/// number.
QString ReadableText(const TField& field, const QString& written);
/// Raises for a number with more digits than the column holds.
void CheckDigits(const TField& field, const QVariant& value);

/// A number that may be whole thousands or a fraction, and how the user writes either.
struct TOpenNumber {
    QString Text;
    QString Thousands;
    QString Fraction;
};
/// 12.500 where the user's language has a decimal "," and no "." in numbers.
std::optional<TOpenNumber> TryReadOpenNumber(const QString& text, const TFormatSettings& settings);

/// Raises for an open number.
void CheckTypedNumber(const TField& field, const QString& typed, const TFormatSettings& settings,
                      const QVariant& former);

/// Writes what a person means by a text into a field of the record in editing: the one rule for texts that are typed,
/// pasted or set. A text field gets the very characters; for all others an empty text is Null. What says more than the
/// field can hold, as a time behind a date does, is stored as it stands, and what means nothing there raises, as does a
/// number that would lose digits.
/// `former` is the stored value that the text replaces: where it shows as a plain number, so does a new one.
void AssignText(TField& field, const QString& text, const TFormatSettings& settings, const QVariant& former = {});
