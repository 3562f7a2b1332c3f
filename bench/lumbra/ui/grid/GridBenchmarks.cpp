// Painting must not depend on how many rows there are.

#include "bench/support/Comparison.h"
#include "lumbra/ui/grid/DBGrid.h"
#include "tests/lumbra/sqlite/Fixtures.h"

#include <QApplication>
#include <QScrollBar>

namespace {

/// A table in a grid that stands at its end, where the number of a row is largest.
class TGridOfRows {
public:
    explicit TGridOfRows(qint64 rows)
        : FDatabase("pragma journal_mode = off; create table t(id integer primary key, n int);" + Numbers(int(rows)) +
                    "insert into t select i, i % 100 from n"),
          FTable(FDatabase, "t")
    {
        FSource.SetDataSet(&FTable);
        FGrid.SetDataSource(&FSource);
        FGrid.resize(1200, 800);
        FGrid.show();
        FTable.Last();
        FGrid.SelectAll();
        QApplication::processEvents();
    }

    /// Goes up from the end by a page at a time, and begins anew at each call.
    void PaintPages()
    {
        constexpr int Pages = 20;
        constexpr int Passes = 10;
        QScrollBar& bar = *FGrid.GetView().verticalScrollBar();
        for (int page = 0; page < Pages * Passes; ++page) {
            bar.setValue(bar.maximum() - page % Pages * bar.pageStep());
            FGrid.repaint();
        }
    }

private:
    TTestDatabase FDatabase;
    TOpenTable FTable;
    TDataSource FSource;
    TZentDBGrid FGrid;
};

} // namespace

int main(int argc, char** argv)
{
    qputenv("QT_QPA_PLATFORM", "offscreen");
    qputenv("QT_LOGGING_RULES", "default.warning=false");
    const QApplication application(argc, argv);
    TGridOfRows large(ScaledSize(100'000'000));
    TGridOfRows small(1000);
    Compare({"grid: paint 200 pages of 100,000,000 rows against those of 1,000", [&] { large.PaintPages(); },
             [&] { small.PaintPages(); }});
}
