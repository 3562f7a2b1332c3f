#include "platform/archive/SevenZip.h"

#include "platform/archive/Zip.h"
#include "tests/support/files/TestFiles.h"

#include <QBuffer>
#include <QDir>

#include <sys/stat.h>

using testing::ElementsAre;
using testing::IsEmpty;

namespace {

class SevenZipArchive : public testing::Test {
protected:
    QString Pack(const QByteArray& content, const std::function<void(T7zOutArchive&)>& prepare = {})
    {
        T7zOutArchive archive;
        archive.AddFileItem(Work.Write("source", content), "DATA.FBK");
        if (prepare)
            prepare(archive);
        archive.SaveArchiveToFile(Archive);
        return Archive;
    }

    void Extract(const QString& password = {})
    {
        T7zInArchive archive;
        if (!password.isEmpty())
            archive.SetArchivePassword(password);
        archive.OpenArchiveFile(Archive);
        archive.ExtractToFolder(Out.Path());
    }

    void Check()
    {
        T7zInArchive archive;
        archive.OpenArchiveFile(Archive);
        archive.TestArchive();
    }

    TTempFolder Work;
    TTempFolder Out;
    const QString Archive = Work.Path("archive.7z");
    const QByteArray Data = RandomBytes(300'000);
};

} // namespace

TEST_F(SevenZipArchive, AnotherToolReadsWhatWeWrite)
{
    Work.Write("tree/a.TXT", "first");
    Work.Write("tree/sub/relatório 😀.txt", Data);
    Work.Write("tree/empty.dat", "");
    Work.Write("tree/left-out.bin", "no");
    QBuffer stream;
    stream.open(QIODevice::ReadWrite);
    stream.write("from memory");

    T7zOutArchive archive;
    archive.AddFolderFiles(Work.Path("tree"), "top", "*.txt;*.dat", T7zOutArchive::TDepth::WithSubfolders);
    archive.AddStreamItem(stream, "notes\\stream.txt");
    archive.SaveArchiveToFile(Archive);
    RunTool("bsdtar", {"-xf", Archive}, Out.Path());

    EXPECT_THAT(FilesBelow(Out.Path()),
                ElementsAre("notes/stream.txt", "top/a.TXT", "top/empty.dat", "top/sub/relatório 😀.txt"));
    EXPECT_TRUE(Out.Read("top/sub/relatório 😀.txt") == Data);
    EXPECT_EQ(Out.Read("notes/stream.txt"), "from memory");
}

TEST_F(SevenZipArchive, WeReadWhatAnotherToolWrites)
{
    Work.Write("tree/sub/relatório 😀.txt", Data);
    Work.Write("tree/empty", "");
    Work.Write("tree/small", "new");
    RunTool("bsdtar", {"--format=7zip", "-cf", Archive, "tree"}, Work.Path());
    Out.Write("tree/small", "old and longer");

    Extract();

    EXPECT_THAT(FilesBelow(Out.Path()), ElementsAre("tree/empty", "tree/small", "tree/sub/relatório 😀.txt"));
    EXPECT_TRUE(Out.Read("tree/sub/relatório 😀.txt") == Data);
    EXPECT_EQ(Out.Read("tree/small"), "new");
}

TEST_F(SevenZipArchive, OneItemComesOutOfASolidArchiveInMemory)
{
    T7zOutArchive out;
    out.AddFileItem(Work.Write("a", "the first"), "dir/a");
    out.AddFileItem(Work.Write("b", "second"), "dir/b");
    QBuffer packed;
    packed.open(QIODevice::ReadWrite);
    out.SaveArchiveToStream(packed);
    packed.seek(0);

    T7zInArchive in;
    in.OpenArchiveStream(packed);
    QBuffer item;
    item.open(QIODevice::WriteOnly);
    in.ExtractOneItem(1, item);

    EXPECT_EQ(item.data(), "second");
    EXPECT_EQ(in.ItemName(1), "b");
    EXPECT_EQ(in.ItemSize(1), 6);
    EXPECT_THROW(in.ExtractOneItem(2, item), EListError);
}

TEST_F(SevenZipArchive, DamageHasItsOwnClassAndReplacesNoFile)
{
    Pack(Data);
    const QByteArray good = Work.Read("archive.7z");
    Check();
    const auto flipped = [&](qsizetype at) { return QByteArray(good).replace(at, 1, QByteArray(1, char(~good[at]))); };
    Out.Write("DATA.FBK", "the newest good backup");

    for (const QByteArray& broken : {flipped(good.size() / 2), flipped(good.size() - 5), good.first(good.size() / 2),
                                     good.first(10), QByteArray(), QByteArray("no archive at all")}) {
        Work.Write("archive.7z", broken);
        EXPECT_THROW(Check(), EArchiveDamaged);
        EXPECT_THROW(Extract(), EArchiveDamaged);
        EXPECT_THAT(FilesBelow(Out.Path()), ElementsAre("DATA.FBK"));
        EXPECT_EQ(Out.Read("DATA.FBK"), "the newest good backup");
    }
}

TEST_F(SevenZipArchive, AFullDiskIsAnErrorButNoDamage)
{
    Pack(Data);
    T7zOutArchive second;
    second.AddFileItem(Work.Path("source"), "DATA.FBK");
    const TFullDisk full(Data.size() / 2);

    EXPECT_THROW(second.SaveArchiveToFile(Out.Path("second.7z")), EStreamError);
    EXPECT_THROW(Extract(), EStreamError);
    EXPECT_NO_THROW(Check());
    EXPECT_THAT(FilesBelow(Out.Path()), IsEmpty());
}

TEST_F(SevenZipArchive, AMissingSourceNeverGivesAnArchive)
{
    EXPECT_THROW(T7zOutArchive().AddFileItem(Work.Path("missing"), "DATA.FBK"), EStreamError);
    EXPECT_THROW(Pack(Data, [&](T7zOutArchive&) { QFile::remove(Work.Path("source")); }), EStreamError);
    EXPECT_THAT(FilesBelow(Work.Path()), IsEmpty());
}

TEST_F(SevenZipArchive, ASizeOfFourGigabytesIsNotTakenForEmpty)
{
    constexpr qint64 FourGiB = qint64(1) << 32;
    QFile sparse(Work.Write("huge", ""));
    ASSERT_TRUE(sparse.resize(FourGiB));
    T7zOutArchive archive;
    archive.AddFileItem(sparse.fileName(), "huge");
    archive.SetCompressionLevel(1);
    qint64 announced = 0;
    archive.SetProgressHandler([&](qint64, qint64 total) {
        announced = total;
        throw EAbort();
    });

    EXPECT_THROW(archive.SaveArchiveToFile(Out.Path("huge.7z")), EAbort);
    EXPECT_EQ(announced, FourGiB);
    EXPECT_THAT(FilesBelow(Out.Path()), IsEmpty());
}

TEST_F(SevenZipArchive, AMissingOrWrongPasswordIsNoDamage)
{
    for (const bool namesToo : {false, true}) {
        Pack(Data, [&](T7zOutArchive& archive) {
            archive.SetArchivePassword("sênha😀");
            archive.SetArchiveProperty("he", namesToo);
        });
        EXPECT_THROW(Extract(), EArchivePassword);
        EXPECT_THROW(Extract("sênha😁"), EArchivePassword);

        T7zInArchive archive;
        archive.SetPasswordHandler([] { return "sênha😀"; });
        archive.OpenArchiveFile(Archive);
        archive.ExtractToFolder(Out.Path());
        EXPECT_TRUE(Out.Read("DATA.FBK") == Data);
    }
}

TEST_F(SevenZipArchive, ItemsThatCouldLeaveTheFolderAreRefusedBeforeAnythingIsWritten)
{
    Work.Write("good", "1");
    Work.Write("evil", "2");
    for (const QString& name : {QString("../up"), QString("a/../../up"), QString(R"(..\\up)"), Work.Path("absolute")}) {
        RunTool("bsdtar", {"--format=7zip", "-P", "-s", "|evil|" + name + '|', "-cf", Archive, "good", "evil"},
                Work.Path());
        EXPECT_TRUE(RaisedMessage<EArchiveError>([&] { Extract(); }).contains("points outside")) << name;
    }

    ASSERT_TRUE(QFile::link("/etc", Work.Path("link")));
    RunTool("bsdtar", {"--format=7zip", "-cf", Archive, "good", "link"}, Work.Path());
    EXPECT_RAISES(Extract(), EArchiveError, "The archive item \"link\" is a link or a special file");
    EXPECT_THAT(FilesBelow(Out.Path()), IsEmpty());
}

TEST(SevenZipLibrary, AnUnusableLibraryIsNamed)
{
    EXPECT_RAISES(T7zInArchive("/nowhere/7z.so"), EArchiveError, "Error loading library /nowhere/7z.so");
    EXPECT_RAISES(T7zOutArchive("libm.so.6"), EArchiveError, "libm.so.6 is not a 7z library");
}

TEST_F(SevenZipArchive, AnEmptyFolderIsAnItemOfItsOwn)
{
    Pack(Data, [](T7zOutArchive& archive) { archive.AddFolderItem("logs/old"); });

    RunTool("7z", {"x", Archive}, Out.Path());

    EXPECT_TRUE(QFileInfo(Out.Path("logs/old")).isDir());
    EXPECT_TRUE(Out.Read("DATA.FBK") == Data);
}

TEST_F(SevenZipArchive, AnItemKeepsItsPropertiesAndAnAntiItemEmptiesNoFile)
{
    Pack(Data, [](T7zOutArchive& archive) {
        archive.SetArchiveProperty("tc", true);
        archive.AddItem({.Path = "run.sh", .Mode = S_IFREG | 0750, .CreationTime = QDateTime({2020, 6, 15}, {12, 0})});
        archive.AddItem({.Path = "deleted.txt", .Mode = S_IFREG, .IsAnti = true});
    });

    const QString listing = RunTool("7z", {"l", "-slt", Archive});
    for (const char* property : {"Created = 2020-06-15", "-rwxr-x---", "Anti = +"})
        EXPECT_TRUE(listing.contains(property)) << listing.toStdString();
    Out.Write("deleted.txt", "still here");
    Extract();
    EXPECT_EQ(Out.Read("deleted.txt"), "still here");
}

TEST_F(SevenZipArchive, AnotherClassIdGivesAnotherFormatWhoseItemsAreTestedOneByOne)
{
    const QUuid zipFormat("{23170F69-40C1-278A-1000-000110010000}");
    Pack(Data, [&](T7zOutArchive& archive) {
        archive.ClassID = zipFormat;
        archive.AddFileItem(Work.Write("second", "small"), "Z.TXT");
    });
    QByteArray bytes = Work.Read("archive.7z");
    EXPECT_TRUE(UnzipFromMemory(bytes) == QList<TZipItem>({{"DATA.FBK", Data}, {"Z.TXT", "small"}}));

    bytes[1000] = char(~bytes[1000]);
    Work.Write("archive.7z", bytes);
    T7zInArchive archive;
    EXPECT_EQ(archive.Name() + ' ' + archive.Extension(), "7z 7z");
    EXPECT_THROW(archive.OpenArchiveFile(Archive), EArchiveDamaged);
    archive.ClassID = zipFormat;
    archive.OpenArchiveFile(Archive);
    EXPECT_NO_THROW(archive.TestSelectedItems({1}));
    EXPECT_THROW(archive.TestSelectedItems({0}), EArchiveDamaged);
}
