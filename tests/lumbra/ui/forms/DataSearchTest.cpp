#include "lumbra/ui/forms/DataSearch.h"
#include "lumbra/core/dataset/MemDataSet.h"
#include "lumbra/sqlite/dataset/Query.h"
#include "lumbra/sqlite/dataset/Table.h"
#include "tests/support/dialogs/DialogDriver.h"
#include "tests/support/sqlite/TestDatabase.h"

#include <QLocale>
#include <QScopeGuard>
#include <QTest>
#include <QTimer>
#include <QWindow>

namespace {

using enum TSearchResult;

/// Rows in memory that count how often they are read out of turn, as a SQL statement would feel it.
class TCountingTable : public TDLMemDataSet {
public:
    TRecordPage ReadPage(qint64 first, int count) override
    {
        Restarts += first < FNextRow;
        FNextRow = first + count;
        OnRead(this);
        return TDLMemDataSet::ReadPage(first, count);
    }

    int Restarts = 0;
    TNotifyEvent OnRead;

private:
    qint64 FNextRow = 0;
};

class DataSearch : public testing::Test {
protected:
    DataSearch()
    {
        Table.AddField("name", ftWideString);
        Table.AddField("a, b", ftWideString);
        Table.AddField("hidden", ftWideString).SetVisible(false);
        Table.AddField(RowIndexFieldName, ftLargeint).SetFieldKind(fkCalculated);
        Table.Open();
        Options.gsSearchText = "needle";
    }

    void Fill(int rows, const QList<int>& needleRecNos)
    {
        for (int recNo = 1; recNo <= rows; ++recNo)
            Table.AppendRecord({needleRecNos.contains(recNo) ? "a Needle" : "hay", "straw", "secret"});
        Table.First();
    }

