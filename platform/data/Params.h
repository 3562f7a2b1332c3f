#pragma once

#include "platform/data/FieldType.h"

#include <QVariant>

#include <deque>

class TField;

/// One parameter of a statement. Bound says that somebody gave it a value, be it Null: a parameter
/// that takes its value from a master's field is marked unbound again, so that the next row refills it.
class TParam {
public:
    explicit TParam(QString name = {}) : FName(std::move(name)) {}

    const QString& GetName() const { return FName; }
    TFieldType GetDataType() const { return FDataType; }
    void SetDataType(TFieldType type) { FDataType = type; }
    int GetSize() const { return FSize; }
    void SetSize(int size) { FSize = size; }
    bool GetBound() const { return FBound; }
    void SetBound(bool bound) { FBound = bound; }

    bool IsNull() const { return !FValue.isValid(); }
    const QVariant& GetValue() const { return FValue; }
    /// Binds the value. The type follows from it (see FieldTypeOfValue), except that Null keeps the type.
    void SetValue(const QVariant& value);
    void SetValue(const QVariant& value, TFieldType type);
    /// Null and unbound.
    void Clear();

private:
    QString FName;
    QVariant FValue;
    TFieldType FDataType = ftUnknown;
    int FSize = 0;
    bool FBound = false;
};

/// The parameters of a statement, in order: a plain value. References stay valid while more are added.
class TParams {
public:
    int GetCount() const { return int(FItems.size()); }
    TParam& operator[](int index);
    const TParam& operator[](int index) const;
    auto begin() { return FItems.begin(); }
    auto end() { return FItems.end(); }
    auto begin() const { return FItems.begin(); }
    auto end() const { return FItems.end(); }

    /// Without regard to case; null when there is none.
    TParam* FindParam(const QString& name);
    /// Raises EDatabaseError when there is none.
    TParam& ParamByName(const QString& name);

    TParam& Add(const QString& name = {}) { return FItems.emplace_back(name); }
    void Clear() { FItems.clear(); }
    /// Each parameter takes value, type and bound flag from its namesake in `source`, where it has one.
    void AssignValues(const TParams& source);

private:
    std::deque<TParam> FItems;
};

/// ftLargeint for every whole number, ftWideString for text, ftBlob for bytes …; ftUnknown for Null.
TFieldType FieldTypeOfValue(const QVariant& value);
