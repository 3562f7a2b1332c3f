#pragma once

#include "lumbra/core/values/DateTimeConversion.h"
#include "platform/data/FieldType.h"

#include <QUuid>
#include <QVariant>

#include <optional>

/// The kind of one stored value, numbered as SQLite does.
enum class TStorageClass : quint8 { Integer = 1, Float, Text, Blob, Null };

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

/// A value of a field type in the form that SQLite stores: Null, qint64, double, QString or QByteArray.
/// Empty for a type that cannot be stored. A value that does not fit its type raises EConvertError.
std::optional<QVariant> ToStoredValue(TFieldType type, const QVariant& value, const TStorageOptions& options);

/// Takes the text with or without braces.
std::optional<QUuid> TryStoredTextToGUID(const QString& text);
