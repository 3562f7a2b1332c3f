#include "platform/ui/grid/GridHeader.h"

TGridHeader::TGridHeader(QWidget* grid) : QHeaderView(Qt::Horizontal, grid), FTitles(new QStandardItemModel(this))
{
    setModel(FTitles);
    setDefaultAlignment(Qt::AlignLeft | Qt::AlignVCenter);
    setTextElideMode(Qt::ElideRight);
    setMinimumSectionSize(8);
}

void TGridHeader::SetTitles(const QStringList& titles)
{
    FTitles->setColumnCount(int(titles.size()));
    for (int column = 0; column < titles.size(); ++column)
        FTitles->setHeaderData(column, Qt::Horizontal, titles[column].simplified());
}

void TGridHeader::SetSortMarks(const QList<TSortMark>& marks)
{
    FSortMarks = marks;
    viewport()->update();
}

void TGridHeader::initStyleOptionForIndex(QStyleOptionHeader* option, int logicalIndex) const
{
    QHeaderView::initStyleOptionForIndex(option, logicalIndex);
    const auto mark = std::ranges::find(FSortMarks, logicalIndex, &TSortMark::Column);
    if (mark == FSortMarks.end())
        return;
    // Qt's own header maps the orders this way round.
    option->sortIndicator =
        mark->Order == Qt::AscendingOrder ? QStyleOptionHeader::SortDown : QStyleOptionHeader::SortUp;
}
