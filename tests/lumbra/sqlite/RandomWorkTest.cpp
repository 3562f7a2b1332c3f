// A user works at random on a table of several windows while another program writes to it. A twin of the table
// gets the same changes as plain SQL, and says what must be stored and what must be shown.
// For a long run: --gtest_filter='*RandomWork*' --gtest_repeat=100. A failure names the --gtest_random_seed
// that repeats it.

#include "tests/lumbra/sqlite/Fixtures.h"
#include "tests/support/engine/BareEngine.h"

#include <QRandomGenerator>

namespace {

constexpr int RowCount = 2500;
constexpr int StepCount = 100;
constexpr int PageSize = 20;
constexpr int UidColumn = 0;
constexpr int VColumn = 4;
/// Long enough to be left out when its row is loaded. It tells whose it is.
constexpr char BlobOfRow[] = "cast(printf('%%-300d', %s) as blob)";

struct TTableKind {
    const char* Name;
    /// Besides `uid`, which never changes and so says which row is meant.
    const char* Columns;
    const char* Options;
    const char* OwnOrder;
};

struct TFilterKind {
    const char* Filter;
    TFilterOptions Options;
    const char* Condition;
};

const TTableKind TableKinds[] = {
    {"IntegerKey", "k integer primary key, s text, v int", "", "k"},
    {"HiddenRowId", "k int, s text, v int", "; create index i on t(v, s)", "rowid"},
    {"CompositeKey", "k int, s text, v int, primary key(s, k)", "", "rowid"},
    {"CollatedKey", "k int, s text, v int, primary key(s collate nocase, k)", "without rowid", "s collate nocase, k"},
    {"DescendingKey", "k int, s text, v int, primary key(s desc, k desc)", "without rowid", "s desc, k desc"},
    {"MixedKey", "k int, s text, v int, primary key(s, k desc)", "without rowid", "s, k desc"},
};

const TFilterKind FilterKinds[] = {
    {"", {}, "1"},
    {"([v] <> 1)", {}, "v <> 1"},
    // The dataset has to run this one itself.
    {"([s] = 'b') or ([v] = 2)", foCaseInsensitive, "s = 'b' collate nocase or v = 2"},
};

QString TableScript(const TTableKind& kind)
{
    return Format("create table t(uid int, b, %s) %s; %s insert into t(uid, b, k, s, v) "
                  "select i, %s, 10 * i, char(65 + i %% 5 + i %% 2 * 32), i %% 3 from n;",
                  kind.Columns, kind.Options, Numbers(RowCount), Format(BlobOfRow, "i"));
}

void PrintTo(const TTableKind& kind, std::ostream* stream)
{
    *stream << kind.Name;
}

quint32 NextSeed()
{
    static quint32 next = quint32(std::max(GTEST_FLAG_GET(random_seed), 1));
    return next++;
}

class RandomWork : public testing::TestWithParam<TTableKind> {
protected:
    struct TAction {
        const char* Name;
        void (RandomWork::*Run)();
    };

    void Step()
    {
        static constexpr TAction Actions[] = {
            {"move", &RandomWork::Move},
            {"move", &RandomWork::Move},
            {"locate", &RandomWork::Locate},
            {"bookmark", &RandomWork::ReturnToBookmark},
            {"edit", &RandomWork::Edit},
            {"edit", &RandomWork::Edit},
            {"insert", &RandomWork::Insert},
            {"delete", &RandomWork::Delete},
            {"type in the grid", &RandomWork::TypeInGrid},
            {"type in the grid", &RandomWork::TypeInGrid},
            {"delete in the grid", &RandomWork::DeleteInGrid},
            {"paste", &RandomWork::Paste},
            {"sort", &RandomWork::Sort},
            {"filter", &RandomWork::Filter},
            {"transaction", &RandomWork::BeginOrEndTransaction},
            {"foreign write", &RandomWork::WriteBehindItsBack},
            {"refresh", &RandomWork::Refresh},
        };
        const TAction& action = Actions[Below(std::size(Actions))];
        FHistory.append(action.Name);
        (this->*action.Run)();
    }

