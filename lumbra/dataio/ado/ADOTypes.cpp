#include "lumbra/dataio/ado/ADOTypes.h"

#include <sqlext.h>

TADOType SQLTypeToADOType(int sqlType)
{
    switch (sqlType) {
    case SQL_BIT: return adBoolean;
    case SQL_TINYINT: return adTinyInt;
    case SQL_SMALLINT: return adSmallInt;
    case SQL_INTEGER: return adInteger;
    case SQL_BIGINT: return adBigInt;
    case SQL_REAL: return adSingle;
    case SQL_FLOAT:
    case SQL_DOUBLE: return adDouble;
    case SQL_DECIMAL: return adDecimal;
    case SQL_NUMERIC: return adNumeric;
    case SQL_DATE:
    case SQL_TYPE_DATE: return adDBDate;
    case SQL_TIME:
    case SQL_TYPE_TIME: return adDBTime;
    case SQL_TIMESTAMP:
    case SQL_TYPE_TIMESTAMP: return adDBTimeStamp;
    case SQL_CHAR: return adChar;
    case SQL_VARCHAR: return adVarChar;
    case SQL_LONGVARCHAR: return adLongVarChar;
    case SQL_WCHAR: return adWChar;
    case SQL_WVARCHAR: return adVarWChar;
    case SQL_WLONGVARCHAR: return adLongVarWChar;
    case SQL_GUID: return adGUID;
    case SQL_BINARY: return adBinary;
    case SQL_VARBINARY: return adVarBinary;
    case SQL_LONGVARBINARY: return adLongVarBinary;
    default: return adEmpty;
    }
}

TFieldType ADOTypeToFieldType(TADOType type, qint64 precision, int scale, bool enableBCD)
{
    constexpr int CurrencyScale = 4;
    constexpr int CurrencyDigits = 19;
    switch (type) {
    case adSmallInt:
    case adTinyInt: return ftSmallint;
    case adInteger:
    case adError:
    case adUnsignedInt: return ftInteger;
    case adUnsignedTinyInt:
    case adUnsignedSmallInt: return ftWord;
    case adBigInt:
    case adUnsignedBigInt: return ftLargeint;
    case adSingle:
    case adDouble: return ftFloat;
    case adCurrency: return ftBCD;
    case adDecimal:
    case adNumeric:
    case adVarNumeric:
        if (!enableBCD)
            return ftFloat;
        return scale > CurrencyScale || precision > CurrencyDigits ? ftFMTBcd : ftBCD;
    case adBoolean: return ftBoolean;
    case adDate:
    case adFileTime:
    case adDBTimeStamp:
    case adDBFileTime: return ftDateTime;
    case adDBDate: return ftDate;
    case adDBTime: return ftTime;
    case adBSTR:
    case adVarWChar: return ftWideString;
    case adWChar: return ftFixedWideChar;
    case adChar: return ftFixedChar;
    case adVarChar: return ftString;
    case adLongVarChar: return ftMemo;
    case adLongVarWChar: return ftWideMemo;
    case adGUID: return ftGuid;
    case adBinary: return ftBytes;
    case adVarBinary: return ftVarBytes;
    case adLongVarBinary: return ftBlob;
    case adVariant:
    case adPropVariant: return ftVariant;
    case adIDispatch: return ftIDispatch;
    case adIUnknown: return ftInterface;
    case adChapter: return ftDataSet;
    case adEmpty: break;
    }
    return ftUnknown;
}
