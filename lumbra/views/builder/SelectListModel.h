#pragma once

#include "lumbra/views/builder/model/QueryRows.h"
#include "platform/rtl/Method.h"

#include <QAbstractTableModel>

/// The rows of a query as a table, and below them an empty one for what is to be added.
/// Its list owns it. Main thread only.
class TSelectListModel : public QAbstractTableModel {
public:
    enum TColumn {
        Output,
        Expression,
        Aggregate,
        Alias,
        SortType,
        SortOrder,
        Grouping,
        GroupBy,
        CriteriaFor,
        Criteria,
        ColumnCount
    };

    using QAbstractTableModel::QAbstractTableModel;

    /// Gets the rows as the user wants them, and answers with ShowRows. It raises to refuse them.
    TMethodOf<const TQueryRows&> OnEdit;

    void ShowRows(const TQueryRows& rows);
    /// Empty for a column whose cells are typed.
    static QStringList ChoicesOf(int column);

    int rowCount(const QModelIndex& parent = {}) const override { return parent.isValid() ? 0 : int(FRows.size()) + 1; }
    int columnCount(const QModelIndex& parent = {}) const override { return parent.isValid() ? 0 : ColumnCount; }
    QVariant headerData(int section, Qt::Orientation orientation, int role) const override;
    Qt::ItemFlags flags(const QModelIndex& index) const override;
    QVariant data(const QModelIndex& index, int role) const override;
    /// A row goes when its expression is emptied. A refusal goes to the program's exception handler.
    bool setData(const QModelIndex& index, const QVariant& value, int role) override;

private:
    TQueryRows FRows;
};
