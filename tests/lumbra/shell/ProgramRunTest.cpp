#include "lumbra/shell/run/ProgramRun.h"
#include "lumbra/core/AppFolders.h"
#include "lumbra/shell/databases/DatabaseOpener.h"
#include "lumbra/shell/databases/Extensions.h"
#include "lumbra/ui/grid/DBGrid.h"
#include "platform/rtl/Format.h"
#include "platform/rtl/Streams.h"
#include "tests/lumbra/shell/ShellFixture.h"
#include "tests/support/files/TestFiles.h"

#include <QElapsedTimer>
#include <QLockFile>

#include <thread>

using testing::ElementsAre;
using testing::HasSubstr;
using testing::IsEmpty;
using testing::SizeIs;
using ProgramRun = TShellFixture;

TEST_F(ProgramRun, TheNextRunFindsDatabasesAndScriptsAgain)
{
    Start();
    Open(MakeFile("gone.db"));
    Open(MakeFile("shop.db"));
    Main->Opener().AttachDatabaseFile(Database(), MakeFile("a]b.db"));
    Databases().SetLayout("shop", "boxes");
    for (const char* table : {"t", "dropped"})
        Settings.GetColumnsCache()->SetColumns("shop", table, {"a"});
    Tab().SetSQL("select 'untitled'");
    Main->OpenRecentSQLScript(nullptr, Folder.Write("named.sql", "select 'named'"));
    Tab().SetSQL("select 'changed'");
    Execute("acNewSQLTab");
    TDialogDriver user({Pressing("Save")});
    ASSERT_TRUE(Close());
    QFile::remove(Folder.Path("gone.db"));
    Start();

    EXPECT_THAT(Aliases(), ElementsAre("shop"));
    EXPECT_THAT(AttachedSchemaNames(Database()), ElementsAre("a]b"));
    EXPECT_EQ(Databases().GetLayout("shop"), "boxes");
    EXPECT_EQ(Settings.GetColumnsCache()->Count(), 1);
    EXPECT_THAT(Scripts(), ElementsAre("select 'untitled'", "select 'changed'"));
}

TEST_F(ProgramRun, DiscardDropsOnlyTheChangesAndClosingATabItsFile)
{
    Start();
    Tab().SetSQL("first draft");
    TDialogDriver user({Pressing("Save"), Pressing("Discard"), Pressing("Cancel"), Pressing("No")});
    ASSERT_TRUE(Close());
    Start();
    Tab().SetSQL("second draft");
    ASSERT_TRUE(Close());
    Settings.GetSQLFiles()->Clear();
    Start();

    Execute("acCloseSQLTab");
    EXPECT_THAT(Scripts(), ElementsAre("first draft"));
    Execute("acCloseSQLTab");
    EXPECT_THAT(Scripts(), IsEmpty());
    EXPECT_THAT(ListUntitledScripts(), IsEmpty());
}

TEST_F(ProgramRun, KeysInUntitledScriptsAreKeptButCannotBeRead)
{
    const QString script =
        "attach 'o.db' as o key 's3cret1'; pragma rekey=s3cret2 ;\nselect 'readable'; pragma key = 's3cret3";
    const auto stored = [] {
        const QStringList files = ListUntitledScripts();
        return files.size() == 1 ? QString::fromUtf8(ReadFileBytes(files.first())) : files.join(u' ');
    };
    Settings.SetAutoSaveFiles(true);
    Start();
    Tab().SetSQL(script);
    for (const bool isFromFormerVersion : {false, true}) {
        if (isFromFormerVersion)
            WriteFileBytes(ListUntitledScripts().first(), script.toUtf8());
        else
            ASSERT_TRUE(Close());
        Start();
        EXPECT_THAT(Scripts(), ElementsAre(script));
        ASSERT_TRUE(Close());
        EXPECT_THAT(stored().toStdString(), HasSubstr("select 'readable'"));
        EXPECT_THAT(stored().toStdString(), testing::Not(HasSubstr("s3cret")));
    }
    Start();
    Tab().SetSQL(script + " 2");
    ASSERT_TRUE(Close());
    Start();
    EXPECT_THAT(Scripts(), ElementsAre(script + " 2"));
}

