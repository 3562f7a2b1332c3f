#pragma once

#include "platform/data/RecordBuffer.h"

#include <QPointer>
#include <QVariant>

#include <optional>

// A field's value as it is stored: Null, qint64, double, QString, TRawText or QByteArray, whatever the column's type.
// Viewers and editors start from it, because the field's typed reading would change what does not fit. Main thread.

class TField;

/// The whole value in the current record; raises when it cannot be fetched.
QVariant ReadStoredValue(TField& field);
/// Begins editing the record if need be, and leaves the posting to the user.
void WriteStoredValue(TField& field, const QVariant& value);

/// One cell for a window that shows it and may write it once the user has made up his mind. Until then the rows may be
/// read anew, and other programs may delete the record or change it.
class TShownCell {
public:
    explicit TShownCell(TField& field);

    /// Raises when its dataset has been closed meanwhile.
    TField& Field() const;
    /// The stored value as it was at first.
    const QVariant& Value() const { return FValue; }
    /// As WriteStoredValue, into the same record. Raises when that is gone, or no longer holds the value.
    void Write(const QVariant& value) const;

private:
    QPointer<TField> FField;
    TBookmark FRecord;
    QVariant FValue;
};

/// How the value reads, with a blob taken for UTF-8. Invalid bytes become replacement characters.
QString StoredText(const QVariant& value);
/// The default that SQLite stores for a Null of the new record, as an SQL expression; empty for none, and elsewhere.
QString ComingValue(const TField& field);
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
