#include "lumbra/shell/databases/DatabaseOpener.h"
#include "lumbra/shell/databases/Extensions.h"
#include "tests/lumbra/shell/ShellFixture.h"

using testing::ElementsAre;
using testing::HasSubstr;
using Reconnecting = TShellFixture;

namespace {

TExtensionFile Sample()
{
    return {SampleExtensionPath(), "sample_init"};
}

bool HasSample(const TDLSQLiteMetadata* metadata)
{
    return metadata->GetDatabase()->IsValidSQL("select answer()");
}

} // namespace

TEST_F(Reconnecting, AnotherLibraryKeepsSelectionAndAttachedFilesAndAsksAboutTransactions)
{
    Start();
    const QString file = MakeFile("main.db");
    Open(file);
    Main->Opener().AttachDatabaseFile(Database(), MakeFile("side.db"));
    Open(MakeFile("last.db"));
    Databases().SelectItem("main", "t");
    RunSQL("begin; insert into t values (7)");
    TDialogDriver user({Pressing("Cancel"), Pressing("Commit")});

    UseCipherLibrary();
    EXPECT_EQ(Settings.GetSQLiteLibrary(), "libsqlite3.so.0");
    EXPECT_TRUE(Database().GetInTransaction());
    EXPECT_FALSE(Main->GetSupportsEncryption());

    UseCipherLibrary();
    EXPECT_TRUE(Main->GetSupportsEncryption());
    EXPECT_THAT(RunShell(file, "select a from t;"), ElementsAre("7"));
    EXPECT_EQ(Main->GetCurrentObject(), Databases().FindAlias("main")->FindObject("t"));
    EXPECT_THAT(AttachedSchemaNames(Database()), ElementsAre("side"));
}

TEST_F(Reconnecting, AnUnusableLibraryClosesNothing)
{
    Start();
    Execute("acFileNewMemory");
    RunSQL("create table only_here(a)");
    const THandledFailures failures;
    Settings.SetSQLiteLibrary(SampleExtensionPath());

    EXPECT_THAT(failures.Messages(), ElementsAre(SampleExtensionPath() + " is not a usable SQLite library."));
    EXPECT_EQ(Settings.GetSQLiteLibrary(), "libsqlite3.so.0");
    EXPECT_TRUE(Database().TableExists("only_here"));
}

TEST_F(Reconnecting, KeysSurviveALibraryThatCannotUseThem)
{
    UseCipherLibrary();
    Start();
    {
        TDialogDriver user({Typing("one"), Typing("two")});
        Open(MakeEncryptedFile("vault.db", "one"));
        Main->Opener().AttachDatabaseFile(Database(), MakeEncryptedFile("annex.db", "two"));
    }
    TDialogDriver noPrompts;
    const THandledFailures failures;
    Settings.SetSQLiteLibrary("libsqlite3.so.0");
    EXPECT_EQ(failures.Messages().size(), 1);
    EXPECT_FALSE(Database().GetConnected());

    UseCipherLibrary();
    EXPECT_EQ(Database().GetStringValue("select a from annex.secret"), "hidden");
}

TEST_F(Reconnecting, AnAutoExtensionReachesAllDatabasesAndEmptiesNoneUnasked)
{
    Start();
    Open(MakeFile("disk.db"));
    Execute("acFileNewMemory");
    RunSQL("create table only_here(a)");
    TDialogDriver user({Pressing("No"), Pressing("Yes")});
    Main->Extensions().LoadExtension(Sample(), TExtensionScope::Auto);
    EXPECT_TRUE(std::ranges::all_of(AllOf(Databases()), HasSample));

    Main->SetCurrentExtension(Database().GetExtensions()->GetItems(0));
    Execute("acUnloadExtension");
    EXPECT_TRUE(Database().TableExists("only_here"));
    EXPECT_THAT(user.Texts().first().toStdString(), HasSubstr("memory will be lost"));

    Execute("acUnloadExtension");
    EXPECT_TRUE(std::ranges::none_of(AllOf(Databases()), HasSample));
}

TEST_F(Reconnecting, ExtensionsComeBackAtTheNextStartUntilTheyAreUnloaded)
{
    Start();
    Open(MakeFile("plain.db"));
    Open(MakeFile("extended.db"));
    Main->Opener().AttachDatabaseFile(Database(), MakeFile("side.db"));
    Main->Extensions().LoadExtension(Sample(), TExtensionScope::CurrentDatabase);
    Start();
    EXPECT_FALSE(HasSample(Databases().FindAlias("plain")));
    ASSERT_TRUE(HasSample(Databases().FindAlias("extended")));

    Main->Extensions().UnloadExtension(*Database().GetExtensions()->GetItems(0));
    EXPECT_FALSE(HasSample(Databases().FindAlias("extended")));
    EXPECT_THAT(AttachedSchemaNames(Database()), ElementsAre("side"));

    Main->Extensions().LoadExtension(Sample(), TExtensionScope::Auto);
    Start();
    EXPECT_TRUE(std::ranges::all_of(AllOf(Databases()), HasSample));
}
