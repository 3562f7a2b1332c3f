#pragma once

#include "lumbra/shell/tools/repair/TableCopy.h"

/// Builds a new file from all that can be read of a damaged one: its settings, its schema in the stored order, its
/// rows and its counters. What cannot be copied goes into the log, and so does what SQLite finds wrong with either file
/// afterwards. When the new file itself fails, or the old one's schema cannot be read, it raises and leaves no file
/// behind.
class TDatabaseCopy {
public:
    TDatabaseCopy(TRawFile& source, const QString& destFileName, const TRawFileOptions& options, TRepairLog& log);

    void Run(bool preserveRowID);

private:
    struct TSchemaRow {
        QByteArray Type, Name, TableName, SQL;
        bool IsVirtual;
    };

    void ReadSchema();
    void CreateDestination();
    void CopySchemaAndData(bool preserveRowID);
    void CopyObject(const TSchemaRow& object, bool preserveRowID);
    void AddVirtualTable(const TSchemaRow& table);
    void CopyCounters();
    void MendVirtualTables();
    void CheckForHiddenRows();
    void CheckIntegrity();
    /// Logs as a loss what the new file refuses of one object.
    void Attempt(const QString& what, const std::function<void()>& step);
    void LogNotCopied(const QString& what, const Exception& failure);

    TRawFile& FSource;
    QString FDestFileName;
    const TRawFileOptions& FOptions;
    TRepairLog& FLog;
    std::optional<TRawFile> FDestination;
    QList<TSchemaRow> FSchema;
    QByteArrayList FDamagedTables;
};