    void CheckShown()
    {
        ASSERT_TRUE(FTable.GetActive());
        ASSERT_FALSE(FTable.IsEmpty());
        const int first = Below(RowCount + PageSize);
        const QStringList page = Page(FTable, first, PageSize, "uid");
        // The grid paints, and then shows these rows for as long as the dataset tells it nothing else.
        for (int row = FTopRow; row < FTopRow + PageSize; ++row)
            FGrid.Cell(row, UidColumn);
        if (!FUpToDate)
            return;
        ASSERT_EQ(QStringList{ShownRow()}, Expected("uid, k, s, v", FTable.GetRecordIndex(), 1));
        ASSERT_EQ(page, Expected("uid", first, PageSize)) << "from " << first;
        if (FTable.ValidRecordCount()) {
            ASSERT_EQ(QStringList{QString::number(FTable.GetRecordCount())}, Expected("count(*)", 0, 1));
        }
        if (!FTable.FieldByName("b").IsNull()) {
            ASSERT_EQ(FTable.GetActualValue(FTable.FieldByName("b")).toByteArray().trimmed(), Uid().toUtf8());
        }
    }

    void CheckStoredAndWalk()
    {
        const QString all = "select uid, k, s, v, b is null from t order by uid";
        if (FDatabase->GetInTransaction())
            OnBoth("commit");
        ASSERT_EQ(FDatabase.Shell(all), FTwin.Run(all));
        FTable.Refresh();
        ASSERT_EQ(Column(FTable, "uid"), Expected("uid", 0, -1));
    }

    QString Story() const
    {
        return Format("seed %d, by %s, where %s: %s", FSeed, FOrder, FFilter->Condition, FHistory.join(u", "));
    }

private:
    int Below(qsizetype limit) { return FRandom.bounded(int(limit)); }
    /// Odd, unlike the keys that the table begins with, and never the same twice.
    int NewKey() { return 1000 * Below(RowCount / 100 + 1) + 1 + 2 * FKeyCount++; }
    QString NewText() { return QString("aBcDe").mid(Below(5), 1); }
    QString Uid() const { return Text(FTable, "uid"); }
    QString ShownRow() const
    {
        return Format("%s|%s|%s|%s", Uid(), Text(FTable, "k"), Text(FTable, "s"), Text(FTable, "v"));
    }

    QStringList Expected(const QString& columns, qint64 first, int count)
    {
        return FTwin.Run(Format("select %s from t where %s order by %s limit %d, %d", columns, FFilter->Condition,
                                FOrder, first, count));
    }

    void OnBoth(const QString& sql)
    {
        FDatabase->Execute(sql);
        FTwin.Run(sql);
    }

    /// Only rows that are reached by key take their new place at once; the others stay where they were put.
    void RowMayHaveMoved()
    {
        FUpToDate = FUpToDate && FOrder == GetParam().OwnOrder && GetParam().Name != QByteArray("MixedKey");
    }

    /// A row that was posted stays on show until the rows are loaded anew, but for those of a paste.
    void RowMayHaveLeft(const QString& uid)
    {
        if (!FTable.GetRefreshAfterInsert() || Expected("uid", 0, -1).contains(uid))
            return;
        FUpToDate = false;
        if (Below(2))
            Refresh();
    }

    void Move()
    {
        switch (Below(4)) {
        case 0: return FTable.First();
        case 1: return FTable.Last();
        case 2: return FTable.SetRecNo(Below(RowCount));
        default: FTable.MoveBy(Below(1400) - 700);
        }
    }

    void Locate()
    {
        const int key = 10 * Below(RowCount);
        const bool found = FTable.Locate("k", key);
        if (found) {
            EXPECT_EQ(Text(FTable, "k"), QString::number(key));
        }
        if (FUpToDate) {
            EXPECT_EQ(found, Expected("k", 0, -1).contains(QString::number(key))) << key;
        }
    }

    /// Goes back to the row that was marked last time, and marks another.
    void ReturnToBookmark()
    {
        const auto [bookmark, row] = std::exchange(FMarked, {FTable.GetBookmark(), ShownRow()});
        const bool found = FTable.TryGotoBookmark(bookmark);
        if (found) {
            EXPECT_EQ(Uid(), row.section(u'|', 0, 0));
        } else if (FUpToDate) {
            EXPECT_FALSE(Expected("uid, k, s, v", 0, -1).contains(row)) << row;
        }
    }

