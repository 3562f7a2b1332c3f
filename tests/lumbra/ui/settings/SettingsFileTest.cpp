#include "lumbra/ui/settings/SettingsFile.h"
#include "lumbra/core/files/FileTools.h"
#include "lumbra/ui/settings/Settings.h"
#include "lumbra/ui/settings/SettingsStartup.h"
#include "tests/support/Testing.h"

#include <QDir>

using namespace std::chrono_literals;

namespace {

const QString UserFile = "user/Settings/Settings.json";

QByteArray Document(const QByteArray& members)
{
    return R"({"Type":"TLumbraSettings","Value":{)" + members + "}}";
}

/// One run of the program, as far as settings go.
struct TRun : TLumbraSettings {
    explicit TRun(const TTempFolder& folder) : File(*this, folder.Path("user"), folder.Path("common"))
    {
        RegisterSettingsClasses();
        File.LoadSettings();
    }

    TSettingsFile File;
};

void RememberDatabase(TLumbraSettings& settings)
{
    TDbCacheItem* database = settings.GetDbCache()->Add(std::make_unique<TDbCacheItem>());
    database->FileName = "/data/café.db";
    database->EncryptionKey = "x'AA11'";
    database->GetDbItems()->Add(std::make_unique<TDbItem>())->EncryptionKey = "x'BB22'";
    database->GetExtensions()->Add(std::make_unique<TSQLiteExtension>("/lib/geo.so", "init"));
}

class SettingsFile : public testing::Test {
protected:
    const TTempFolder Folder;
};

TEST_F(SettingsFile, EverythingComesBackFromAPrivateAsciiFileWithoutPlainKeys)
{
    TRun first(Folder);
    RememberDatabase(first);
    first.SetDefaultEncryptionKey("open sesame");
    first.SetQuoteChars(qcDoubleQuotes);
    first.GetEditorFont()->SetStyle(fsBold | fsItalic);
    first.GetMenuFont()->SetHeight(-14);
    first.GetColumnsCache()->SetColumns("café", "t", {"a", "b"});
    first.GetHighlighters()->GetItems(1)->GetAttribute(0)->SetForeground(clRed);
    first.File.SaveSettings();

    const TRun second(Folder);
    EXPECT_EQ(GetChangedProperties(&first, &second), QStringList());
    const std::string text = Folder.Read(UserFile).toStdString();
    EXPECT_THAT(text, testing::StartsWith(R"({"Type":"TLumbraSettings","Value":{"Language":"English",)"));
    for (const char* part : {R"(\/data\/caf\u00E9.db)", R"("QuoteChars":"qcDoubleQuotes")", R"("fsBold,fsItalic")"})
        EXPECT_THAT(text, testing::HasSubstr(part));
    for (const char* secret : {"sesame", "x'AA11'", "x'BB22'"})
        EXPECT_THAT(text, testing::Not(testing::HasSubstr(secret)));
    EXPECT_FALSE(QFile::permissions(Folder.Path(UserFile)) & (QFile::ReadGroup | QFile::ReadOther));
}

TEST_F(SettingsFile, CommonFileCountsOnlyWhileTheUserHasNone)
{
    const QString common = Folder.Write("common/Settings/Settings.json", "");
    SaveTextToFile(Document(R"("TabWidth":8)"), common, TEncoding::UTF16LE());
    TRun(Folder).File.SaveSettings();
    EXPECT_TRUE(Folder.Read(UserFile).contains(R"("TabWidth":8)"));

    Folder.Write(UserFile, "{");
    EXPECT_EQ(TRun(Folder).GetTabWidth(), 2);
}

TEST_F(SettingsFile, EachDamagedFileIsKeptUnderANameOfItsOwn)
{
    const QByteArrayList damaged{Document(R"("TabWidth":8)").chopped(3), "[1]", R"({"Type":"TOther","Value":{}})"};
    for (const QByteArray& text : damaged) {
        Folder.Write(UserFile, text);
        TRun(Folder).File.SaveSettings();
    }
    EXPECT_EQ(Folder.Read(UserFile + ".damaged"), damaged[0]);
    EXPECT_EQ(Folder.Read(UserFile + ".damaged2"), damaged[1]);
    EXPECT_EQ(Folder.Read(UserFile + ".damaged3"), damaged[2]);
}

TEST_F(SettingsFile, WhatCannotBeReadStopsNothingAndStaysInTheFile)
{
    const QByteArray foreign = R"("QuoteChars":"qcBackticks","ShowRowid":7,"OfANewerVersion":[1])";
    Folder.Write(UserFile, Document(foreign + R"(,"TabWidth":8)"));
    TRun run(Folder);
    EXPECT_EQ(run.GetTabWidth(), 8);
    EXPECT_EQ(run.GetQuoteChars(), qcBrackets);

    run.SetTabWidth(4);
    run.SetWordWrap(false);
    run.File.SaveSettings();
    EXPECT_EQ(Folder.Read(UserFile), Document(foreign + R"(,"TabWidth":4,"WordWrap":false)") + "\r\n");
    EXPECT_FALSE(QFile::exists(Folder.Path(UserFile + ".damaged")));
}

TEST_F(SettingsFile, ListThatCannotBeReadIsKeptInACopyBeforeItIsReplaced)
{
    const QByteArray text = Document(R"("DbCache":{"Type":"TDbCache","Value":{"Items":[
        {"Type":"TDbCacheItem","Value":{"FileName":"/data/precious.db"}},{"Type":"TOfANewerVersion","Value":{}}]}})");
    Folder.Write(UserFile, text);
    TRun run(Folder);
    for (int round = 0; round < 2; ++round) {
        RememberDatabase(run);
        run.File.SaveSettings();
    }
    EXPECT_EQ(TRun(Folder).GetDbCache()->Count(), 2);
    ASSERT_TRUE(QFile::exists(Folder.Path(UserFile + ".damaged")));
    EXPECT_EQ(Folder.Read(UserFile + ".damaged"), text);
    EXPECT_FALSE(QFile::exists(Folder.Path(UserFile + ".damaged2")));
}

