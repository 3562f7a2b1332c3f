#pragma once

#include "lumbra/dataio/ado/ADODatabase.h"
#include "lumbra/schema/model/BaseMetadata.h"

class TDLTypeMappings;

/// An index of a data source's table. An entry that is an expression has its text, or nothing, for a name.
class TADOIndexInfo : public TBaseIndexInfo {
    Q_OBJECT
    /// It covers only the rows that meet a condition. Not every driver tells.
    PUBLISHED(bool, IsPartial)

public:
    Q_INVOKABLE TADOIndexInfo() = default;

    void CopyProperties(const QObject* source) override;
};

/// A table of a data source, with the types that its columns get in SQLite.
/// TableName has no schema; GetName has, and so tells it from tables of other schemas.
class TADOTableInfo : public TBaseTableInfo {
    Q_OBJECT
    /// Bare; empty where the source has no schemas.
    PUBLISHED(QString, TableSchema)

public:
    Q_INVOKABLE TADOTableInfo() { GetIndexes()->SetItemClass(TClass::Of<TADOIndexInfo>()); }

    QString GetFullTableName() const override;
    QString GetName() const override { return GetFullTableName(); }
    void RefreshSchema(TOdbcThread& connection, const TDLTypeMappings& typeMappings);
};

/// The tables of a data source with their columns and indexes; it has no views.
/// A table survives a refresh while its schema and name exist. Main thread only.
class TADOMetadata : public TBaseMetadata {
    Q_OBJECT
public:
    using TBaseMetadata::TBaseMetadata;

    /// Not owned; needed by every refresh.
    const TDLTypeMappings* TypeMappings = nullptr;

    /// Not owned. Setting another one disconnects the former.
    TADODatabase* GetDatabase() const { return FDatabase; }
    void SetDatabase(TADODatabase* value);
    TADOConnection* GetConnection() const { return FDatabase ? &FDatabase->GetConnection() : nullptr; }
    void Disconnect();

protected:
    void RefreshTables(QStringList& errors) override;

private:
    QPointer<TADODatabase> FDatabase;
};
