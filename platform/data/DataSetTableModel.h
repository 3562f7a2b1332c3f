#pragma once

#include "platform/data/DataLink.h"

#include <QAbstractTableModel>
#include <QTimer>

#include <list>

/// Shows the visible fields of a data source's dataset in an item view, and edits them.
/// It holds a few pages of rows, whatever the dataset's size, and reading never moves the cursor. Writing
/// moves it to that row and begins an edit; submit posts and revert cancels. A failure goes to the
/// program's exception handler, and a refused row stays in editing. A row's number means the record on show there,
/// wherever that stands in the dataset by now.
class TDataSetTableModel : public QAbstractTableModel {
    Q_OBJECT
public:
    /// Each answers a bool.
    enum TRole { IsNullRole = Qt::UserRole, IsFetchedRole, IsSuspiciousRole };

    static constexpr int PageSize = 128;
    static constexpr int MaxPages = 8;

    explicit TDataSetTableModel(QObject* parent = nullptr);
    ~TDataSetTableModel() override;

    /// The handler runs a read that took too long for painting, or leaves it, and is then asked again.
    TMethodOf<const std::function<void()>&> OnLongRead = [](const std::function<void()>& read) { read(); };

    TDataSource* GetDataSource() const;
    void SetDataSource(TDataSource* dataSource);
    /// Null for a column that does not exist.
    TField* GetField(int column) const { return FColumns.value(column); }
    /// The record shown in a row, valid until the next call; null when it cannot be read now.
    const TRecordBuffer* GetRecord(int row) const;

    /// Of the record shown in a row; empty when that cannot be read now, or is being inserted.
    TBookmark GetBookmark(int row) const;
    /// Shows the records in these rows to `visit`, as far as they exist, without one that is being inserted; one that
    /// is being edited as it was before. Those on show come from their pages, and no page is given up for the others.
    /// Raises when rows cannot be read.
    void VisitRecords(int first, int count, const std::function<void(const TRecordBuffer&)>& visit) const;
    /// Of the same records.
    QList<TBookmark> GetBookmarks(int first, int count) const;
    /// Ends an edit elsewhere and moves the cursor to the record shown in a row, which may have another number
    /// afterwards. False when the row shows none; raises EBookmarkError when the record is gone.
    bool GoToRow(int row);

    int rowCount(const QModelIndex& parent = {}) const override;
    int columnCount(const QModelIndex& parent = {}) const override;
    QVariant headerData(int section, Qt::Orientation orientation, int role) const override;
    Qt::ItemFlags flags(const QModelIndex& index) const override;
    /// Display and edit role answer texts.
    QVariant data(const QModelIndex& index, int role) const override;
    bool setData(const QModelIndex& index, const QVariant& value, int role) override;
    /// Begins inserting one row, so `count` must be 1.
    bool insertRows(int row, int count, const QModelIndex& parent = {}) override;
    bool removeRows(int row, int count, const QModelIndex& parent = {}) override;
    bool submit() override;
    void revert() override;

Q_SIGNALS:
    /// The dataset's cursor stands on this row now; -1 where the user has chosen none.
    void CurrentRowChanged(int row);

private:
    class TLink;
    struct TPage {
        bool Covers(qint64 index) const { return index >= First && index < First + Size; }
        /// Null behind the last record.
        const TRecordBuffer* Find(qint64 index) const;

        qint64 First;
        int Size;
        TRecordPage Records;
    };

    TDataSet* GetOpenDataSet() const;
    int CountRows() const;
    const TPage* FindCachedPage(qint64 index) const;
    const TPage* FindPage(TDataSet& dataSet, qint64 index) const;
    const TPage* ReadPageAround(TDataSet& dataSet, qint64 index) const;
    void ReadLongPage();
    TPage PageAround(const TDataSet& dataSet, qint64 index) const;
    QVariant GetCellData(const QModelIndex& index, int role) const;
    void GoToRecord(const TBookmark& bookmark);
    void DeleteRecords(const QList<TBookmark>& bookmarks);
    void DropCutPage();
    void DropPages();
    void DataEvent(TDataEvent event);
    void UpdateColumns();
    void UpdateRowCount();
    void UpdateRows();
    void RowsChanged(int first, int last);
    void UpdateCurrentRow();

    std::unique_ptr<TLink> FLink;
    QList<QPointer<TField>> FColumns;
    int FRowCount = 0;
    int FCurrentRow = -1;
    bool FRemovingRows = false;
    mutable std::list<TPage> FPages;              // the most recently used first
    mutable std::optional<qint64> FLongReadIndex; // its page waits for OnLongRead
    mutable QTimer FUpdateTimer;                  // views must not hear of changes while they are reading
};