    TCountingTable Table;
    TDataSearch Search;
    TSearchOptions& Options = Search.SearchOptions;
};

TEST_F(DataSearch, TestOfOneValue)
{
    enum { Case = 1, Words = 2, Regex = 4 };
    const struct {
        QString Text, Value;
        int Switches;
        bool Matches;
    } cases[] = {
        {"ÜBER", "darüber", 0, true},   {"ÜBER", "darüber", Case, false},  {"art", "the art room", Words, true},
        {"art", "party", Words, false}, {"art", "party art", Words, true}, {"ber", "über", Words, false},
        {"x", "𝒜x", Words, false},      {"a.c", "abc", 0, false},          {"a.c", "abc", Regex, true},
        {"ABC", "abc", Regex, true},    {"A.C", "abc", Regex, false},      {"a+b", "a+b", Regex, true},
        {"irem", "İrem", 0, true},      {"ÇİĞDEM", "Çiğdem", 0, true},     {"ırmak", "IRMAK", 0, true},
        {"irem", "İrem", Case, false}};
    Table.AppendRecord({""});
    for (const auto& each : cases) {
        Table.Edit();
        Table.FieldByName("name").SetAsString(each.Value);
        Options.gsSearchText = each.Text;
        Options.gbSearchCaseSensitive = each.Switches & Case;
        Options.gbSearchWholeWords = each.Switches & Words;
        Options.gbSearchRegex = each.Switches & Regex;
        EXPECT_EQ(Search.Search(Table) == Found, each.Matches) << each.Text << " in " << each.Value;
    }
}

TEST_F(DataSearch, FindsGreekCapitalsWhichHaveNoAccents)
{
    const auto restore = qScopeGuard([] { QLocale::setDefault(QLocale::c()); });
    QLocale::setDefault(QLocale("el_GR"));
    Table.AppendRecord({"ΙΩΑΝΝΟΥ"});
    Options.gsSearchText = "ιωάννου";
    EXPECT_EQ(Search.Search(Table), Found);
    Options.gbSearchCaseSensitive = true;
    EXPECT_EQ(Search.Search(Table), NotFound);
}

TEST_F(DataSearch, FindsANumberAsItsCellShowsItAndAsItIsStored)
{
    const auto restore = qScopeGuard([] { QLocale::setDefault(QLocale::c()); });
    TDLMemDataSet prices;
    TField& price = prices.AddField("price", ftFloat);
    price.SetDisplayFormat("0.00");
    price.SetPrecision(2);
    prices.AddField("note", ftWideString);
    prices.Open();
    prices.AppendRecord({-243.5, "7,5"});
    prices.AppendRecord({0.127, ""});
    prices.AppendRecord({88, ""});
    const struct {
        const char* Locale;
        QStringList Found, NotFound;
    } cases[] = {{"en_US",
                  {"243.50", "-243.5", "-243.50", "3.50", "0.13", "0.127", "88.0", "8.00"},
                  {"243,5", "243.500", "7.5"}},
                 {"pl_PL", {"243,50", "243,5", "243.5", "243.50", "7,5"}, {"7.5", "243 50"}},
                 {"nb_NO", {"-243,50", "−243,50", "-243.5"}, {}},
                 {"ar_EG", {"٢٤٣٫٥٠", "243.5", "٢٤٣٫٥", "243٫5", "-243.50"}, {"٢٤٤"}}};
    for (const auto& [locale, found, notFound] : cases) {
        QLocale::setDefault(QLocale(locale));
        for (const QString& text : found + notFound) {
            Options.gsSearchText = text;
            EXPECT_EQ(Search.Search(prices) == Found, found.contains(text)) << locale << ' ' << text;
        }
        prices.First();
        Options.gsSearchText = price.GetDisplayText();
        EXPECT_EQ(Search.Search(prices), Found) << locale;
    }
}

TEST_F(DataSearch, NextAndPreviousVisitEveryMatchAndStayAtTheEnds)
{
    const QList<int> needles{1, 256, 257, 258, 1100, 1500};
    Fill(1500, needles);
    QList<int> visited{1};
    while (Search.SearchNext(Table) == Found)
        visited << Table.GetRecNo();
    EXPECT_EQ(visited, needles);

    visited = {static_cast<int>(Table.GetRecNo())};
    while (Search.SearchPrev(Table) == Found)
        visited.prepend(Table.GetRecNo());
    EXPECT_EQ(visited, needles);
    EXPECT_EQ(Table.GetRecNo(), 1);
}

TEST_F(DataSearch, WithoutTheCursorItBeginsAtTheEndThatItsDirectionNames)
{
    Fill(10, {1, 10});
    Table.SetRecNo(5);
    Options.gbSearchBackwards = true;
    EXPECT_EQ(Search.Search(Table), Found);
    EXPECT_EQ(Table.GetRecNo(), 10);
    Options.gbSearchBackwards = false;
    EXPECT_EQ(Search.Search(Table), Found);
    EXPECT_EQ(Table.GetRecNo(), 1);
}

TEST_F(DataSearch, BackwardsStartsOverOnlyAFewTimesAndNeverMovesTheCursorMeanwhile)
{
    Fill(8000, {1});
    Table.Last();
    int scrolls = 0;
    Table.AfterScroll = [&](TDataSet*) { ++scrolls; };
    EXPECT_EQ(Search.SearchPrev(Table), Found);
    EXPECT_LE(Table.Restarts, 5);
    EXPECT_EQ(scrolls, 1);
}

TEST_F(DataSearch, SearchesTheChosenFieldsOrAllThatShow)
{
    Fill(3, {});
    const struct {
        QString Text, Fields;
        TSearchResult Result;
    } cases[] = {{"straw", "", Found},
                 {"secret", "", NotFound},
                 {"2", "", NotFound},
                 {"straw", "[name]", NotFound},
                 {"straw", "[name], [a, b]", Found}};
    for (const auto& each : cases) {
        Options.gsSearchText = each.Text;
        Options.gsFieldsText = each.Fields;
        EXPECT_EQ(Search.Search(Table), each.Result) << each.Text << " in " << each.Fields;
    }
    Options.gsFieldsText = "[gone]";
    EXPECT_THROW(Search.Search(Table), EDatabaseError);
}

TEST_F(DataSearch, BadExpressionsAreReportedNotTakenForNoMatch)
{
    Table.AppendRecord({QString(5000, u'a') + "b"});
    Options.gbSearchRegex = true;
    Options.gsSearchText = "(a";
    EXPECT_TRUE(RaisedMessage([&] { Search.Search(Table); }).startsWith("Invalid regular expression: "));
    Options.gsSearchText = "(a+)+$";
    EXPECT_TRUE(RaisedMessage([&] { Search.Search(Table); }).contains("too complex"));
}

TEST_F(DataSearch, DatasetThatClosesDuringProgressEndsTheSearch)
{
    Fill(600, {600});
    Search.OnProgress = [&](qint64, bool&) { Table.Close(); };
    EXPECT_EQ(Search.SearchNext(Table), Cancelled);
}

TEST_F(DataSearch, CommandWarnsWhenNothingIsFoundButNotAfterEscape)
{
    Fill(600, {});
    {
        TDialogDriver user({Pressing("OK")});
        EXPECT_EQ(RunDataSearch(Search, &TDataSearch::SearchNext, Table), NotFound);
        EXPECT_EQ(user.Texts(), QStringList{"Text not found"});
    }
    const TDialogDriver noDialogs;
    QWidget window;
    ShowActive(window);
    Table.OnRead = [](QObject*) { QTest::qSleep(60); };
    QTimer::singleShot(0, &window, [&] { QTest::keyClick(window.windowHandle(), Qt::Key_Escape); });
    EXPECT_EQ(RunDataSearch(Search, &TDataSearch::SearchNext, Table), Cancelled);
    EXPECT_EQ(Table.GetRecNo(), 1);
}

TEST(DataSearchInSQLite, FetchesDeferredBlobsAndPutsTheCursorBackWithoutAMatch)
{
    TTestDatabase db(
        "create table t(id integer primary key, data blob);"
        "with n(i) as (select 1 union all select i + 1 from n where i < 3000) insert into t select i, null from n;"
        "update t set data = cast(hex(zeroblob(100000)) || iif(id = 900, 'hay', 'needle') as blob)"
        " where id in (300, 900, 2800)");
    TDLTable table;
    table.SetTableName("t");
    TDLQuery query;
    query.SetSQLText("select id, data from t order by -id desc");
    for (TDLSQLDataSet* rows : std::initializer_list<TDLSQLDataSet*>{&table, &query}) {
        rows->SetDatabase(db.Get());
        rows->Open();
        ASSERT_FALSE(rows->ReadPage(299, 1).front()->GetFullData(rows->FieldByName("data")));
        TDataSearch search;
        search.SearchOptions.gsSearchText = "needle";
        search.SearchOptions.gbSearchBackwards = true;

        EXPECT_EQ(search.Search(*rows), Found);
        EXPECT_EQ(rows->GetRecNo(), 2800);
        EXPECT_EQ(search.SearchPrev(*rows), Found);
        EXPECT_EQ(rows->GetRecNo(), 300);

        search.SearchOptions.gsSearchText = "nowhere";
        EXPECT_EQ(search.SearchNext(*rows), NotFound);
        EXPECT_EQ(rows->GetRecNo(), 300);
        EXPECT_FALSE(rows->ControlsDisabled());
    }
}

} // namespace
