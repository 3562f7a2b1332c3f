#include "lumbra/shell/databases/DatabaseOpener.h"
#include "lumbra/shell/run/IncomingFiles.h"
#include "tests/lumbra/shell/ShellFixture.h"
#include "tests/support/files/TestFiles.h"

#include <QComboBox>

using testing::Each;
using testing::ElementsAre;
using testing::HasSubstr;
using testing::IsEmpty;
using Opening = TShellFixture;

TEST(Alias, IsTheFirstFreeOneAfterTheFilesName)
{
    const std::tuple<QString, QStringList, QString> cases[] = {
        {"/data/Sales.db3", {"sales", "[Sales(1)]"}, "Sales(2)"},
        {"/data/a.b.db", {}, "a.b"},
        {"/data/.history", {}, ".history"},
        {":MEMORY:", {"memory"}, "memory(1)"},
    };
    for (const auto& [fileName, used, expected] : cases)
        EXPECT_EQ(ProposeAlias(fileName, used), expected);
}

TEST_F(Opening, AFileOpensOnceButEachMemoryDatabaseIsANewOne)
{
    Start();
    const QString first = MakeFile("shop.db"), namesake = MakeFile("other/shop.db");
    Open(first);
    Open(namesake);
    Execute("acFileNewMemory");
    Execute("acFileNewMemory");
    Open(first);

    EXPECT_THAT(Aliases(), ElementsAre("shop", "shop(1)", "memory", "memory(1)"));
    EXPECT_EQ(Database().GetFileName(), first);
    EXPECT_THAT(Settings.GetRecentDatabases()->Lines(), ElementsAre(first, ":memory:", namesake));
}

TEST_F(Opening, ANewDatabaseNeverTakesThePlaceOfAFile)
{
    Start();
    TDialogDriver user({Choosing(Folder.Path("fresh")), Choosing(Folder.Write("taken.db3", "precious"))});
    Execute("acFileNew");
    RunSQL("create table made(a)");
    EXPECT_THAT(RunShell(Folder.Path("fresh.db3"), ".tables"), ElementsAre("made"));
    EXPECT_EQ(Settings.GetValues("LastDatabaseFolder"), Folder.Path());

    EXPECT_RAISES(Execute("acFileNew"), Exception, "File already exists: " + Folder.Path("taken.db3"));
    EXPECT_EQ(Folder.Read("taken.db3"), "precious");
}

TEST_F(Opening, ARecentFileThatIsGoneIsNamed)
{
    Start();
    TDialogDriver user({Pressing("OK")});
    Open(Folder.Path("gone.db"));
    EXPECT_THAT(user.Texts().join(u' ').toStdString(), testing::ContainsRegex("File not found:.*gone.db"));
    EXPECT_THAT(Aliases(), IsEmpty());
}

TEST_F(Opening, ALockedFileIsAFailureAndOpensWhenTheLockIsGone)
{
    UseCipherLibrary();
    Settings.SetDefaultEncryptionKey("not tried");
    Start();
    const QString file = MakeFile("busy.db");
    TDialogDriver noPrompts;
    {
        const TOtherProgram other(file, "begin exclusive;");
        EXPECT_THAT(RaisedMessage([&] { Open(file); }).toStdString(), HasSubstr("locked"));
        EXPECT_THAT(Settings.GetRecentDatabases()->Lines(), IsEmpty());
    }
    Open(file);
    EXPECT_THAT(Aliases(), ElementsAre("busy"));
    EXPECT_NE(Main->GetCurrentMetadata()->FindObject("t"), nullptr);
}

TEST_F(Opening, ALockedFileConnectsWhenItIsSelectedAfterTheLock)
{
    Start();
    Execute("acFileNewMemory");
    const QString file = MakeFile("busy.db");
    const THandledFailures failures;
    TDLSQLiteMetadata* busy = nullptr;
    {
        const TOtherProgram other(file, "begin exclusive;");
        EXPECT_THROW(Open(file), ESQLiteException);
        busy = Databases().GetMetadata(file);
        ASSERT_NE(busy, nullptr);
        Databases().SetCurrentItem(busy);
        ProcessEvents();
        EXPECT_EQ(busy->GetStatus(), dsAccessError);
    }
    Databases().SetCurrentItem(Databases().GetItems(0));
    ProcessEvents();
    Databases().SetCurrentItem(busy);
    ProcessEvents();
    EXPECT_EQ(busy->GetStatus(), dsConnected);
    EXPECT_NE(busy->FindObject("t"), nullptr);
    EXPECT_THAT(failures.Messages(), IsEmpty());
}

TEST_F(Opening, RandomBytesAreAFailureWithoutACipherAndAQuestionWithOne)
{
    const QByteArray bytes = RandomBytes(8192);
    const QString file = Folder.Write("noise.db", bytes);
    Start();
    {
        TDialogDriver noPrompts;
        const QString message = RaisedMessage([&] { Open(file); });
        EXPECT_TRUE(message.startsWith("Could not open file: " + file + ".\nfile is not a database\n"));
        EXPECT_TRUE(message.contains("Options, SQLite library"));
    }
    UseCipherLibrary();
    TDialogDriver user({Typing("a guess"), Pressing("Cancel")});
    Open(file);

    EXPECT_THAT(Aliases(), IsEmpty());
    EXPECT_THAT(Settings.GetRecentDatabases()->Lines(), IsEmpty());
    EXPECT_EQ(Folder.Read("noise.db"), bytes);
}

