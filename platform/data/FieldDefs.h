#pragma once

#include "platform/data/FieldType.h"

#include <QFlags>
#include <QString>

#include <memory>
#include <vector>

class TFields;

enum TFieldAttribute { faHiddenCol = 1, faReadonly = 2, faRequired = 4 };
Q_DECLARE_FLAGS(TFieldAttributes, TFieldAttribute)
Q_DECLARE_OPERATORS_FOR_FLAGS(TFieldAttributes)

/// The description of one column, from which a dataset without fields of its own makes a field.
struct TFieldDef {
    virtual ~TFieldDef() = default;

    bool GetRequired() const { return Attributes.testFlag(faRequired); }
    void SetRequired(bool required) { Attributes.setFlag(faRequired, required); }

    QString Name;
    TFieldType DataType = ftUnknown;
    int Size = 0;
    int Precision = 0;
    TFieldAttributes Attributes;
};

/// The field definitions of one dataset, in order: `for (const auto& def : defs) def->Name`.
/// A dataset that knows more about its columns derives from this and from TFieldDef.
class TFieldDefs {
public:
    TFieldDefs() = default;
    virtual ~TFieldDefs() = default;
    Q_DISABLE_COPY_MOVE(TFieldDefs)

    int GetCount() const { return int(FItems.size()); }
    TFieldDef& operator[](int index) const;
    auto begin() const { return FItems.begin(); }
    auto end() const { return FItems.end(); }
    /// Without regard to case; null when there is none.
    TFieldDef* Find(const QString& name) const;

    TFieldDef& Add(const QString& name, TFieldType dataType, int size = 0, TFieldAttributes attributes = {});
    /// One definition for each field: name, type, size, precision and whether it is required.
    void AddFrom(const TFields& fields);
    void Clear() { FItems.clear(); }

protected:
    virtual std::unique_ptr<TFieldDef> CreateItem() const { return std::make_unique<TFieldDef>(); }

private:
    std::vector<std::unique_ptr<TFieldDef>> FItems;
};
