#include "tests/lumbra/shell/ShellFixture.h"

#include "lumbra/schema/design/DesignChange.h"
#include "lumbra/shell/ShellServices.h"

#include <list>

/// Notes what it is asked to copy.
class TRecordingCopier : public TObject, public IObjectCopier {
    Q_OBJECT
    Q_INTERFACES(IObjectCopier)
public:
    void CopyObjects(const QList<QObject*>& objects, TDLSQLiteMetadata&, TDLSQLiteMetadata& target) override
    {
        for (QObject* object : objects)
            Requests.append(GetSchemaObject(object)->GetName() + " to " + target.GetAliasName());
    }

    QStringList Requests;
};

namespace {

class ObjectCommands : public TShellFixture {
protected:
    void StartWith(const QString& script)
    {
        Start();
        Open(File = MakeFile("a.db", script));
    }

    void Select(const QStringList& names)
    {
        Selection.Clear();
        for (const QString& name : names) {
            QObject* object = Main->GetCurrentMetadata()->FindObject(name);
            Selection.Add(object);
            Ends.emplace_back().Watch(object, [this, object] { Selection.Remove(object); });
        }
        Databases().SetCurrentItem(Selection.GetItem(0));
        Main->SetSelection(&Selection);
        Main->RequestEnableActions();
    }

    /// Answers the text of the one dialog.
    QString Run(const QString& action, const TDialogDriver::TStep& step)
    {
        TDialogDriver user({step});
        Execute(action);
        return user.Texts().value(0).trimmed();
    }

    QStringList Names() { return RunShell(File, "select name from sqlite_master order by 1;"); }

    QString File;
    TZentObjectListBase Selection{TOwnership::RefersOnly};
    /// As in the tree, an object that ends leaves the selection.
    std::list<TEndWatch> Ends;
};

TEST_F(ObjectCommands, RenamesToAnyOneNameAndSelectsTheResult)
{
    StartWith("create table orders(a); create table _LUMBRA_temp_table_0(a)");
    Select({"orders"});
    for (const QString name : {"Orders", "my.table", "a]b"}) {
        Run("acRenameTable", Typing(name));
        EXPECT_THAT(Names(), testing::UnorderedElementsAre(name, QString("_LUMBRA_temp_table_0")));
        EXPECT_EQ(Main->GetCurrentObject(), Main->GetCurrentMetadata()->FindObject(QuoteName(name)));
    }
}

TEST_F(ObjectCommands, ATableKeepsItsNameWhereOthersWouldLoseIt)
{
    if (!IsCipherDriverOld())
        GTEST_SKIP() << "This system has no SQLCipher with the old ALTER TABLE";
    UseCipherLibrary();
    StartWith(R"(create table viewed(a); create view v as select a from viewed;
                 create table parent(a primary key); create table kid(f references parent);
                 create table written(a); create table o(x);
                 create trigger g after insert on o begin insert into written values (1); end)");
    RunSQL("pragma foreign_keys = off");
    const QStringList before = Names();
    for (const char* table : {"viewed", "parent", "written"}) {
        Select({table});
        EXPECT_THROW(Run("acRenameTable", Typing("u")), EDesignRefused) << table;
        EXPECT_EQ(Names(), before);
    }
}

TEST_F(ObjectCommands, EmptiesTheSelectedTableAndNotATemporaryNamesake)
{
    StartWith("create table t(a); insert into t values (1)");
    RunSQL("create temp table t(a); insert into temp.t values (2)");
    Select({"main.t"});

    EXPECT_EQ(Run("acEmptyTable", Pressing("No")), "Delete all records in table t?");
    EXPECT_EQ(RunShell(File, "select count(*) from t;"), QStringList{"1"});
    Run("acEmptyTable", Pressing("Yes"));
    EXPECT_EQ(RunShell(File, "select count(*) from t;"), QStringList{"0"});
    EXPECT_EQ(Database().GetStringValue("select a from temp.t"), "2");
    EXPECT_EQ(Run("acReindexTable", Pressing("OK")), "Reindex completed OK");
}

TEST_F(ObjectCommands, DeletesChildrenBeforeParentsAndSkipsShadowTablesThatAreGone)
{
    StartWith(R"(create table child(p references parent, self references child); create table kept(a);
                 create table parent(id integer primary key); insert into parent values (1);
                 insert into child values (1, null); create view v as select * from child;
                 create virtual table f using fts5(a))");
    Select({"child", "f_data", "f", "v", "parent"});

    EXPECT_EQ(Run("acDeleteItem_Menu", Pressing(Qt::Key_Return)), "Delete selected objects?");
    EXPECT_GT(Names().size(), 1);
    Run("acDeleteItem_Menu", Pressing("Yes"));
    EXPECT_EQ(Names(), QStringList{"kept"});
}

TEST_F(ObjectCommands, ARefusedDeleteLeavesTheOpenTransactionAsItWas)
{
    StartWith("create table a(x references b); create table b(x references a); create view v as select 1");
    RunSQL("begin; create table earlier(a)");
    Select({"a", "b", "v"});

    EXPECT_RAISES(Run("acDeleteItem_Menu", Pressing("Yes")), Exception, "Could not delete all the selected objects.");
    EXPECT_EQ(Database().GetSavepointCount(), 0);
    Execute("acCommit");
    EXPECT_EQ(Names(), QStringList({"a", "b", "earlier", "v"}));
}

TEST_F(ObjectCommands, PastesWhatIsLeftOfTheCopiedObjectsIntoTheCurrentDatabase)
{
    TRecordingCopier copier;
    Services.push_back(RegisterService<TRecordingCopier, IObjectCopier>(&copier));
    StartWith("create table t(a); create table gone(a); create view v as select 1");
    Select({"v", "gone", "t"});
    Execute("acCopyItem");
    RunSQL("drop table gone");
    Open(MakeFile("b.db"));

    EXPECT_EQ(Run("acPasteItem", Pressing("Yes")), "Copy selected objects from [a] to [b]?");
    EXPECT_EQ(copier.Requests, QStringList({"v to b", "t to b"}));
}

TEST_F(ObjectCommands, SavepointsMayHaveAnyName)
{
    StartWith("create table t(a)");
    Run("acSavepoint", Typing("a b"));
    RunSQL("insert into t values (1)");
    Run("acRollbackToSavepoint", Pressing("OK"));
    RunSQL("insert into t values (2)");
    Run("acReleaseSavepoint", Pressing("OK"));

    EXPECT_EQ(RunShell(File, "select a from t;"), QStringList{"2"});
}

} // namespace

#include "ObjectCommandsTest.moc"
