#include "lumbra/core/dataset/FieldLiteral.h"

#include "lumbra/core/SQLLiterals.h"
#include "lumbra/core/dataset/DataSet.h"
#include "lumbra/core/values/DateTimeConversion.h"
#include "platform/rtl/Text.h"

std::optional<QString> FieldToSQLLiteral(const TField& field)
{
    if (field.IsNull())
        return "null";
    switch (field.GetDataType()) {
    case ftString:
    case ftMemo:
    case ftWideString:
    case ftWideMemo: return QuotedStr(field.GetAsString());
    case ftInteger:
    case ftLargeint: return QString::number(field.GetAsLargeInt());
    case ftBoolean: return field.GetAsBoolean() ? "1" : "0";
    case ftFloat: return FloatToSQLLiteral(field.GetAsFloat());
    case ftCurrency: return field.GetAsCurrency().ToString();
    case ftDate: return QuotedStr(DateToISOStr(field.GetAsDateTime()));
    case ftTime: return QuotedStr(TimeToISOStr(field.GetAsDateTime()));
    case ftDateTime: return QuotedStr(DateTimeToISOStr(field.GetAsDateTime()));
    case ftBlob:
    case ftGraphic: return "x'" + BytesToHex(field.GetAsBytes()) + "'"; // also when empty: '' would be a text
    case ftGuid: return GetFieldText(field, TTextQuoting::SqlLiteral);
    default: return std::nullopt;
    }
}