TEST_F(ProgramRun, AScriptThatCannotBeReadStopsNothing)
{
    Start();
    Open(MakeFile("shop.db"));
    ASSERT_TRUE(Close());
    // Root reads any file, but nobody reads a folder.
    Folder.Write("folder.sql/inside", {});
    Settings.GetSQLFiles()->SetLines({Folder.Path("folder.sql"), Folder.Write("good.sql", "select 1")});
    const THandledFailures failures;
    Start();

    EXPECT_THAT(failures.Messages().join(u'|').toStdString(), HasSubstr("folder.sql"));
    EXPECT_THAT(Scripts(), ElementsAre("select 1"));
    EXPECT_THAT(Aliases(), ElementsAre("shop"));
}

TEST_F(ProgramRun, AScriptThatCannotBeSavedKeepsTheWindowOpen)
{
    Settings.SetAutoSaveFiles(true);
    Start();
    Main->OpenRecentSQLScript(nullptr, Folder.Write("job.sql", "select 1"));
    Tab().SetSQL(QString(5000, u'x'));
    {
        const TFullDisk full(100);
        bool canClose = true;
        EXPECT_THROW(Main->ViewCloseQuery(nullptr, canClose), EStreamError);
        EXPECT_FALSE(canClose);
    }
    EXPECT_EQ(Folder.Read("job.sql"), "select 1");
    EXPECT_TRUE(Close());
    EXPECT_THAT(Folder.Read("job.sql"), SizeIs(5000));
}

TEST_F(ProgramRun, ARunThatRestoredNothingOverwritesNothing)
{
    Start();
    Open(MakeFile("shop.db"));
    Main->OpenRecentSQLScript(nullptr, Folder.Write("job.sql", "select 1"));
    ASSERT_TRUE(Close());
    Main = std::make_unique<TLumbraMainViewModel>(Settings, Views);
    ASSERT_TRUE(Close());
    Start();

    EXPECT_THAT(Aliases(), ElementsAre("shop"));
    EXPECT_THAT(Scripts(), ElementsAre("select 1"));
}

TEST_F(ProgramRun, ADatabaseThatStayedClosedKeepsWhatWasRemembered)
{
    Start();
    const QString file = MakeFile("shop.db");
    Open(file);
    Main->Extensions().LoadExtension({SampleExtensionPath(), "sample_init"}, TExtensionScope::Auto);
    Main->Opener().AttachDatabaseFile(Database(), MakeFile("side.db"));
    Settings.GetColumnsCache()->SetColumns("shop", "t", {"a"});
    ASSERT_TRUE(Close());

    const THandledFailures failures;
    Settings.SetSQLiteLibrary("no-such-library.so");
    Start();
    EXPECT_EQ(Main->GetDriverDescription(), "SQLite library: <none>");
    ASSERT_TRUE(Close());
    Settings.SetSQLiteLibrary("libsqlite3.so.0");
    {
        const TOtherProgram other(file, "begin exclusive;");
        Start();
        ASSERT_TRUE(Close());
    }
    Start();

    EXPECT_THAT(failures.Messages(), SizeIs(2));
    EXPECT_EQ(Database().GetStringValue("select answer() + count(*) from side.t"), "42");
    EXPECT_THAT(Settings.GetColumnsCache()->GetColumns("shop", "t"), ElementsAre("a"));
}

TEST_F(ProgramRun, KeysAreStoredOnlyOnRequestAndAskedForOtherwise)
{
    UseCipherLibrary();
    Start();
    TDialogDriver user({Typing("one"), Typing("two"), Typing("one"), Typing("two")});
    Open(MakeEncryptedFile("vault.db", "one"));
    Main->Opener().AttachDatabaseFile(Database(), MakeEncryptedFile("annex.db", "two"));
    ASSERT_TRUE(Close());
    TDbCacheItem& remembered = *Settings.GetDbCache()->GetItems(0);
    EXPECT_EQ(remembered.EncryptionKey + remembered.GetDbItems()->GetItems(0)->EncryptionKey, "");

    Start();
    Settings.SetRememberEncryptionKeys(true);
    Start();
    EXPECT_EQ(Database().GetStringValue("select a from annex.secret"), "hidden");
}

