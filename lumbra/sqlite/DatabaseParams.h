#pragma once

#include "platform/rtl/Object.h"

class TDLSQLiteDatabase;

/// The settings of a connection's main database that are fixed when the file is created.
/// The connection owns it. Every access runs a pragma; a closed connection reads as 0 and empty.
class TSQLiteDatabaseParams : public TObject {
    Q_OBJECT
    Q_PROPERTY(int AutoVacuum READ GetAutoVacuum WRITE SetAutoVacuum)
    Q_PROPERTY(int PageSize READ GetPageSize WRITE SetPageSize)
    Q_PROPERTY(QString Encoding READ GetEncoding WRITE SetEncoding)
public:
    explicit TSQLiteDatabaseParams(TDLSQLiteDatabase& owner) : FOwner(owner) {}

    int GetAutoVacuum() const { return Read("auto_vacuum").toInt(); }
    void SetAutoVacuum(int value) { Write("auto_vacuum", QString::number(value)); }
    int GetPageSize() const { return Read("page_size").toInt(); }
    void SetPageSize(int value) { Write("page_size", QString::number(value)); }
    QString GetEncoding() const { return Read("encoding"); }
    void SetEncoding(const QString& value) { Write("encoding", value); }

private:
    QString Read(const QString& pragma) const;
    void Write(const QString& pragma, const QString& value);

    TDLSQLiteDatabase& FOwner;
};