TEST_F(Opening, KeysAreAskedForUntilOneFitsUnlessTheDefaultKeyDoes)
{
    UseCipherLibrary();
    Settings.SetDefaultEncryptionKey("'usual'");
    Start();
    TDialogDriver user({Typing("wrong"), Typing("x'0102'")});
    Open(MakeEncryptedFile("usual.db", "usual"));
    Open(MakeEncryptedFile("special.db", "\x01\x02"));

    EXPECT_THAT(Aliases(), ElementsAre("usual", "special"));
    EXPECT_EQ(Database().GetStringValue("select a from secret"), "hidden");
    EXPECT_THAT(user.Texts(), Each("File is encrypted or not a database: special.db"));
}

TEST_F(Opening, TheAliasIsAskedForOnceHoweverManyKeysAreTried)
{
    UseCipherLibrary();
    Settings.SetUseDefaultAlias(false);
    Start();
    TDialogDriver user({Typing("mine"), Typing("wrong"), Typing("right"), Pressing("Cancel")});
    Open(MakeEncryptedFile("vault.db", "right"));
    Open(MakeFile("declined.db"));
    EXPECT_THAT(Aliases(), ElementsAre("mine"));
}

TEST_F(Opening, ARenamedAliasKeepsItsLayoutAndColumns)
{
    Start();
    Open(MakeFile("old.db"));
    Databases().SetLayout("old", "boxes");
    Settings.GetColumnsCache()->SetColumns("old", "t", {"a"});
    TDialogDriver user({Typing("new")});
    Execute("acFileRenameAlias");

    EXPECT_EQ(Databases().GetLayout("new"), "boxes");
    EXPECT_THAT(Settings.GetColumnsCache()->GetColumns("new", "t"), ElementsAre("a"));
    EXPECT_TRUE(WaitUntil([&] { return Main->GetDatabaseDescription() == "Database: new"; }));
}

TEST_F(Opening, ADroppedFileGoesWhereItsKindBelongs)
{
    Start();
    TIncomingFiles files(*Main);
    files.OpenCommandLine();
    files.DropFile(MakeFile("first.data"), Qt::ShiftModifier);
    files.DropFile(MakeFile("temp.db"), Qt::ShiftModifier);
    files.DropFile(Folder.Write("job.SQL", "select 1"), {});
    files.DropFile(Folder.Write("notes.txt", "words"), {});

    EXPECT_THAT(Aliases(), ElementsAre("first"));
    EXPECT_THAT(AttachedSchemaNames(Database()), ElementsAre("temp(1)"));
    EXPECT_THAT(Scripts(), ElementsAre("select 1"));
}

TEST_F(Opening, AHandedOverFileWaitsForTheDesignAndTwoFilesOpenNothing)
{
    Start();
    TIncomingFiles files(*Main);
    files.OpenCommandLine();
    files.OpenCommandLineFiles({MakeFile("one.db"), MakeFile("two.db")});
    Main->SetDesignModified(true);
    files.OpenCommandLineFiles({Folder.Path("two.db")});
    ProcessEvents();
    EXPECT_THAT(Aliases(), IsEmpty());

    Main->SetDesignModified(false);
    EXPECT_TRUE(WaitUntil([&] { return Aliases() == QStringList{"two"}; }));
}

TEST_F(Opening, ClosingADatabaseAsksAboutItsTransactionOnly)
{
    Start();
    const QString file = MakeFile("kept.db");
    Open(MakeFile("bystander.db"));
    RunSQL("begin; insert into t values (1)");
    Open(file);
    RunSQL("begin; insert into t values (2)");
    TDialogDriver user({Pressing("Cancel"), Pressing("Commit")});
    Execute("acFileClose");
    EXPECT_THAT(Aliases(), ElementsAre("bystander", "kept"));
    Execute("acFileClose");

    EXPECT_THAT(RunShell(file, "select a from t;"), ElementsAre("2"));
    EXPECT_THAT(Aliases(), ElementsAre("bystander"));
    EXPECT_TRUE(Database().GetInTransaction());
}

TEST_F(Opening, TheUsersTypeMappingsReachOpenDatabasesAndLaterOnes)
{
    Start();
    Open(MakeFile("early.db"));
    int changes = 0;
    Main->OnTypeMappingsChanged = [&](QObject*) { ++changes; };
    Settings.GetTypeMappings()->Add(std::make_unique<TDLTypeMappingExt>(TDLTypeMapping{"FLAG", ftBoolean}));
    Main->SetTypeMappings(Settings.GetTypeMappings());
    Open(MakeFile("late.db"));

    EXPECT_EQ(changes, 1);
    for (const TDLSQLiteMetadata* metadata : Databases())
        EXPECT_EQ(metadata->GetDatabase()->SQLStrToDataType("FLAG").DataType, ftBoolean);
}

TEST_F(Opening, AFileIsAttachedAndDetachedWhateverItIsCalled)
{
    Start();
    Execute("acFileNewMemory");
    const auto pickFirst = [](QDialog& dialog) {
        dialog.findChild<QComboBox*>()->setCurrentIndex(0);
        PressButton(dialog, "OK");
    };
    TDialogDriver user(
        {Choosing(MakeFile("it's [odd].db")), pickFirst, pickFirst, Pressing("No"), pickFirst, Pressing("Yes")});
    Execute("acFileAttach");
    EXPECT_THAT(AttachedSchemaNames(Database()), ElementsAre("it's [odd]"));
    Execute("acFileDetach");
    EXPECT_THAT(AttachedSchemaNames(Database()), IsEmpty());

    RunSQL("attach ':memory:' as scratch; create table scratch.only_here(a)");
    Execute("acFileDetach");
    EXPECT_THAT(AttachedSchemaNames(Database()), ElementsAre("scratch"));
    Execute("acFileDetach");
    EXPECT_THAT(AttachedSchemaNames(Database()), IsEmpty());
}
