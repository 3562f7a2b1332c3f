#pragma once

#include "platform/data/FieldType.h"

#include <QStringList>

enum class TStorageClass : quint8;

struct TDLTypeMapping {
    QString DeclaredType;
    TFieldType DataType = ftUnknown;

    bool operator==(const TDLTypeMapping&) const = default;
};

/// The parts of a declaration such as "NUMERIC(10,2)", as written.
struct TDeclaredTypeParts {
    QString TypeName;
    QString Size;
    QString Precision;
};

/// What a declaration means for a field.
struct TMappedType {
    QString TypeName;
    /// ftUnknown when the table has no entry for it; never an 8-bit text type.
    TFieldType DataType = ftUnknown;
    int Size = 0;
    int Precision = 0;
};

using TDataTypes = TFieldTypes;

/// The dictionary between declared type names and field types, both ways. A plain value: each connection
/// has its own copy. Names compare without case, and the first entry that matches counts.
class TDLTypeMappings {
public:
    const QList<TDLTypeMapping>& Items() const { return FItems; }
    void SetItems(QList<TDLTypeMapping> items) { FItems = std::move(items); }
    void Assign(const TDLTypeMappings& source) { *this = source; }
    /// The name must be new.
    void AddTypeMapping(const QString& declaredType, TFieldType dataType);

    /// Null when there is none.
    const TDLTypeMapping* FindDeclaredType(const QString& declaredType) const;
    const TDLTypeMapping* FindDataType(TFieldType dataType) const;
    QStringList GetDeclaredTypes() const;
    TDataTypes GetDataTypes() const;
    bool SupportsDataType(TFieldType dataType) const;

    static QString DefaultDataTypeToSQLStr(TFieldType dataType);
    /// "UNKNOWN" when no entry serves the type.
    QString DataTypeToSQLStr(TFieldType dataType, int size = 0, int precision = 0) const;
    /// SQLite takes nearly any text for a type, so this never fails: what is not a size counts as none.
    static TDeclaredTypeParts SplitDeclaredType(const QString& declaredType);
    TMappedType SQLStrToDataType(const QString& declaredType) const;

private:
    const TDLTypeMapping* FindBestMatch(const QString& typeName) const;

    QList<TDLTypeMapping> FItems;
};

/// Replaces the table's entries by the built-in ones.
void AddDefaultTypeMappings(TDLTypeMappings& mappings);
const TDLTypeMappings& DefaultTypeMappings();

/// What SQLite stores for a text that reads like a whole number, in a column of that type: Integer or Float, and so 412
/// for 00412, or Text where it keeps the text.
TStorageClass StorageOfNumericText(const QString& declaredType);

/// "Largeint" for ftLargeint.
QString FieldTypeToName(TFieldType dataType);
/// ftUnknown for a name that no type has.
TFieldType NameToFieldType(const QString& name);
