#pragma once

#include "lumbra/sqlite/dataset/Query.h"
#include "lumbra/sqlite/dataset/Table.h"
#include "platform/data/DataSetTableModel.h"
#include "platform/rtl/Format.h"
#include "tests/support/sqlite/TestDatabase.h"

using testing::ElementsAre;
using testing::IsEmpty;

/// The beginning of a SELECT from `n`, whose column `i` runs from 1 to the count.
inline QString Numbers(int count)
{
    return Format("with recursive n(i) as (select 1 union all select i + 1 from n where i < %d) ", count);
}

/// The table t(id, name) with ids from 1 to the count.
inline QString NumberedTable(int count)
{
    return "create table t(id integer primary key, name text);" + Numbers(count) +
           "insert into t select i, 'row ' || i from n;";
}

/// Never ends by itself.
inline const QString EndlessQuery =
    "with recursive n(i) as (select 1 union all select i + 1 from n) select count(*) from n";

struct TOpenTable : TDLTable {
    TOpenTable(TTestDatabase& db, const QString& name)
    {
        SetDatabase(db.Get());
        SetTableName(name);
        Open();
    }
};

struct TTestQuery : TDLQuery {
    TTestQuery(TTestDatabase& db, const QString& sql)
    {
        SetDatabase(db.Get());
        SetSQLText(sql);
    }
};

struct TOpenQuery : TTestQuery {
    TOpenQuery(TTestDatabase& db, const QString& sql) : TTestQuery(db, sql) { Open(); }
};

/// A dataset as a grid sees it.
struct TRowsOnShow {
    explicit TRowsOnShow(TDataSet& dataSet)
    {
        Source.SetDataSet(&dataSet);
        Model.SetDataSource(&Source);
    }

    QString Cell(int row, int column) const { return Model.index(row, column).data().toString(); }
    bool Type(int row, int column, const QString& text)
    {
        return Model.setData(Model.index(row, column), text, Qt::EditRole) && Model.submit();
    }

    TDataSource Source;
    TDataSetTableModel Model;
};

inline QString Text(const TDataSet& dataSet, const QString& field)
{
    return dataSet.FieldByName(field).GetAsString();
}

/// One field of all rows, read with the cursor.
inline QStringList Column(TDataSet& dataSet, const QString& field)
{
    QStringList texts;
    for (dataSet.First(); !dataSet.Eof(); dataSet.Next())
        texts.append(Text(dataSet, field));
    return texts;
}

/// One field of some rows, read as a grid does.
inline QStringList Page(TDLDataSet& rows, qint64 first, int count, const QString& field)
{
    QStringList texts;
    for (const auto& record : rows.ReadPage(first, count))
        texts.append(rows.FieldByName(field).TextIn(*record, TTextForm::Edit));
    return texts;
}

using TFieldValues = QList<std::pair<QString, QVariant>>;

inline void Post(TDataSet& dataSet, const TFieldValues& values)
{
    for (const auto& [field, value] : values)
        dataSet.FieldByName(field).SetAsVariant(value);
    dataSet.Post();
}

inline void EditRow(TDataSet& dataSet, const TFieldValues& values)
{
    dataSet.Edit();
    Post(dataSet, values);
}

inline void AppendRow(TDataSet& dataSet, const TFieldValues& values)
{
    dataSet.Append();
    Post(dataSet, values);
}

/// SQLite's result code of the failure that the body raises; -1 without one.
template <class Body>
int RaisedCode(Body&& body)
{
    try {
        body();
    } catch (const ESQLiteException& failure) {
        return failure.ErrorCode();
    }
    return -1;
}

/// Measures how hard SQLite works, in hundreds of instructions: unlike time, the same on every machine.
class TWorkMeter {
public:
    explicit TWorkMeter(TTestDatabase& db) : FDatabase(*db.Get())
    {
        FDatabase.OnProgress = [this](QObject*, bool&) { ++FTicks; };
    }
    ~TWorkMeter() { FDatabase.OnProgress = nullptr; }

    /// Since it was last asked.
    int Take() { return std::exchange(FTicks, 0); }

private:
    TDLSQLiteDatabase& FDatabase;
    int FTicks = 0;
};
