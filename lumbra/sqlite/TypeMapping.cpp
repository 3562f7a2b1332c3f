#include "lumbra/sqlite/TypeMapping.h"

#include "lumbra/sqlite/Storage.h"
#include "platform/rtl/Exceptions.h"
#include "platform/rtl/Format.h"
#include "platform/rtl/Text.h"

namespace {

constexpr int LongestString = 8000;
constexpr TFieldTypes IntegerTypes{ftSmallint, ftInteger, ftWord, ftAutoInc, ftLargeint};

/// The names are separated by commas.
constexpr std::pair<const char*, TFieldType> BuiltInMappings[] = {
    {"INTEGER,INT,SMALLINT,TINYINT,WORD", ftLargeint},
    {"DEC,DECIMAL,DOUBLE,DOUBLE PRECISION,FLOAT,NUMERIC,NUMBER,REAL", ftFloat},
    {"BIGINT,LARGEINT,INT64", ftLargeint},
    {"GUID,UNIQUEIDENTIFIER", ftGuid},
    {"CHAR,VARCHAR,VARCHAR2,TEXT,DATETEXT,NCHAR,NVARCHAR,NVARCHAR2,NTEXT,BLOB_TEXT", ftWideString},
    {"CLOB,MEMO", ftWideMemo},
    {"CURRENCY,MONEY,SMALLMONEY", ftCurrency},
    {"BLOB,RAW,BINARY,VARBINARY", ftBlob},
    {"DATE", ftDate},
    {"TIME", ftTime},
    {"DATETIME,TIMESTAMP", ftDateTime},
    {"BOOLEAN,BOOL", ftBoolean},
    {"GRAPHIC,IMAGE,PICTURE,PHOTO", ftGraphic},
};

/// SQLite's own rules of affinity: what a name contains, and the entry that stands for it.
constexpr std::pair<const char*, const char*> Affinities[] = {
    {"INT", "INT"},   {"CHAR", "TEXT"},  {"TEXT", "TEXT"},  {"CLOB", "TEXT"},
    {"BLOB", "BLOB"}, {"REAL", "FLOAT"}, {"FLOA", "FLOAT"}, {"DOUB", "FLOAT"},
};

/// Empty for a type that stands for any number.
QString AffinityOf(const QString& declaredType)
{
    const QString name = UpperCase(declaredType);
    for (const auto& [part, entry] : Affinities) {
        if (name.contains(QLatin1String(part)))
            return entry;
    }
    return {};
}

/// Empty for a text that is no size; no text at all is 0.
std::optional<int> ReadSize(const QString& text)
{
    bool isNumber = text.isEmpty();
    const int size = isNumber ? 0 : text.toInt(&isNumber);
    return isNumber && size >= 0 ? std::optional(size) : std::nullopt;
}

} // namespace

void TDLTypeMappings::AddTypeMapping(const QString& declaredType, TFieldType dataType)
{
    Assert(!FindDeclaredType(declaredType), "Type already mapped: " + declaredType);
    FItems.append({UpperCase(declaredType), dataType});
}

const TDLTypeMapping* TDLTypeMappings::FindDeclaredType(const QString& declaredType) const
{
    for (const TDLTypeMapping& mapping : FItems) {
        if (SameText(mapping.DeclaredType, declaredType))
            return &mapping;
    }
    return nullptr;
}

const TDLTypeMapping* TDLTypeMappings::FindDataType(TFieldType dataType) const
{
    for (const TDLTypeMapping& mapping : FItems) {
        if (mapping.DataType == dataType)
            return &mapping;
    }
    return nullptr;
}

QStringList TDLTypeMappings::GetDeclaredTypes() const
{
    QStringList names;
    for (const TDLTypeMapping& mapping : FItems)
        names.append(mapping.DeclaredType);
    return names;
}

TDataTypes TDLTypeMappings::GetDataTypes() const
{
    TDataTypes types;
    for (const TDLTypeMapping& mapping : FItems)
        types = types + TDataTypes{mapping.DataType};
    return types;
}

bool TDLTypeMappings::SupportsDataType(TFieldType dataType) const
{
    return FindDataType(dataType) || (dataType == ftMemo && FindDataType(ftString)) ||
           (dataType == ftWideMemo && FindDataType(ftWideString));
}