TEST_F(ProgramRun, ARefusedCommitKeepsWindowAndTransaction)
{
    Start();
    const QString file = MakeFile("shop.db", "create table parent(id integer primary key);"
                                             "create table child(id references parent deferrable initially deferred)");
    Open(file);
    RunSQL("begin; insert into child values (1)");
    TDialogDriver user({Pressing("Commit"), Pressing("Commit")});
    EXPECT_THAT(RaisedMessage([&] { Close(); }).toStdString(), HasSubstr("FOREIGN KEY constraint failed"));

    RunSQL("insert into parent values (1)");
    EXPECT_TRUE(Close());
    EXPECT_THAT(RunShell(file, "select id from child;"), ElementsAre("1"));
}

TEST_F(ProgramRun, AnEditedRowIsStoredOnlyAfterApply)
{
    const std::tuple<const char*, bool, const char*> cases[] = {
        {"Do not apply", true, "old"}, {"Apply", true, "new"}, {"Cancel", false, "old"}};
    for (const auto& [answer, closes, stored] : cases) {
        Start();
        const QString file = MakeFile(QString(answer) + ".db", "create table t(a); insert into t values ('old')");
        Open(file);
        RunSQL("select a from t");
        Tab().Rows().Edit();
        Tab().Rows().FieldByName("a").SetAsString("new");
        TDialogDriver user({Pressing(answer)});

        EXPECT_EQ(Close(), closes) << answer;
        EXPECT_THAT(RunShell(file, "select a from t;"), ElementsAre(stored)) << answer;
    }
}

TEST_F(ProgramRun, AScriptWhoseFileAnotherProgramHasChangedIsKeptBesideIt)
{
    Settings.SetAutoSaveFiles(true);
    Start();
    const QString file = Folder.Write("a.sql", "as opened");
    Main->OpenRecentSQLScript(nullptr, file);
    Tab().SetSQL("ours");
    Folder.Write("a.sql", "theirs, and longer");
    // An end that was refused had kept the text already, and another program has dropped it since.
    Tab().SaveUntitled();
    EXPECT_TRUE(QFile::remove(ListUntitledScripts().value(0)));
    ASSERT_TRUE(Close());
    EXPECT_EQ(Folder.Read("a.sql"), "theirs, and longer");
    Start();
    EXPECT_THAT(Scripts(), testing::IsSupersetOf<QString>({"ours", "theirs, and longer"}));
}

TEST_F(ProgramRun, WhatIsNoScriptIsReplacedOnLeavingOnlyAfterYesAndNeverByAnEndFromOutside)
{
    Settings.SetAutoSaveFiles(true);
    const QStringList files{Folder.Write("customers.csv", "id;name\r\n1;Åsa\r\n"), MakeFile("shop.db"),
                            Folder.Write("zero.sql", QByteArray("select 1\0;", 10)),
                            Folder.Write("half.sql", QByteArray("\xFF\xFE\x00\xD8", 4))};
    for (const QString& file : files) {
        const QByteArray content = ReadFileBytes(file);
        TDialogDriver user({Pressing(Qt::Key_Return), Pressing("Yes")});
        for (const bool isAsked : {true, false}) {
            const QString typed = Format("select '%s', %d", file, int{isAsked});
            Start();
            Main->OpenRecentSQLScript(nullptr, file);
            Tab().SetSQL(typed);
            if (!isAsked)
                Main->ProgramRun().EndUnasked();
            ASSERT_TRUE(Close());
            EXPECT_EQ(ReadFileBytes(file), content);
            Start();
            EXPECT_THAT(Scripts(), testing::Contains(typed));
        }
        EXPECT_THAT(user.Texts().value(0).toStdString(), HasSubstr(file.toStdString()));

        Main->OpenRecentSQLScript(nullptr, file);
        Tab().SetSQL("select 1");
        ASSERT_TRUE(Close());
        EXPECT_THAT(Folder.Read(QFileInfo(file).fileName()).toStdString(), HasSubstr("select 1"));
    }
}

