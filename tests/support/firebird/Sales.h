#pragma once

#include "tests/support/firebird/TestFirebird.h"

#include <QFileInfo>

/// Gives a database a table of sales, and rows until its file has that many bytes.
inline void FillWithSales(const TTestFirebird& firebird, const QString& path, qint64 size)
{
    const auto database = firebird.Connect(path);
    database->ExecSQL("create table SALE (ID integer, NAME varchar(200), PRICE numeric(15,2), SOLD timestamp, "
                      "INVOICE char(36))");
    while (QFileInfo(path).size() < size)
        database->ExecSQL("execute block as declare N integer = 50000; begin while (N > 0) do begin "
                          "insert into SALE values (:N, 'Calça jeans feminina, cintura alta, lavagem escura, modelo ' "
                          "|| mod(:N, 977), rand() * 300, 'now', uuid_to_char(gen_uuid())); N = N - 1; end end");
}