QString TDLTypeMappings::DefaultDataTypeToSQLStr(TFieldType dataType)
{
    switch (dataType) {
    case ftBoolean: return "BOOLEAN";
    case ftFloat: return "FLOAT";
    case ftCurrency: return "CURRENCY";
    case ftDate: return "DATE";
    case ftTime: return "TIME";
    case ftDateTime: return "DATETIME";
    case ftBlob: return "BLOB";
    case ftGraphic: return "GRAPHIC";
    case ftGuid: return "GUID";
    default: return IntegerTypes.Contains(dataType) ? "INTEGER" : "CHAR";
    }
}

QString TDLTypeMappings::DataTypeToSQLStr(TFieldType dataType, int size, int precision) const
{
    QString name = DefaultDataTypeToSQLStr(dataType);
    if (!FindDeclaredType(name)) {
        const TDLTypeMapping* mapping = FindDataType(dataType);
        if (!mapping && TextFieldTypes.Contains(dataType))
            mapping = FindDataType(ftString);
        if (!mapping && IntegerTypes.Contains(dataType))
            mapping = FindDataType(ftLargeint);
        name = mapping ? mapping->DeclaredType : "UNKNOWN";
    }
    if (size <= 0)
        return name;
    return precision > 0 ? Format("%s(%d,%d)", name, size, precision) : Format("%s(%d)", name, size);
}

TDeclaredTypeParts TDLTypeMappings::SplitDeclaredType(const QString& declaredType)
{
    const QString text = Trim(declaredType);
    const qsizetype open = text.indexOf(u'(');
    if (open < 0)
        return {text, {}, {}};
    const QString typeName = Trim(text.left(open));
    if (text.indexOf(u')') != text.size() - 1)
        return {typeName, {}, {}};
    const QString numbers = text.sliced(open + 1).chopped(1);
    return {typeName, Trim(numbers.section(u',', 0, 0)), Trim(numbers.section(u',', 1))};
}

const TDLTypeMapping* TDLTypeMappings::FindBestMatch(const QString& typeName) const
{
    if (const TDLTypeMapping* exact = FindDeclaredType(typeName))
        return exact;
    const QString affinity = AffinityOf(typeName);
    return FindDeclaredType(affinity.isEmpty() ? "TEXT" : affinity);
}

TMappedType TDLTypeMappings::SQLStrToDataType(const QString& declaredType) const
{
    const TDeclaredTypeParts parts = SplitDeclaredType(declaredType);
    TMappedType type{parts.TypeName};
    if (const TDLTypeMapping* mapping = FindBestMatch(parts.TypeName))
        type.DataType = mapping->DataType;
    if (const auto size = ReadSize(parts.Size), precision = ReadSize(parts.Precision); size && precision) {
        type.Size = *size;
        type.Precision = *precision;
    }
    if (type.DataType == ftString)
        type.DataType = ftWideString;
    if (type.DataType == ftWideString && type.Size > LongestString) {
        type.DataType = ftWideMemo;
        type.Size = 0;
    }
    if (type.DataType == ftMemo)
        type.DataType = ftWideMemo;
    return type;
}

void AddDefaultTypeMappings(TDLTypeMappings& mappings)
{
    mappings = {};
    for (const auto& [names, dataType] : BuiltInMappings) {
        for (const QString& name : QString(names).split(u','))
            mappings.AddTypeMapping(name, dataType);
    }
}

const TDLTypeMappings& DefaultTypeMappings()
{
    static const TDLTypeMappings defaults = [] {
        TDLTypeMappings mappings;
        AddDefaultTypeMappings(mappings);
        return mappings;
    }();
    return defaults;
}

TStorageClass StorageOfNumericText(const QString& declaredType)
{
    const QString affinity = AffinityOf(declaredType);
    if (declaredType.isEmpty() || affinity == u"TEXT" || affinity == u"BLOB")
        return TStorageClass::Text;
    return affinity == u"FLOAT" ? TStorageClass::Float : TStorageClass::Integer;
}

QString FieldTypeToName(TFieldType dataType)
{
    return FieldTypeName(dataType).sliced(QLatin1String("ft").size());
}

TFieldType NameToFieldType(const QString& name)
{
    for (int type = 0; type < FieldTypeCount; ++type) {
        if (SameText(FieldTypeToName(TFieldType(type)), name))
            return TFieldType(type);
    }
    return ftUnknown;
}
