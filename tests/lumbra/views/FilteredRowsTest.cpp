// Work with the mouse on rows that leave the filter of the Data tab one after the other.

#include "tests/lumbra/views/DataTabFixture.h"

#include <QScrollBar>

using FilteredRows = TDataTabFixture;

TEST_F(FilteredRows, TicksHitTheRowsThatAUserSawWhenHeBegan)
{
    const std::tuple<const char*, int, QList<int>> cases[] = {{"", 0, {0, 1, 2, 3}},
                                                              {"", 0, {5, 2, 4, 3}},
                                                              {"", 700, {3, 1, 5, 2}},
                                                              {"order by id desc", 2000, {1, 2, 5, 3}}};
    for (const auto& [order, firstOnShow, clickedRows] : cases) {
        SCOPED_TRACE(order);
        Open("create table t(id integer primary key, done boolean default 0);"
             "with recursive n(i) as (select 1 union all select i + 1 from n where i < 3000) "
             "insert into t(id) select i from n");
        Rows().SetFilter("[done] = 0");
        Rows().SetFiltered(true);
        Rows().SetOrderClause(order);
        ProcessEvents();

        const TGridView& view = Grid().GetView();
        view.verticalScrollBar()->setValue(firstOnShow);
        const int top = view.GetRowsOnShow().First;
        QStringList meant;
        for (const int row : clickedRows)
            meant.append(view.model()->index(top + row, Column("id").Index).data().toString());
        for (const int row : clickedRows) {
            const QPoint box =
                view.viewport()->mapTo(&Program.Form(), view.CellRect(top + row, Column("done").Index).center());
            QTest::mousePress(Program.Form().windowHandle(), Qt::LeftButton, {}, box);
            // Longer than the view waits before it loads rows that have changed.
            QTest::qWait(200);
            QTest::mouseRelease(Program.Form().windowHandle(), Qt::LeftButton, {}, box);
            ProcessEvents();
        }
        EXPECT_THAT(Stored("select id from t where done"), testing::UnorderedElementsAreArray(meant));
        Rows().Refresh();
        EXPECT_FALSE(Rows().Locate("id", meant.first().toInt()));
    }
}

TEST_F(FilteredRows, TwoSlowClicksHitTheRowThatTheFirstOneHit)
{
    Open("create table t(id integer primary key, done boolean default 0, note text);"
         "insert into t(id) values (1), (2), (3), (4), (5)");
    Rows().SetFilter("[done] = 0");
    Rows().SetFiltered(true);
    ProcessEvents();
    const auto click = [this](int row, const QString& column) {
        const TGridView& view = Grid().GetView();
        const QPoint cell = view.viewport()->mapTo(&Program.Form(), view.CellRect(row, Column(column).Index).center());
        QTest::mouseClick(Program.Form().windowHandle(), Qt::LeftButton, {}, cell);
        ProcessEvents();
    };

    click(0, "done");
    click(2, "note");
    QTest::qWait(QApplication::doubleClickInterval() + 300);
    click(2, "note");
    EXPECT_EQ(Field("id").GetAsInteger(), 3);
    Rows().Refresh();
    EXPECT_FALSE(Rows().Locate("id", 1));
}
