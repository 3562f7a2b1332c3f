#pragma once

#include "lumbra/core/values/DateTimeConversion.h"
#include "platform/data/FieldType.h"

#include <QUuid>
#include <QVariant>

#include <optional>

/// The kind of one stored value, numbered as SQLite does.
enum class TStorageClass : quint8 { Integer = 1, Float, Text, Blob, Null };

/// A stored text whose bytes are no valid UTF-8, as programs that write Latin-1 leave them. No QString would give
/// these bytes back, so it travels in a QVariant in place of one, and is bound as the same text again.
struct TRawText {
    bool operator==(const TRawText&) const = default;

    QByteArray Bytes;
};

// A stored value is Null, qint64, double, QString, TRawText or QByteArray.

inline bool IsRawText(const QVariant& value)
{
    return value.metaType() == QMetaType::fromType<TRawText>();
}
/// Raises EAssertionFailed for what is no stored value.
TStorageClass StorageClassOf(const QVariant& value);
/// The stored value for a text of these bytes: a QString where they are valid UTF-8, else a TRawText.
QVariant TextFromBytes(QByteArrayView bytes);
/// The reverse, for a QString or a TRawText.
QByteArray TextToBytes(const QVariant& text);
/// For showing: invalid bytes become replacement characters. Unlike QString::fromUtf8 it keeps a leading U+FEFF.
QString DecodeText(QByteArrayView bytes);

namespace Storage {
Q_NAMESPACE

enum TGuidType { gtBlob, gtText, gtTextWithBraces };
Q_ENUM_NS(TGuidType)

enum TTimeType { ttText, ttNumeric };
Q_ENUM_NS(TTimeType)

} // namespace Storage
using Storage::TGuidType;
using Storage::TTimeType;
using enum Storage::TGuidType;
using enum Storage::TTimeType;

/// How values that SQLite has no type for are written and read, and how much of a blob comes with its row.
struct TStorageOptions {
    TGuidType GuidType = gtBlob;
    TTimeType TimeType = ttText;
    TNumTimeType NumTimeType = ntJulianDay;
    int MaxBlobSize = 100'000;
};

/// The process's options, which follow the user's settings. Main thread only.
TStorageOptions& StorageOptions();

/// A value of a field type as a stored value.
/// Empty for a type that cannot be stored. A value that does not fit its type raises EConvertError.
std::optional<QVariant> ToStoredValue(TFieldType type, const QVariant& value, const TStorageOptions& options);

/// What a stored value says in a column of dates or times; none where it is no date.
std::optional<TDateTime> TryStoredToDateTime(const QVariant& stored);
/// Takes the text with or without braces.
std::optional<QUuid> TryStoredTextToGUID(const QString& text);