    /// Only where another program has changed or deleted the row on show.
    void ExpectRefusal(const QString& message)
    {
        EXPECT_TRUE(message == "Record not found" || message.startsWith("The record has been deleted meanwhile") ||
                    message.startsWith("The record has been changed meanwhile"))
            << message;
        EXPECT_FALSE(FUpToDate);
        FTable.Cancel();
    }

    void Edit()
    {
        const TFieldValues choices = {{"k", NewKey()}, {"s", NewText()}, {"v", Below(3)}};
        const auto [column, value] = choices[Below(choices.size())];
        const QString uid = Uid();
        try {
            FTable.Edit();
            FTable.FieldByName(column).SetAsVariant(value);
            PostOrGoOn();
            EXPECT_THAT(FTwin.Run("select count(*) from t where uid = " + uid), ElementsAre("1"));
            FTwin.Run(Format("update t set %s = '%s' where uid = %s", column, value.toString(), uid));
            RowMayHaveMoved();
            RowMayHaveLeft(uid);
        } catch (const EDatabaseError& failure) {
            ExpectRefusal(failure.Message());
        }
    }

    /// The keys that move on post too, and lead to the row that was on show there.
    void PostOrGoOn()
    {
        static constexpr int Ways[] = {0, 1, -1, PageSize, -PageSize};
        const int distance = Ways[Below(std::size(Ways))];
        if (distance == 0)
            return FTable.Post();
        const qint64 row = FTable.GetRecordIndex();
        const qint64 first = distance > 0 ? row + 1 : std::max<qint64>(row + distance, 0);
        const QStringList way = Page(FTable, first, int(distance > 0 ? distance : row - first), "uid");
        FTable.MoveBy(distance);
        if (FUpToDate && !way.isEmpty()) {
            EXPECT_EQ(Uid(), distance > 0 ? way.last() : way.first());
        }
    }

    void Insert()
    {
        const int uid = ++FLastUid;
        const int key = NewKey();
        const QString text = NewText();
        const int value = Below(3);
        Below(2) ? FTable.Insert() : FTable.Append();
        Post(FTable, {{"uid", uid}, {"k", key}, {"s", text}, {"v", value}});
        FTwin.Run(Format("insert into t(uid, k, s, v) values (%d, %d, '%s', %d)", uid, key, text, value));
        RowMayHaveMoved();
        RowMayHaveLeft(QString::number(uid));
    }

    /// Does something to a row on show, and the same to the twin. It may fail only for a row that has gone.
    void WorkInGrid(const QString& sql, const std::function<bool(int row)>& work)
    {
        const int row = FTopRow + Below(PageSize);
        const QString uid = FGrid.Cell(row, UidColumn);
        if (Below(3) == 0)
            FTopRow = Below(RowCount / 2);
        if (uid.isEmpty())
            return;
        const THandledFailures failures;
        if (work(row)) {
            FTwin.Run(sql + " where uid = " + uid);
            return;
        }
        ASSERT_EQ(failures.Messages().size(), 1);
        ExpectRefusal(failures.Messages().front());
    }

    void TypeInGrid()
    {
        const QString value = QString::number(FRandom.bounded(3, 1'000'000));
        QString uid;
        WorkInGrid("update t set v = " + value, [&](int row) {
            uid = FGrid.Cell(row, UidColumn);
            return FGrid.Type(row, VColumn, value);
        });
        RowMayHaveMoved();
        if (!uid.isEmpty())
            RowMayHaveLeft(uid);
    }

    void DeleteInGrid()
    {
        ForgetReusableBookmark();
        WorkInGrid("delete from t", [&](int row) { return FGrid.Model.removeRow(row); });
    }

    /// SQLite gives the highest row id out again, and a bookmark cannot tell the two rows apart.
    void ForgetReusableBookmark()
    {
        if (GetParam().OwnOrder == QByteArray("rowid"))
            FMarked = {};
    }

    void Paste()
    {
        FTable.SetRefreshAfterInsert(false);
        for (int row = 0; row < 3; ++row)
            Insert();
        FTable.SetRefreshAfterInsert(true);
    }

