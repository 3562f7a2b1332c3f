#pragma once

#include <QObject>
#include <QString>

#include <initializer_list>

namespace FieldTypeEnums {
Q_NAMESPACE

/// The numbers and the names are stored in settings and exchanged with other programs: never reorder.
enum TFieldType {
    ftUnknown,
    ftString,
    ftSmallint,
    ftInteger,
    ftWord,
    ftBoolean,
    ftFloat,
    ftCurrency,
    ftBCD,
    ftDate,
    ftTime,
    ftDateTime,
    ftBytes,
    ftVarBytes,
    ftAutoInc,
    ftBlob,
    ftMemo,
    ftGraphic,
    ftFmtMemo,
    ftParadoxOle,
    ftDBaseOle,
    ftTypedBinary,
    ftCursor,
    ftFixedChar,
    ftWideString,
    ftLargeint,
    ftADT,
    ftArray,
    ftReference,
    ftDataSet,
    ftOraBlob,
    ftOraClob,
    ftVariant,
    ftInterface,
    ftIDispatch,
    ftGuid,
    ftTimeStamp,
    ftFMTBcd,
    ftFixedWideChar,
    ftWideMemo,
    ftOraTimeStamp,
    ftOraInterval,
    ftLongWord,
    ftShortint,
    ftByte,
    ftExtended,
    ftConnection,
    ftParams,
    ftStream,
    ftTimeStampOffset,
    ftObject,
    ftSingle,
};
Q_ENUM_NS(TFieldType)

} // namespace FieldTypeEnums

using FieldTypeEnums::TFieldType;
using enum FieldTypeEnums::TFieldType;

inline constexpr int FieldTypeCount = ftSingle + 1;

/// "ftString" for ftString.
QString FieldTypeName(TFieldType type);

/// A set of field types: `TFieldTypes{ftBlob, ftGraphic}.Contains(type)`.
class TFieldTypes {
public:
    constexpr TFieldTypes() = default;
    constexpr TFieldTypes(std::initializer_list<TFieldType> types)
    {
        for (const TFieldType type : types)
            FBits |= Bit(type);
    }

    constexpr bool Contains(TFieldType type) const { return (FBits & Bit(type)) != 0; }
    constexpr bool IsEmpty() const { return FBits == 0; }
    constexpr TFieldTypes operator+(TFieldTypes other) const { return TFieldTypes(FBits | other.FBits); }
    constexpr TFieldTypes operator-(TFieldTypes other) const { return TFieldTypes(FBits & ~other.FBits); }
    constexpr bool operator==(const TFieldTypes&) const = default;

private:
    constexpr explicit TFieldTypes(quint64 bits) : FBits(bits) {}
    static constexpr quint64 Bit(TFieldType type) { return quint64{1} << type; }

    quint64 FBits = 0;
};

inline constexpr TFieldTypes TextFieldTypes{ftString, ftMemo, ftWideString, ftWideMemo};
inline constexpr TFieldTypes BinaryFieldTypes{ftBlob, ftGraphic};
inline constexpr TFieldTypes DateTimeFieldTypes{ftDate, ftTime, ftDateTime};