TEST_F(ProgramRun, AnEndFromOutsideAsksNothingKeepsAllTextsAndStoresNothingHalfDone)
{
    Start();
    const QString file = MakeFile("shop.db", "create table t(a); insert into t values ('old')");
    Open(file);
    Tab().SetSQL("select 'untitled'");
    Main->OpenRecentSQLScript(nullptr, Folder.Write("named.sql", "select 'named'"));
    Tab().SetSQL("select 'changed'");
    Main->OpenRecentSQLScript(nullptr, Folder.Write("odd.sql", "select '\xff\xfe\xfd'"));
    Tab().SetSQL("select 'odd'");
    RunSQL("begin; insert into t values ('unfinished')");
    RunSQL("select a from t");
    Tab().Rows().Edit();
    Tab().Rows().FieldByName("a").SetAsString("typed");

    Main->ProgramRun().PrepareUnaskedEnd();
    Main->ProgramRun().EndUnasked();
    ASSERT_TRUE(Close());
    Start();

    EXPECT_THAT(Aliases(), ElementsAre("shop"));
    EXPECT_THAT(Scripts(), testing::IsSupersetOf<QString>({"select 'untitled'", "select 'changed'", "select 'odd'"}));
    EXPECT_EQ(Folder.Read("odd.sql"), "select '\xff\xfe\xfd'");
    EXPECT_THAT(RunShell(file, "select a from t;"), ElementsAre("old"));
}

TEST_F(ProgramRun, ProgramsThatEndTogetherKeepWhatWasTypedInEachOfThem)
{
    Settings.SetAutoSaveFiles(true);
    Start();
    Tab().SetSQL("untitled");
    ASSERT_TRUE(Close());
    const QStringList files{ListUntitledScripts().value(0), Folder.Write("named.sql", "named")};
    for (const QString& file : files) {
        Start();
        Main->OpenRecentSQLScript(nullptr, file);
        Tab().SetSQL("ours in " + file);

        QLockFile turn(GetUserDataFolder() + "Scripts.lock");
        ASSERT_TRUE(turn.lock());
        std::jthread other([&] {
            std::this_thread::sleep_for(std::chrono::milliseconds(200));
            WriteFileBytes(file, "theirs in " + file.toUtf8());
            turn.unlock();
        });
        Main->ProgramRun().EndUnasked();
        other.join();
        ASSERT_TRUE(Close());
        Start();
        EXPECT_THAT(Scripts(), testing::IsSupersetOf<QString>({"ours in " + file, "theirs in " + file}));
    }
}

TEST_F(ProgramRun, AProgramThatHangsInItsTurnLeavesTimeForTypedRowsOfOthers)
{
    Start();
    Open(MakeFile("shop.db", "create table t(a)"));
    RunSQL("select a from t");
    QDir().mkpath(GetUserDataFolder());
    QLockFile turn(GetUserDataFolder() + "Scripts.lock");
    ASSERT_TRUE(turn.lock());
    Main->ProgramRun().PrepareUnaskedEnd();
    EXPECT_GT(Database().GetStringValue("pragma busy_timeout").toInt(), 0);
}

TEST_F(ProgramRun, AnEndFromOutsideStoresTypedRowsOnceIfSQLiteTakesThem)
{
    const std::tuple<void (TDataSet::*)(), const char*, QStringList> cases[] = {
        {&TDataSet::Edit, "b", {"old|typed"}},
        {&TDataSet::Append, "a", {"old|1", "typed|"}},
        {&TDataSet::Append, "b", {"old|1"}},
    };
    int number = 0;
    for (const auto& [begin, field, stored] : cases) {
        const THandledFailures failures;
        Start();
        const QString file = MakeFile(Format("%d.db", ++number), "create table t(a not null, b);"
                                                                 "insert into t values ('old', 1)");
        Open(file);
        RunSQL("select a, b from t");
        (Tab().Rows().*begin)();
        Tab().Rows().FieldByName(field).SetAsString("typed");

        // Where the display server goes first, nothing more is called.
        Main->ProgramRun().PrepareUnaskedEnd();
        EXPECT_EQ(RunShell(file, "select * from t;"), stored);
        Main->ProgramRun().EndUnasked();
        ASSERT_TRUE(Close());
        EXPECT_EQ(RunShell(file, "select * from t;"), stored);
    }
}

