#pragma once

#include <QtGlobal>

class TDLSQLiteDatabase;

/// Holds one of a connection's own switches, a SQLITE_DBCONFIG_…, while it lives. It lives on the main thread's stack,
/// within the life of its connection. A library too old for the switch goes on as it always did.
class TConfigScope {
public:
    Q_DISABLE_COPY_MOVE(TConfigScope)
    TConfigScope(TDLSQLiteDatabase& database, int option, bool on);
    ~TConfigScope();

private:
    void Configure(int value, int* result) const;

    TDLSQLiteDatabase& FDatabase;
    int FOption;
    int FFormerValue = 1;
};
