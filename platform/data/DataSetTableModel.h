#pragma once

#include "platform/data/DataLink.h"

#include <QAbstractTableModel>
#include <QTimer>

#include <list>

/// Shows the visible fields of a data source's dataset in an item view, and edits them.
/// It holds a few pages of rows, whatever the dataset's size, and reading never moves the cursor. Writing
/// moves it to that row and begins an edit; submit posts and revert cancels. A failure goes to the
/// program's exception handler, and a refused row stays in editing.
class TDataSetTableModel : public QAbstractTableModel {
    Q_OBJECT
public:
    /// Each answers a bool.
    enum TRole { IsNullRole = Qt::UserRole, IsFetchedRole, IsSuspiciousRole };

    static constexpr int PageSize = 128;
    static constexpr int MaxPages = 8;

    explicit TDataSetTableModel(QObject* parent = nullptr);
    ~TDataSetTableModel() override;

    TDataSource* GetDataSource() const;
    void SetDataSource(TDataSource* dataSource);
    /// Null for a column that does not exist.
    TField* GetField(int column) const { return FColumns.value(column); }
    /// The record shown in a row, valid until the next call; null when it cannot be read now.
    const TRecordBuffer* GetRecord(int row) const;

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
    /// The dataset's cursor stands on this row now.
    void CurrentRowChanged(int row);

private:
    class TLink;
    struct TPage {
        qint64 First;
        TRecordPage Records;
    };

    TDataSet* GetOpenDataSet() const;
    int CountRows() const;
    const TPage* FindPage(TDataSet& dataSet, qint64 first) const;
    QVariant GetCellData(const QModelIndex& index, int role) const;
    bool GoToRow(int row);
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
    mutable std::list<TPage> FPages; // the most recently used first
    mutable QTimer FUpdateTimer;     // views must not hear of changes while they are reading
};
