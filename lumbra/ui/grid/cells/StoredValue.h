#pragma once

#include <QVariant>

#include <optional>

// A field's value as it is stored: Null, qint64, double, QString, TRawText or QByteArray, whatever the column's type.
// Viewers and editors start from it, because the field's typed reading would change what does not fit. Main thread.

class TField;

/// The whole value in the current record; raises when it cannot be fetched.
QVariant ReadStoredValue(TField& field);
/// Begins editing the record if need be, and leaves the posting to the user.
void WriteStoredValue(TField& field, const QVariant& value);

/// How the value reads, with a blob taken for UTF-8. Invalid bytes become replacement characters.
QString StoredText(const QVariant& value);
/// Whether writing StoredText back would lose nothing.
bool IsValidText(const QVariant& value);
/// Stores what the user made of the field's text, in a record that is being edited. Raises if its column refuses it.
void WriteTypedText(TField& field, const QString& text);

/// A text in the encoding of its database, a number as its eight bytes.
QByteArray StoredBytes(const QVariant& value, const TField& field);
/// What edited bytes are stored as: in the class of the former value while they fit it, else as a blob. None are Null.
QVariant ValueForBytes(const QByteArray& bytes, const QVariant& former, const TField& field);

/// A blob in a format that is shown as a picture unasked.
bool IsSupportedImage(const QVariant& value);
