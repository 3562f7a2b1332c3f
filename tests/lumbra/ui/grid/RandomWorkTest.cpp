// A user works at random in a grid with a navigator while another program writes to the same table. What changes is
// always what was on show, and a twin of the table says so after each step.
// For a long run: --gtest_filter='*RandomWork*' --gtest_repeat=100. A failure names its seed, and
// --gtest_random_seed repeats it.

#include "lumbra/ui/grid/DBNavigator.h"
#include "tests/lumbra/ui/grid/GridFixture.h"
#include "tests/support/engine/BareEngine.h"

#include <QRandomGenerator>
#include <QSet>
#include <QToolButton>

namespace {

constexpr int RowCount = 400;
constexpr int StepCount = 40;

enum TColumn { KeyColumn, UidColumn, ValueColumn };

/// `uid` never changes, and so says which row is meant.
const QString Script = "create table t(k integer primary key, uid int, v int);" + Numbers(RowCount) +
                       "insert into t select 10 * i, i, i % 3 from n;";

quint32 NextSeed()
{
    static quint32 next = quint32(std::max(GTEST_FLAG_GET(random_seed), 1));
    return next++;
}

class GridRandomWork : public testing::TestWithParam<int> {
protected:
    struct TAction {
        const char* Name;
        void (GridRandomWork::*Run)();
    };

    void Step()
    {
        static constexpr TAction Actions[] = {
            {"type", &GridRandomWork::Type},
            {"type", &GridRandomWork::Type},
            {"type", &GridRandomWork::Type},
            {"scroll", &GridRandomWork::Scroll},
            {"filter", &GridRandomWork::Filter},
            {"delete", &GridRandomWork::DeleteSelected},
            {"foreign write", &GridRandomWork::WriteBehindItsBack},
            {"refresh", &GridRandomWork::Refresh},
        };
        const TAction& action = Actions[Below(std::size(Actions))];
        FHistory.append(action.Name);
        (this->*action.Run)();
        const auto rowsOf = [](const QStringList& rows) { return QSet<QString>(rows.begin(), rows.end()); };
        // A statement that the grid has left open would show the file as it was.
        FDatabase->ResetHandles();
        const QSet<QString> stored = rowsOf(FDatabase.Rows("select * from t"));
        const QSet<QString> expected = rowsOf(FTwin.Run("select * from t"));
        ASSERT_EQ(QSet(stored).subtract(expected).values(), QSet(expected).subtract(stored).values());
    }

    QString Story() const { return Format("seed %d: %s", FSeed, FHistory.join(u", ")); }

    const quint32 FSeed = NextSeed();
    QRandomGenerator FRandom{FSeed};
    TTestDatabase FDatabase{"pragma journal_mode = wal;" + Script};
    TOtherProgram FOther{FDatabase.Path(), "pragma synchronous = off"};
    TBareEngine FTwin{Script};
    TOpenTable FTable{FDatabase, "t"};
    TShownGrid FGrid{FTable};
    TZentDBNavigator FNavigator;

private:
    int Below(qsizetype limit) { return FRandom.bounded(int(limit)); }
    int CurrentRow() const { return FGrid.View.GetCurrentRow(); }
    QString ShownRow(int row) const
    {
        return Format("%s|%s|%s", FGrid.Cell(row, KeyColumn), FGrid.Cell(row, UidColumn), FGrid.Cell(row, ValueColumn));
    }
    bool IsAmongRows(const QString& uid)
    {
        return FTwin.Run(Format("select 1 from t where uid = %s and %s", uid, FCondition)).size() == 1;
    }

