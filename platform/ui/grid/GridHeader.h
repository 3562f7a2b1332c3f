#pragma once

#include <QHeaderView>
#include <QStandardItemModel>

struct TSortMark {
    int Column = 0;
    Qt::SortOrder Order = Qt::AscendingOrder;
};

/// The titles above a grid's columns, with an arrow for each one that the rows are sorted by. It has a model of
/// its own, without rows: given the grid's, Qt would read the first rows at every repaint. The grid owns it.
class TGridHeader : public QHeaderView {
    Q_OBJECT
public:
    explicit TGridHeader(QWidget* grid);

    /// Columns that stay keep their widths.
    void SetTitles(const QStringList& titles);
    const QList<TSortMark>& GetSortMarks() const { return FSortMarks; }
    void SetSortMarks(const QList<TSortMark>& marks);

protected:
    void initStyleOptionForIndex(QStyleOptionHeader* option, int logicalIndex) const override;

private:
    QStandardItemModel* FTitles;
    QList<TSortMark> FSortMarks;
};
