#include "lumbra/dataio/rows/RandomRows.h"

#include "lumbra/core/dataset/MemDataSet.h"
#include "lumbra/dataio/migration/Destination.h"
#include "lumbra/sqlite/Database.h"
#include "lumbra/sqlite/dataset/Query.h"
#include "platform/rtl/Localize.h"
#include "platform/rtl/Variants.h"

#include <QRandomGenerator>
#include <QUuid>

namespace {

constexpr int MostLetters = 10'000;
constexpr qint64 RowsPerProgress = 100;

/// Makes values for fields of any type.
class TRandomValues {
public:
    /// Null for a type that gets none.
    QVariant For(const TField& field)
    {
        switch (field.GetDataType()) {
        case ftString:
        case ftWideString: return Letters(field.GetSize() > 0 ? std::min(field.GetSize(), MostLetters) : 50);
        case ftMemo:
        case ftWideMemo: return Letters(100);
        case ftBlob:
        case ftGraphic: return Letters(MostLetters).toLatin1();
        case ftBoolean: return Below(2) == 1;
        case ftLargeint: return qint64(Below(1'000'000));
        case ftFloat:
        case ftCurrency: return Below(1'000'000) / 100.0;
        case ftDate: return VarFrom(TDateTime(Day()));
        case ftTime: return VarFrom(TDateTime(TimeOfDay()));
        case ftDateTime: return VarFrom(TDateTime(Day() + TimeOfDay()));
        case ftGuid: return QUuid::createUuid().toString();
        default: return {};
        }
    }

private:
    int Below(int limit) { return FGenerator.bounded(limit); }
    double Day() { return FToday - Below(30'000); }
    double TimeOfDay() { return double(Below(SecsPerDay)) / SecsPerDay; }

    QString Letters(int count)
    {
        QString text(count, Qt::Uninitialized);
        for (QChar& letter : text)
            letter = QChar(u'a' + Below(26));
        return text;
    }

    QRandomGenerator FGenerator = QRandomGenerator::securelySeeded();
    double FToday = DateOf(Now());
};

/// Inserts random rows into one table, one at a time.
class TRandomRows {
public:
    TRandomRows(TDLSQLiteDatabase& database, const QString& tableName)
        : FDatabase(database), FTableName(database.QuoteTableName(tableName))
    {
        TDLQuery query;
        query.SetDatabase(&database);
        query.SetSQLText("select * from " + FTableName + " limit 0, 0");
        query.Open();
        for (const TField* field : query.GetFields()) {
            if (field->GetVisible() && field->GetFieldKind() == fkData)
                FRow.GetFieldDefs().Add(field->GetFieldName(), field->GetDataType(), field->GetSize());
        }
        FRow.Open();
        FRow.Append();
    }

    void Insert()
    {
        for (TField* field : FRow.GetFields())
            field->SetAsVariant(FValues.For(*field));
        FDatabase.InsertCurrentRecord(FRow, FTableName, TInsertNulls::Skip);
    }

private:
    TDLSQLiteDatabase& FDatabase;
    QString FTableName;
    /// Its one record is never posted, only filled anew.
    TDLMemDataSet FRow;
    TRandomValues FValues;
};

bool IsHopeless(qint64 failures, qint64 inserted, qint64 wanted)
{
    return failures / 3.0 > wanted || (inserted == 0 && failures >= 100);
}

} // namespace

TRandomRowsResult InsertRandomRows(TDLSQLiteDatabase& database, const QString& tableName, qint64 count,
                                   const std::function<bool(qint64 inserted)>& goOn)
{
    TRandomRows rows(database, tableName);
    TRandomRowsResult result;
    const auto insertAll = [&] {
        for (qint64 failures = 0; result.Count < count && !IsHopeless(failures, result.Count, count);) {
            try {
                rows.Insert();
            } catch (const Exception& failure) {
                // ON CONFLICT ROLLBACK or a full disk: further rows would each be committed by themselves.
                if (!database.GetInTransaction())
                    throw;
                result.LastFailure = failure.Message();
                if (++failures % RowsPerProgress == 0 && !goOn(result.Count))
                    return;
                continue;
            }
            if ((++result.Count % RowsPerProgress == 0 || result.Count == count) && !goOn(result.Count))
                return;
        }
    };
    try {
        const TChangesUnannounced unannounced(database);
        database.RunInSavepoint(insertAll);
    } catch (const ESQLiteException& failure) {
        if (result.Count == 0)
            throw;
        throw Exception(
            Localize("The %d rows generated so far have been rolled back: %s", result.Count, failure.Message()),
            std::current_exception());
    }
    return result;
}