    void Delete()
    {
        ForgetReusableBookmark();
        const QString uid = Uid();
        try {
            FTable.Delete();
            FTwin.Run("delete from t where uid = " + uid);
        } catch (const EDatabaseError& failure) {
            ExpectRefusal(failure.Message());
        }
    }

    void Sort()
    {
        FTable.SetOrderClause({});
        FTable.SetIndexFieldNames({});
        FOrder = GetParam().OwnOrder;
        if (const int choice = Below(4); choice == 0) {
            FTable.SetIndexFieldNames("v;uid");
            FTable.SetDescFields("v");
            FOrder = "v desc, uid";
        } else if (choice == 1) {
            FOrder = "s, uid desc";
            FTable.SetOrderClause("order by " + FOrder);
        }
    }

    void Filter()
    {
        FFilter = &FilterKinds[Below(std::size(FilterKinds))];
        FTable.SetFiltered(false);
        FTable.SetFilterOptions(FFilter->Options);
        FTable.SetFilter(FFilter->Filter);
        FTable.SetFiltered(true);
        FUpToDate = true;
    }

    void BeginOrEndTransaction()
    {
        if (!FDatabase->GetInTransaction())
            return OnBoth("savepoint work");
        if (Below(3) == 0)
            return OnBoth("commit");
        OnBoth(Below(2) ? "rollback" : "rollback to work");
        // The row ids of the rows that were undone are free again, so nothing may go on pointing at them.
        FMarked = {};
        Refresh();
    }

    void WriteBehindItsBack()
    {
        // Rows near the cursor matter most. The last ones stay, or their row ids would be given out again.
        const int first = std::min(Below(2) ? Uid().toInt() - 20 : Below(RowCount), RowCount - 300);
        const QString rows = Format("uid between %d and %d", first, first + Below(60));
        const int uid = ++FLastUid;
        const QString changes[] = {
            "delete from t where " + rows,
            "update t set v = (v + 1) % 3 where " + rows,
            Format("insert into t(uid, b, k, s, v) values (%d, %s, %d, '%s', 2)", uid,
                   Format(BlobOfRow, QString::number(uid)), NewKey(), NewText()),
        };
        const QString& change = changes[Below(std::size(changes))];
        if (FDatabase->GetInTransaction())
            FDatabase->Execute(change);
        else
            FOther.Run(change);
        FTwin.Run(change);
        FUpToDate = false;
        if (Below(2))
            Refresh();
    }

    void Refresh()
    {
        const QString uid = Uid();
        FTable.Refresh();
        FUpToDate = true;
        // A rollback may have given the row its former key back.
        if (FHistory.back() != u"transaction" && Expected("uid", 0, -1).contains(uid)) {
            EXPECT_EQ(Uid(), uid);
        }
    }

    const quint32 FSeed = NextSeed();
    QRandomGenerator FRandom{FSeed};
    TTestDatabase FDatabase{"pragma journal_mode = wal;" + TableScript(GetParam())};
    TOtherProgram FOther{FDatabase.Path(), "pragma synchronous = off"};
    TBareEngine FTwin{TableScript(GetParam())};
    TOpenTable FTable{FDatabase, "t"};
    TRowsOnShow FGrid{FTable};

    QString FOrder = GetParam().OwnOrder;
    const TFilterKind* FFilter = FilterKinds;
    std::pair<TBookmark, QString> FMarked;
    QStringList FHistory;
    int FTopRow = 0;
    int FLastUid = RowCount;
    int FKeyCount = 0;
    /// The dataset knows of all changes. Even while it does not, a write must hit the row on show or none.
    bool FUpToDate = true;
};

} // namespace

TEST_P(RandomWork, ShowsAndStoresWhatPlainSQLDoes)
{
    const THandledFailures failures;
    for (int step = 0; step < StepCount && !HasFailure(); ++step) {
        EXPECT_NO_THROW(Step(); CheckShown());
    }
    if (!HasFailure())
        CheckStoredAndWalk();
    EXPECT_THAT(failures.Messages(), IsEmpty());
    EXPECT_FALSE(HasFailure()) << Story();
}

INSTANTIATE_TEST_SUITE_P(, RandomWork, testing::ValuesIn(TableKinds));
