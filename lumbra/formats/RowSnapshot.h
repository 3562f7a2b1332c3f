#pragma once

#include "lumbra/formats/RowSource.h"

/// A copy of some rows that outlives their dataset, at little more than the size of their values.
class TRowSnapshot : public IRowSource {
public:
    explicit TRowSnapshot(const IRowSource& source);

    const QList<TExportColumn>& GetColumns() const override { return FColumns; }
    void ForEachRow(const std::function<void(TExportRow)>& visit) const override;

private:
    QList<TExportColumn> FColumns;
    /// Whole rows each, so that growing never copies all of them.
    QList<QByteArray> FBlocks;
};
