#pragma once

#include "lumbra/schema/model/Metadata.h"

/// What the builder knows of a database: names from its schema model, which it doesn't own. It runs no SQL.
/// Without a model it knows nothing. A value; main thread only.
class TZentSQLiteMetadataProvider {
public:
    explicit TZentSQLiteMetadataProvider(const TDLSQLiteMetadata* metadata = nullptr) : FMetadata(metadata) {}

    bool HasMetadata() const { return FMetadata != nullptr; }
    /// Display names, sorted. The tables include the virtual ones, but no system tables.
    QStringList GetTableNames() const;
    QStringList GetViewNames() const;
    /// The shortest name by which a query reaches the object.
    TQualifiedName SourceName(const QString& displayName) const;
    /// Empty when there is no such object.
    QStringList ColumnsOf(const TQualifiedName& name) const;

private:
    TMetadataBaseItem* Find(const QString& schema, const QString& name) const;

    QPointer<const TDLSQLiteMetadata> FMetadata;
};