    /// Types into the current row, goes on from there as users do, and types again.
    void Type()
    {
        const int page = FGrid.VisibleRowCount();
        const std::pair<int, std::function<void()>> ways[] = {
            {1, [this] { FGrid.Press(Qt::Key_Down); }},
            {-1, [this] { FGrid.Press(Qt::Key_Up); }},
            {page, [this] { FGrid.Press(Qt::Key_PageDown); }},
            {-page, [this] { FGrid.Press(Qt::Key_PageUp); }},
            {1, [this] { FNavigator.GetButton(nbNext).click(); }},
            {-1, [this] { FNavigator.GetButton(nbPrior).click(); }},
        };
        for (int typed = 0; typed < 3 && CurrentRow() >= 0; ++typed) {
            const auto& [distance, goOn] = ways[Below(std::size(ways))];
            const QString row = ShownRow(CurrentRow());
            const int target = std::clamp(CurrentRow() + distance, 0, FGrid.View.RowCount() - 1);
            const QString next = FGrid.Cell(target, UidColumn);
            const bool mayBeginRow = distance == 1 && CurrentRow() == FGrid.View.RowCount() - 1;
            const int column = Below(3) == 0 ? KeyColumn : ValueColumn;
            const QString value = QString::number(column == KeyColumn ? 10 * Below(RowCount) + 1 + Below(9) : Below(3));

            FHistory.append(Format("%s in %s and %d rows on", value, row, distance));
            FGrid.View.SetCurrentColumn(column);
            const THandledFailures failures;
            if (column == KeyColumn) {
                FGrid.Press(Qt::Key_F2);
                FGrid.Press(Qt::Key_A, Qt::ControlModifier);
            }
            FGrid.Type(value);
            goOn();
            // At either end the navigator offers no way on.
            Guard([this] { FTable.CheckBrowseMode(); });
            // The key may be taken, or the other program has changed the cell or deleted the row.
            if (!failures.Messages().isEmpty())
                return FTable.Cancel();
            const char* name = column == KeyColumn ? "k" : "v";
            FTwin.Run(Format("update t set %s = %s where k = %s and %s = %s", name, value, row.section(u'|', 0, 0),
                             name, row.section(u'|', column, column)));
            if (!mayBeginRow && IsAmongRows(next)) {
                EXPECT_EQ(FGrid.Cell(CurrentRow(), UidColumn), next) << "from " << row << " by " << distance;
            }
        }
    }

    void Scroll()
    {
        static constexpr Qt::Key Keys[] = {Qt::Key_Home, Qt::Key_End, Qt::Key_PageDown, Qt::Key_PageUp};
        const Qt::Key key = Keys[Below(std::size(Keys))];
        FGrid.Press(key, key == Qt::Key_Home || key == Qt::Key_End ? Qt::ControlModifier : Qt::NoModifier);
    }

    void Filter()
    {
        const QString value = QStringList{"", "1", "2"}[Below(3)];
        FGrid.Filter(ValueColumn, value);
        FGrid.setFocus();
        FCondition = value.isEmpty() ? "1" : "v = " + value;
    }

    QString MakeForeignChange()
    {
        const int first = Below(RowCount);
        const QString rows = Format("uid between %d and %d", first, first + Below(30));
        // The key of a last row that goes is given out again.
        const QString changes[] = {
            "delete from t where " + rows, "update t set v = (v + 1) % 3 where " + rows,
            Format("delete from t where k = (select max(k) from t); insert into t(uid, v) values (%d, 2)", ++FLastUid)};
        return changes[Below(std::size(changes))];
    }

    void WriteBehindItsBack()
    {
        const QString change = MakeForeignChange();
        FTwin.Run(change);
        FOther.Run(change);
        if (Below(2))
            Refresh();
    }

    void Refresh() { FTable.Refresh(); }

    /// While the question stands, the other program writes. What it has changed is asked about again.
    void DeleteSelected()
    {
        const TGridRange onShow = FGrid.View.GetRowsOnShow();
        if (onShow.IsEmpty())
            return;
        for (int row = 0; row < 4; ++row) {
            const THandledFailures failures;
            FGrid.Click(onShow.First + Below(onShow.Last - onShow.First + 1), UidColumn,
                        row == 0 ? Qt::NoModifier : Qt::ControlModifier);
            if (!failures.Messages().isEmpty())
                return;
        }
        QStringList selected;
        for (const int row : FGrid.GetSelectedRows())
            selected.append(ShownRow(row));

        const QString change = MakeForeignChange();
        FTwin.Run(change);
        QStringList deleted;
        bool asksAgain = false;
        for (const QString& row : selected) {
            const QString uid = row.section(u'|', 1, 1);
            const QString stored = FTwin.Run("select * from t where uid = " + uid).value(0);
            if (stored == row)
                deleted.append(uid);
            else
                asksAgain |= FTwin.Run("select 1 from t where k = " + row.section(u'|', 0, 0)).size() == 1;
        }
        const TDialogDriver::TStep yes = [&](QDialog& question) {
            FOther.Run(change);
            PressButton(question, "Yes");
        };
        const auto press = [&](const TDialogDriver&) { FGrid.Press(Qt::Key_Delete); };
        asksAgain ? press(TDialogDriver({yes, Pressing("No")})) : press(TDialogDriver({yes}));
        FTwin.Run(Format("delete from t where uid in (%s)", deleted.join(u", ")));
    }

    QString FCondition = "1";
    QStringList FHistory;
    int FLastUid = RowCount;
};

} // namespace

TEST_P(GridRandomWork, ChangesWhatWasOnShowAndNothingElse)
{
    FNavigator.SetDataSource(&FGrid.Source);
    for (int step = 0; step < StepCount && !HasFailure(); ++step)
        EXPECT_NO_THROW(Step());
    EXPECT_FALSE(HasFailure()) << Story();
}

INSTANTIATE_TEST_SUITE_P(, GridRandomWork, testing::Range(0, 4));
