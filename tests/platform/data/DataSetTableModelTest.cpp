#include "platform/data/DataSetTableModel.h"
#include "tests/support/Testing.h"
#include "tests/support/data/PeopleDataSet.h"

#include <QAbstractItemModelTester>
#include <QLineEdit>
#include <QTableView>
#include <QTest>

namespace {

/// Makes its rows up, and admits to twice as many as were read until the end was met.
class TEndlessDataSet : public TPeopleDataSet {
public:
    explicit TEndlessDataSet(qint64 size) : FSize(size) {}

    qint64 GetRecordCount() const override { return ValidRecordCount() ? FSize : 2 * FSeen; }
    bool ValidRecordCount() const override { return Counted; }

    bool Counted = false;
    bool Busy = false;
    qint64 Reads = 0;

protected:
    bool GetRecord(TRecordBuffer& buffer, qint64 index) override
    {
        if (Busy)
            throw ELoadRefused("busy");
        ++Reads;
        FSeen = std::max(FSeen, index + 1);
        Counted = Counted || index >= FSize;
        Fill(buffer, {index + 1, "x"});
        return index < FSize;
    }

private:
    qint64 FSize;
    qint64 FSeen = 0;
};

class DataSetTableModel : public testing::Test {
protected:
    DataSetTableModel() { Model.SetDataSource(&Source); }

    void Show(TDataSet& dataSet)
    {
        dataSet.Open();
        Source.SetDataSet(&dataSet);
    }

    QString Cell(int row, int column) const { return Model.index(row, column).data().toString(); }

    TDataSource Source;
    TDataSetTableModel Model;
};

class DataSetInTableView : public DataSetTableModel {
protected:
    DataSetInTableView()
    {
        Show(People);
        View.setModel(&Model);
        View.show();
    }

    void Type(int row, int column, const QString& text, Qt::Key lastKey = Qt::Key_Return)
    {
        View.setCurrentIndex(Model.index(row, column));
        View.edit(View.currentIndex());
        auto* editor = qobject_cast<QLineEdit*>(View.indexWidget(View.currentIndex()));
        ASSERT_NE(editor, nullptr);
        QTest::keyClicks(editor, text);
        QTest::keyClick(editor, lastKey);
        ProcessEvents();
    }

    TPeopleDataSet People{3};
    QTableView View;
    QAbstractItemModelTester Tester{&Model, QAbstractItemModelTester::FailureReportingMode::Fatal};
};

TEST_F(DataSetInTableView, TypingIntoACellWritesThatRow)
{
    Type(1, 1, "Ana");
    EXPECT_EQ(People.People[1], (TPerson{2, "Ana"}));
    EXPECT_EQ(People.GetState(), dsBrowse);
    Type(2, 1, "never", Qt::Key_Escape);
    People.First();
    EXPECT_EQ(Cell(1, 1) + Cell(2, 1), "AnaP3");
}

TEST_F(DataSetInTableView, ARefusedWriteIsReportedAndCanBeTakenBack)
{
    const THandledFailures failures;
    People.Refusal = "disk full";
    Type(1, 1, "Ana");
    EXPECT_EQ(failures.Messages(), QStringList{"disk full"});
    EXPECT_EQ(People.People, MakePeople(3));
    EXPECT_EQ(Cell(1, 1), "Ana");

    EXPECT_FALSE(Model.setData(Model.index(2, 1), "other row", Qt::EditRole));
    Type(1, 1, "", Qt::Key_Escape);
    EXPECT_EQ(Cell(1, 1) + Cell(2, 1), "P2P3");
    EXPECT_EQ(People.GetState(), dsBrowse);
}

TEST_F(DataSetInTableView, ATextThatDoesNotFitIsReported)
{
    const THandledFailures failures;
    Type(0, 0, "one");
    EXPECT_EQ(failures.Messages(), QStringList{"'one' is not a valid value for field 'Id'"});
    EXPECT_EQ(People.People, MakePeople(3));
}

TEST_F(DataSetInTableView, AnEditorThatWasOnlyOpenedLeavesNullAlone)
{
    People.AppendRecord({4});
    Type(3, 1, "");
    EXPECT_EQ(People.People[3].Name, std::nullopt);
    EXPECT_EQ(Model.index(3, 1).data(TDataSetTableModel::IsNullRole), true);
}

TEST_F(DataSetInTableView, ANewRowShowsInItsPlaceBeforeItIsPosted)
{
    ASSERT_TRUE(Model.insertRow(1));
    EXPECT_EQ(Cell(0, 1) + "," + Cell(1, 1) + "," + Cell(2, 1) + "," + Cell(3, 1), "P1,,P2,P3");
    Type(1, 0, "9");
    ASSERT_TRUE(Model.removeRows(2, 2));
    EXPECT_EQ(Model.rowCount(), 2);
    EXPECT_EQ(ColumnOf(People, "Id"), QStringList({"1", "9"}));
}

TEST_F(DataSetInTableView, FollowsTheFieldsThroughHidingReopeningAndClosing)
{
    People.Id().SetVisible(false);
    EXPECT_EQ(Model.headerData(0, Qt::Horizontal, Qt::DisplayRole), "Name");
    EXPECT_EQ(Cell(2, 0), "P3");
    {
        const TControlsDisabled disabled(People);
        People.Close();
        People.People.pop_back();
        People.Open();
        View.grab();
    }
    EXPECT_EQ(QSize(Model.columnCount(), Model.rowCount()), QSize(2, 2));
    People.Close();
    EXPECT_EQ(QSize(Model.columnCount(), Model.rowCount()), QSize(0, 0));
}

TEST_F(DataSetTableModel, KeepsOnlyAFewPagesOfAHundredMillionRows)
{
    constexpr int Size = 100'000'000;
    TEndlessDataSet rows(Size);
    rows.Counted = true;
    Show(rows);
    const auto readsFor = [&](int row) {
        rows.Reads = 0;
        EXPECT_EQ(Cell(row, 0), QString::number(row + 1));
        return rows.Reads;
    };
    EXPECT_EQ(readsFor(Size - 1), TDataSetTableModel::PageSize);
    EXPECT_EQ(readsFor(Size - 2), 0);
    for (int page = 1; page <= TDataSetTableModel::MaxPages; ++page)
        readsFor(page * 1000);
    EXPECT_EQ(readsFor(Size - 1), TDataSetTableModel::PageSize);
    EXPECT_EQ(rows.GetRecNo(), 1);
}

TEST_F(DataSetTableModel, AProvisionalCountGrowsWithReadingAndSettlesAtTheEnd)
{
    TEndlessDataSet rows(1000);
    Show(rows);
    EXPECT_TRUE(WaitUntil([&] {
        Cell(Model.rowCount() - 1, 0);
        return Model.rowCount() == 1000;
    }));
}

TEST_F(DataSetTableModel, RowsThatCannotBeReadNowAreShownLater)
{
    TEndlessDataSet rows(10);
    rows.Counted = true;
    Show(rows);
    rows.Busy = true;
    EXPECT_EQ(Cell(5, 0), "");

    rows.Busy = false;
    bool repainted = false;
    QObject::connect(&Model, &QAbstractItemModel::dataChanged, &rows, [&] { repainted = true; });
    ASSERT_TRUE(WaitUntil([&] { return repainted; }));
    EXPECT_EQ(Cell(5, 0), "6");
}

} // namespace
