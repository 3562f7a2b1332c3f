#include "lumbra/views/tree/MetadataAdapter.h"
#include "platform/rtl/Format.h"
#include "tests/support/program/TestProgram.h"

#include <QTest>

namespace {

struct RecordCounts : testing::Test {
    /// The object's text in the tree.
    QString Text(const QString& name) const
    {
        QObject* object = Program.Main().GetCurrentMetadata()->FindObject(name);
        return CheckedCast<ITreeViewAdapter>(Program.Main().GetTreeViewAdapter())->GetText(object);
    }

    bool Reaches(const QString& name, int count) const
    {
        return WaitUntil([&] { return Text(name).endsWith(Format(" (%d)", count)); });
    }

    TTestProgram Program{[](TLumbraSettings& settings) { settings.SetShowRecordCounts(true); }};
    const QString File = Program.OpenNew("create table [order](a); insert into [order] values (1)");
};

} // namespace

TEST_F(RecordCounts, FollowInsertsTransactionsAndOtherPrograms)
{
    EXPECT_TRUE(Reaches("[order]", 1));
    Program.RunSQL("insert into [order] values (2)");
    EXPECT_TRUE(Reaches("[order]", 2));
    Program.RunSQL("begin; insert into [order] values (3)");
    EXPECT_TRUE(Reaches("[order]", 3));
    Program.RunSQL("rollback");
    EXPECT_TRUE(Reaches("[order]", 2));
    const TOtherProgram other(File, "delete from [order];");
    EXPECT_TRUE(Reaches("[order]", 0));
}

TEST_F(RecordCounts, BrokenAndEndlessViewsShowNoneAndSpareTheOthersAndTheTransaction)
{
    const THandledFailures failures;
    Program.RunSQL(
        "create view broken as select abs(-9223372036854775808) a where a; create view last as select 1;"
        "begin; insert into [order] values (2);"
        "create view endless as with recursive c(n) as (select 1 union all select n from c) select n from c");
    EXPECT_TRUE(Reaches("last", 1));
    EXPECT_TRUE(Reaches("[order]", 2));
    EXPECT_EQ(Text("broken") + Text("endless"), "brokenendless");
    EXPECT_TRUE(Program.Main().CurrentDatabase()->GetInTransaction());

    Program.RunSQL("insert into [order] values (3)");
    EXPECT_TRUE(Reaches("[order]", 3));
    EXPECT_EQ(failures.Messages(), QStringList());
}

TEST_F(RecordCounts, LeaveATransactionAloneThatHasNotTouchedTheFile)
{
    Program.RunSQL("begin");
    QTest::qWait(1500);
    EXPECT_TRUE(Program.Main().CurrentDatabase()->IsTransactionUntouched());
    Program.RunSQL("commit");
    EXPECT_TRUE(Reaches("[order]", 1));
}