TEST_F(ProgramRun, AnEndFromOutsideStoresATextThatIsStillInItsEditor)
{
    Start();
    const QString file = MakeFile("open.db", "create table t(note text, done); insert into t values ('rings', 0)");
    Open(file);
    RunSQL("select note, done from t");
    TDataSource source;
    source.SetDataSet(&Tab().Rows());
    TZentDBGrid grid;
    grid.SetDataSource(&source);
    ShowActive(grid);
    grid.setFocus();
    grid.GetView().SetCurrentColumn(0);
    TypeKeys(grid, "paid");
    const TDialogDriver nobody;
    Main->ProgramRun().PrepareUnaskedEnd();
    EXPECT_THAT(RunShell(file, "select * from t;"), ElementsAre("paid|0"));
}

TEST_F(ProgramRun, AnEndFromOutsideNeitherDisturbsAStatementNorWaitsLongForALockedFile)
{
    Start();
    const QString file = MakeFile("shop.db", "create table t(a); insert into t values ('old')");
    Open(file);
    RunSQL("pragma busy_timeout = 600000; select a from t");
    Tab().Rows().Edit();
    Tab().Rows().FieldByName("a").SetAsString("typed");
    const THandledFailures failures;

    Database().OnProgress = [this](QObject*, bool&) { Main->ProgramRun().PrepareUnaskedEnd(); };
    EXPECT_THROW(
        Database().Execute("with recursive n(i) as (select 1 union all select i + 1 from n) select sum(i) from n"),
        ESQLiteException);
    Database().OnProgress = {};
    EXPECT_THAT(failures.Messages(), IsEmpty());
    {
        const TOtherProgram other(file, "begin immediate;");
        QElapsedTimer clock;
        clock.start();
        Main->ProgramRun().PrepareUnaskedEnd();
        EXPECT_LT(clock.elapsed(), 10'000);
    }
    Main->ProgramRun().EndUnasked();
    EXPECT_THAT(RunShell(file, "select a from t;"), ElementsAre("typed"));
}

TEST_F(ProgramRun, WhatExistsOnlyInMemoryIsLostOnlyAfterAYesOrAnEndFromOutside)
{
    Start();
    const std::function<void()> ends[] = {[this] { Execute("acFileClose"); }, [this] { Execute("acFileCloseAll"); },
                                          [this] { Close(); }};
    for (const auto& end : ends) {
        Execute("acFileNewMemory");
        RunSQL("create table only_here(a)");
        TDialogDriver user({Pressing(Qt::Key_Return), Pressing("Yes")});
        end();
        ASSERT_TRUE(Database().TableExists("only_here"));
        end();
        EXPECT_TRUE(!Main || Aliases().isEmpty());
    }

    const TDialogDriver nobody;
    Start();
    Execute("acFileNewMemory");
    Execute("acFileClose");
    Execute("acFileNewMemory");
    RunSQL("create table only_here(a)");
    Main->ProgramRun().EndUnasked();
    EXPECT_TRUE(Close());
}

TEST_F(ProgramRun, AnEndFromOutsideReplacesAScriptOnlyWhereExitWouldNotAsk)
{
    for (const bool savesByItself : {false, true}) {
        Settings.SetAutoSaveFiles(savesByItself);
        Start();
        Main->OpenRecentSQLScript(nullptr, Folder.Write("named.sql", "select 'named'"));
        Tab().SetSQL("select 'changed'");
        Main->ProgramRun().EndUnasked();
        ASSERT_TRUE(Close());
        EXPECT_EQ(Folder.Read("named.sql").contains("changed"), savesByItself);
        Start();
        EXPECT_THAT(Scripts(), testing::Contains("select 'changed'"));
    }
}
