#pragma once

// Reads the catalog of a data source into plain values. It waits for the server: only the connection's thread does it.

#include "lumbra/core/Identifiers.h"
#include "lumbra/dataio/ado/Odbc.h"

struct TADOItem {
    TQualifiedName Name;
    bool IsSystem = false;
};

struct TADOColumnShape {
    QString Name;
    int SQLType = 0;
    qint64 Size = 0;
    std::optional<qint64> Scale;
    bool NotNull = false;
};

struct TADOIndexShape {
    QString Name;
    bool IsUnique = false;
    bool IsPrimary = false;
    /// It covers only the rows that meet a condition. Not every driver tells.
    bool IsPartial = false;
    struct TEntry {
        QString Name;
        bool Descending = false;
    };
    QList<TEntry> Entries;
};

struct TADOTableShape {
    QList<TADOColumnShape> Columns;
    QList<TADOIndexShape> Indexes;
};

/// Of the connection's own database: some drivers list those of others too, but don't know their columns.
/// Without views.
QList<TADOItem> ListADOTables(const TOdbcConnectionRef& connection);
/// Those that the driver itself doesn't tell from full ones, which matters when they are unique.
QList<TQualifiedName> ListPartialIndexes(const TOdbcConnectionRef& connection);
TADOTableShape ReadADOTable(const TOdbcConnectionRef& connection, const TQualifiedName& table);
