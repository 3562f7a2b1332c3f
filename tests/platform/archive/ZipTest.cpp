#include "platform/archive/Zip.h"

#include "tests/support/files/TestFiles.h"

#include <QFile>

TEST(Zip, TravelsBothWaysBetweenUsAndAnotherTool)
{
    const QList<TZipItem> items = {{"malote ação.json", QByteArray(200'000, 'x')}, {"sub/empty", ""}};
    const TTempFolder folder;
    ZipToFile(items, folder.Path("ours.zip"));
    EXPECT_LT(folder.Read("ours.zip").size(), 2000);

    RunTool("7z", {"x", "ours.zip"}, folder.Path());
    RunTool("bsdtar", {"--format=zip", "-cf", "theirs.zip", "malote ação.json", "sub"}, folder.Path());

    EXPECT_TRUE(UnzipFromMemory(folder.Read("theirs.zip")) == items);
}

TEST(Zip, DamageIsNoticed)
{
    const QByteArray good = ZipToMemory({{"a", RandomBytes(5000)}, {"b", "second"}});
    QByteArray flipped = good;
    flipped[2000] = char(~flipped[2000]);

    for (const QByteArray& broken : {flipped, good.chopped(30), QByteArray()})
        EXPECT_THROW(UnzipFromMemory(broken), EArchiveDamaged);
}

TEST(Zip, PasswordsLinksAndPathsOutsideAreRefused)
{
    const TTempFolder folder;
    folder.Write("file", "content");
    ASSERT_TRUE(QFile::link("/etc", folder.Path("link")));
    const auto failure = [&](const QStringList& arguments) {
        RunTool("bsdtar", QStringList{"--format=zip", "-cf", "test.zip"} + arguments, folder.Path());
        return RaisedMessage<EArchiveError>([&] { UnzipFromMemory(folder.Read("test.zip")); });
    };

    EXPECT_EQ(failure({"--options=encryption", "--passphrase=x", "file"}),
              "The archive item \"file\" needs a password");
    EXPECT_EQ(failure({"link"}), "The archive item \"link\" is a link or a special file");
    EXPECT_EQ(failure({"-P", "-s|file|../up|", "file"}), "The archive item \"../up\" points outside its folder");
    EXPECT_THROW(ZipToMemory({{"/absolute", ""}}), EArchiveError);
}
