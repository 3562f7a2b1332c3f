#pragma once

#include "lumbra/dataio/migration/SQLiteToSQLite.h"

/// Copies objects from one open SQLite database into another, each value as it is stored.
/// An object keeps its schema; one that would be written over itself is refused before anything is written.
class TSQLiteToSQLiteDb : public TSQLiteToSQLite {
public:
    TSQLiteToSQLiteOptions& GetOptions() override { return FOptions; }
    TClass DestClass() const override;
    void Execute() override;
    QStringList ListReplaced() const override;

protected:
    void ExecuteSQL(const QString& statement) override;
    TRowSink BeginRows(const TQualifiedName& table, const TPlannedRows& rows, qint64 rowCount) override;
    void MakeVirtualTable(const TPlannedObject& table, const std::function<void()>& make) override;
    void WriteRows(const std::function<void()>& write) override;
    QStringList MissingTriggers(const TPlannedObject& object) override;

private:
    TDLSQLiteDatabase& DestDatabase() const;
    void CheckDistinctFiles(const QList<TPlannedObject>& plan) const;

    TSQLiteToSQLiteOptions FOptions;
    QList<TQualifiedName> FFreshIndexes;
};
