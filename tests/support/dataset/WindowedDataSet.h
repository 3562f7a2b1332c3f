#pragma once

#include "lumbra/core/dataset/BufferedData.h"
#include "lumbra/core/dataset/DataSet.h"
#include "tests/support/data/PeopleDataSet.h"

#include <QHash>

/// A dataset over a buffered store whose "database" is a vector, with the fields Id (the key), Name and
/// Photo. It behaves like a table: a row with a Null id gets the next one, and the count is unknown until
/// a load has met the end.
class TWindowedDataSet : public TDLDataSet {
public:
    struct TLoad {
        qint64 Offset;
        qint64 Limit;

        bool operator==(const TLoad&) const = default;
    };

    explicit TWindowedDataSet(qint64 count, qint64 limit = TDLBufferedData::DefaultLimit);
    ~TWindowedDataSet() override { Shutdown(); }

    TField& Id() const { return GetFields()[0]; }
    TField& Name() const { return GetFields()[1]; }
    TField& Photo() const { return GetFields()[2]; }
    TDLBufferedData& Store() const { return static_cast<TDLBufferedData&>(*GetDataSetData()); }

    using TDLDataSet::SetCanModify;
    bool ValidRecordCount() const override { return FEndReached; }
    qint64 GetUnfilteredCount() const override { return TDLDataSet::GetUnfilteredCount() * (FEndReached ? 1 : 2); }
    bool GetServerFilter() const override { return FiltersOnServer; }
    bool RequestFullData(const TField& field) override;

    std::vector<TPerson> Table;
    QHash<qint64, QByteArray> Photos;
    std::vector<TLoad> Loads;
    /// Runs at the start of every load.
    std::function<void()> BeforeLoad;
    /// While not empty, every write fails with this message.
    QString Refusal;
    bool FiltersOnServer = false;
    bool DefersPhotos = false;
    /// New rows go to the end of the table wherever they were inserted, and the dataset is not told.
    bool StoresAtEnd = false;
    bool BulkInserts = false;

protected:
    void InternalOpen() override;
    std::unique_ptr<TDLDataSetData> CreateDataSetData() override;
    std::optional<qint64> WriteRecord(qint64 position) override;
    void EraseRecord(qint64 position) override;
    bool LocatesInsertedRecord() const override { return !BulkInserts; }

private:
    void LoadRecords(qint64 offset, qint64 limit);
    std::vector<TPerson>::iterator FindStoredRow(qint64 likelyPosition);

    qint64 FLimit;
    qint64 FLastId;
    bool FEndReached = false;
};
