#pragma once

#include "platform/data/FieldDefs.h"

/// A field's definition with what SQLite says about its column.
struct TSQLiteFieldDef : TFieldDef {
    QString FullSQLType;
    QString SQLType;
    QString DefaultValue;
    QString OriginalFieldName;
};

/// The definitions of a TDLSQLDataSet: every one is a TSQLiteFieldDef.
class TSQLiteFieldDefs : public TFieldDefs {
protected:
    std::unique_ptr<TFieldDef> CreateItem() const override { return std::make_unique<TSQLiteFieldDef>(); }
};
