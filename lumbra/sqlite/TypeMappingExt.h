#pragma once

#include "lumbra/core/objects/Collections.h"
#include "lumbra/core/objects/JSONSerializer.h"
#include "lumbra/sqlite/TypeMapping.h"

/// One type mapping as the user edits it and the settings store it.
class TDLTypeMappingExt : public TNotifyPropertyChanged, public IAcceptsAnyJSONType {
    Q_OBJECT
    Q_PROPERTY(QString DeclaredType READ GetDeclaredType WRITE SetDeclaredType)
    Q_PROPERTY(FieldTypeEnums::TFieldType DataType READ GetDataType WRITE SetDataType)
    Q_PROPERTY(QString DisplayType READ GetDisplayType WRITE SetDisplayType)
public:
    Q_INVOKABLE TDLTypeMappingExt() = default;
    explicit TDLTypeMappingExt(TDLTypeMapping mapping) : FMapping(std::move(mapping)) {}

    const TDLTypeMapping& GetMapping() const { return FMapping; }
    QString GetDeclaredType() const { return FMapping.DeclaredType; }
    void SetDeclaredType(const QString& value) { ChangeProperty(FMapping.DeclaredType, value, "DeclaredType"); }
    TFieldType GetDataType() const { return FMapping.DataType; }
    void SetDataType(TFieldType value) { ChangeProperty(FMapping.DataType, value, "DataType"); }
    /// The field type by its name without "ft".
    QString GetDisplayType() const { return FieldTypeToName(FMapping.DataType); }
    void SetDisplayType(const QString& value);

private:
    TDLTypeMapping FMapping;
};

/// The user's type mappings: an observable list that owns its items.
/// Start-up registers TDLTypeMappingExt, so that the settings can be read back.
class TDLTypeMappingsExt : public TZentObjectList<TDLTypeMappingExt>, public IAcceptsAnyJSONType {
    Q_OBJECT
public:
    Q_INVOKABLE TDLTypeMappingsExt() = default;

    using TZentObjectList::Sort;
    /// By declared type.
    void Sort();
    void Assign(const TDLTypeMappingsExt& source) { CopyFrom(&source); }
    void Assign(const TDLTypeMappings& source);
    /// Names go as the user wrote them, repeated ones too.
    void AssignTo(TDLTypeMappings& target) const;
};
