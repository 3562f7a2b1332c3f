#pragma once

#include "platform/data/FieldType.h"

/// The types of a data source's columns, by ADO's numbers.
enum TADOType {
    adEmpty = 0,
    adSmallInt = 2,
    adInteger = 3,
    adSingle = 4,
    adDouble = 5,
    adCurrency = 6,
    adDate = 7,
    adBSTR = 8,
    adIDispatch = 9,
    adError = 10,
    adBoolean = 11,
    adVariant = 12,
    adIUnknown = 13,
    adDecimal = 14,
    adTinyInt = 16,
    adUnsignedTinyInt = 17,
    adUnsignedSmallInt = 18,
    adUnsignedInt = 19,
    adBigInt = 20,
    adUnsignedBigInt = 21,
    adFileTime = 64,
    adGUID = 72,
    adBinary = 128,
    adChar = 129,
    adWChar = 130,
    adNumeric = 131,
    adDBDate = 133,
    adDBTime = 134,
    adDBTimeStamp = 135,
    adChapter = 136,
    adDBFileTime = 137,
    adPropVariant = 138,
    adVarNumeric = 139,
    adVarChar = 200,
    adLongVarChar = 201,
    adVarWChar = 202,
    adLongVarWChar = 203,
    adVarBinary = 204,
    adLongVarBinary = 205,
};

inline constexpr TFieldTypes DecimalFieldTypes{ftBCD, ftFMTBcd};

/// The counterpart of one of ODBC's SQL types; adEmpty where there is none.
TADOType SQLTypeToADOType(int sqlType);
TFieldType ADOTypeToFieldType(TADOType type, qint64 precision, int scale, bool enableBCD = true);