TEST_F(SettingsFile, FileThatWasOutOfReachAtTheStartIsKeptInACopyToo)
{
    // A folder in its place makes reading fail for root as well.
    const QString obstacle = Folder.Write(UserFile + "/obstacle", "");
    TRun run(Folder);
    run.GetRecentDatabases()->Add("new.db");
    EXPECT_THROW(run.File.SaveSettings(), EStreamError);

    ASSERT_TRUE(QFileInfo(obstacle).dir().removeRecursively());
    const QByteArray text = Document(R"("RecentDatabases":{"Type":"TStringList","Value":{"Items":["old.db"]}})");
    Folder.Write(UserFile, text);
    run.File.SaveSettings();
    ASSERT_TRUE(QFile::exists(Folder.Path(UserFile + ".damaged")));
    EXPECT_EQ(Folder.Read(UserFile + ".damaged"), text);
}

TEST_F(SettingsFile, LoadingPutsRightWhatTheFileMustNotDecide)
{
    Folder.Write(UserFile, Document(R"(
        "TypeMappings":{"Type":"TDLTypeMappingsExt","Value":{"Items":[]}},
        "FileAssociations":{"Type":"TFileAssociationList","Value":{"Items":[
            {"Type":"TFileAssociation","Value":{"Selected":true,"Extension":".db"}}]}},
        "EditorFont":{"Type":"TFont","Value":{"Color":0}},
        "Highlighters":{"Type":"TZentSyntaxHighlighterList","Value":{"Type":"TZentSyntaxHighlighterList","Items":[
            {"Type":"TSynPasSyn","Value":{}},{"Type":"TDbItem","Value":{}}]}})"));
    const TRun loaded(Folder);
    const TLumbraSettings fresh;
    EXPECT_EQ(GetChangedProperties(&loaded, &fresh), QStringList());
}

TEST_F(SettingsFile, PlainKeyIsUsedAndProtectedAtTheNextSave)
{
    Folder.Write(UserFile, Document(R"("DefaultEncryptionKey":"open sesame")"));
    TRun(Folder).File.SaveSettings();
    EXPECT_FALSE(Folder.Read(UserFile).contains("sesame"));
    EXPECT_EQ(TRun(Folder).GetDefaultEncryptionKey(), "open sesame");
}

TEST_F(SettingsFile, KeysThatCannotBeDecryptedAreBackOnceTheKeyFileIs)
{
    {
        TRun run(Folder);
        RememberDatabase(run);
        run.File.SaveSettings();
    }
    const QString keyFile = Folder.Path("user/Settings/Settings.key");
    ASSERT_TRUE(QFile::rename(keyFile, keyFile + ".away"));
    {
        TRun run(Folder);
        run.GetDbCache()->GetItems(0)->AliasName = "renamed";
        run.File.SaveSettings();
    }
    ASSERT_TRUE(QFile::rename(keyFile + ".away", keyFile));
    const TRun run(Folder);
    EXPECT_EQ(run.GetDbCache()->GetItems(0)->AliasName, "renamed");
    EXPECT_EQ(run.GetDbCache()->GetItems(0)->EncryptionKey, "x'AA11'");
}

TEST_F(SettingsFile, DamagedKeyFileIsPutAsideAndReplaced)
{
    Folder.Write("user/Settings/Settings.key", "short");
    TRun run(Folder);
    run.SetDefaultEncryptionKey("open sesame");
    run.File.SaveSettings();
    EXPECT_EQ(TRun(Folder).GetDefaultEncryptionKey(), "open sesame");
    EXPECT_EQ(Folder.Read("user/Settings/Settings.key.damaged"), "short");
}

TEST_F(SettingsFile, CopyOfADamagedFileHasItsKeysProtected)
{
    Folder.Write(UserFile,
                 Document(R"("DefaultEncryptionKey" : "open \"sesame","X":{"EncryptionKey":"cut sesame)").chopped(2));
    TRun(Folder).File.SaveSettings();
    const QByteArray copy = Folder.Read(UserFile + ".damaged");
    EXPECT_FALSE(copy.contains("sesame"));

    Folder.Write(UserFile, copy + "\"}}}");
    EXPECT_EQ(TRun(Folder).GetDefaultEncryptionKey(), "open \"sesame");
}

TEST_F(SettingsFile, NamedLinesOfTwoRunsAreMerged)
{
    for (const auto list : {&TRun::GetStoredValues, &TRun::GetStoredProperties}) {
        {
            TRun before(Folder);
            (before.*list)()->SetLines({"kept=1", "changed=1", "removed=1", "both=1"});
            before.File.SaveSettings();
        }
        TRun first(Folder);
        TRun second(Folder);
        (first.*list)()->SetLines({"kept=1", "changed=2", "removed=1", "both=2", "first=1"});
        (second.*list)()->SetLines({"kept=1", "changed=1", "both=3", "second=1"});
        first.GetPlacements()->SetValue("Main", "A");
        second.GetPlacements()->SetValue("Editor", "B");
        first.File.SaveSettings();
        second.File.SaveSettings();

        TRun after(Folder);
        EXPECT_EQ((after.*list)()->Lines(), (QStringList{"kept=1", "changed=2", "first=1", "both=3", "second=1"}));
        EXPECT_EQ(after.GetPlacements()->Lines(), (QStringList{"Main=A", "Editor=B"}));
    }
}

TEST_F(SettingsFile, CorrectedValueIsWrittenBackUnlessAnotherRunChangedIt)
{
    Folder.Write(UserFile, Document(R"("TabWidth":1)"));
    TRun late(Folder);
    TRun run(Folder);
    run.File.SaveSettings();
    EXPECT_EQ(Folder.Read(UserFile), Document(R"("TabWidth":2)") + "\r\n");

    run.SetTabWidth(8);
    run.File.SaveSettings();
    late.File.SaveSettings();
    EXPECT_EQ(TRun(Folder).GetTabWidth(), 8);
}

TEST_F(SettingsFile, ChangeThatWasSavedIsNotWrittenOverALaterOneOfAnotherRun)
{
    TRun first(Folder);
    TRun second(Folder);
    first.SetTabWidth(4);
    first.File.SaveSettings();
    second.SetTabWidth(8);
    second.File.SaveSettings();
    first.File.SaveSettings();
    EXPECT_EQ(TRun(Folder).GetTabWidth(), 8);
}

TEST_F(SettingsFile, ChangesAreSavedWithoutWaitingForTheEnd)
{
    TRun run(Folder);
    run.File.SaveAfterChanges(1ms);
    run.GetRecentDatabases()->Add("a.db");
    EXPECT_TRUE(WaitUntil([&] { return TRun(Folder).GetRecentDatabases()->Count() == 1; }));
}

TEST_F(SettingsFile, FailureIsReportedOnceAndTheChangesWaitForTheNextSave)
{
    const THandledFailures failures;
    const QString obstacle = Folder.Write("user", "");
    TRun run(Folder);
    run.File.SaveAfterChanges(0ms);
    for (const int width : {3, 4}) {
        run.SetTabWidth(width);
        ProcessEvents();
    }
    EXPECT_EQ(failures.Messages(), QStringList{"Failed to create folder: " + Folder.Path("user/Settings")});

    QFile::remove(obstacle);
    Folder.Write(UserFile, Document(""));
    run.File.SaveSettings();
    EXPECT_EQ(TRun(Folder).GetTabWidth(), 4);
}

} // namespace
