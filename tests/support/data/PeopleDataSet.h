#pragma once

#include "platform/data/DataLink.h"

struct TPerson {
    qint64 Id = 0;
    std::optional<QString> Name;

    bool operator==(const TPerson&) const = default;
};

/// Ids from 1, named "P1", "P2" …
std::vector<TPerson> MakePeople(qint64 count);

/// The least that a dataset has to supply, over a vector: the fields Id and Name, and any calculated ones
/// that were added after them. The id is the bookmark.
class TPeopleDataSet : public TDataSet {
public:
    explicit TPeopleDataSet(qint64 count = 0) : People(MakePeople(count)) {}
    ~TPeopleDataSet() override { Shutdown(); }

    TField& Id() const { return FieldByName("Id"); }
    TField& Name() const { return FieldByName("Name"); }
    qint64 GetRecordCount() const override { return std::ssize(People); }
    int CompareBookmarks(const TBookmark& first, const TBookmark& second) const override;
    TDataSource* GetDataSource() const override { return MasterLink.GetDataSource(); }

    std::vector<TPerson> People;
    /// While not empty, every write fails with this message.
    QString Refusal;
    TMasterDataLink MasterLink{*this};

protected:
    void InternalInitFieldDefs() override;
    void InternalClose() override {}
    std::unique_ptr<TRecordBuffer> AllocRecordBuffer() override;
    bool GetRecord(TRecordBuffer& buffer, qint64 index) override;
    std::optional<qint64> FindBookmark(const TBookmark& bookmark) override;
    qint64 InternalPost() override;
    void InternalDelete() override;

    static void Fill(TRecordBuffer& buffer, const TPerson& person);

private:
    void CheckWritable() const;
};

/// The values of one field in all records, read with the cursor, which ends at Eof.
QStringList ColumnOf(TDataSet& dataSet, const QString& fieldName);
