#pragma once

// The least that a source of rows must offer to be copied into a table, where it is no TDataSet.

#include "platform/data/FieldType.h"

#include <QVariant>

class IZentColumn {
public:
    virtual ~IZentColumn() = default;
    virtual TFieldType GetDataType() const = 0;
    virtual QString GetFieldName() const = 0;
    virtual int GetSize() const = 0;
    virtual int GetPrecision() const = 0;
    virtual bool GetRequired() const = 0;
};

class IZentField : public IZentColumn {
public:
    /// In the current row.
    virtual QVariant GetAsVariant() const = 0;
};

/// Rows that are read once, from the first to the last. The dataset owns its fields.
class IZentDataSet {
public:
    virtual ~IZentDataSet() = default;
    /// Null when there is no such field, by name or by index.
    virtual IZentField* FieldByName(const QString& name) = 0;
    virtual IZentField* GetFields(int index) = 0;
    virtual int GetFieldCount() const = 0;
    virtual void First() = 0;
    virtual void Next() = 0;
    virtual bool Bof() const = 0;
    virtual bool Eof() const = 0;
};
