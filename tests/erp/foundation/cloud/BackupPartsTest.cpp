#include "erp/foundation/cloud/BackupParts.h"

#include "tests/support/files/TestFiles.h"

#include <QFileInfo>

using testing::ElementsAre;
using testing::IsEmpty;

namespace {

class BackupParts : public testing::Test {
protected:
    QStringList Divide(const QByteArray& content, qint64 partSize)
    {
        return DivideArquivo(Work.Write("LOJA.V2.ZIP", content), partSize, Parts.Path() + '/');
    }

    QByteArray Join()
    {
        JuntarArquivos(Parts.Path("LOJA.V2.0001"), Work.Path("joined"));
        return Work.Read("joined");
    }

    TTempFolder Work;
    TTempFolder Parts;
};

} // namespace

TEST_F(BackupParts, AFileOfAnySizeComesBackWhole)
{
    constexpr qint64 Part = 400'000;
    // Largest first: the parts that an earlier split left behind must not be joined in.
    const std::pair<qint64, QList<qint64>> cases[] = {
        {2 * Part + 1, {Part, Part, 1}}, {2 * Part, {Part, Part}}, {Part - 1, {Part - 1}}, {0, {0}}};
    for (const auto& [size, expectedSizes] : cases) {
        const QByteArray content = RandomBytes(size);
        QStringList paths = Divide(content, Part);

        EXPECT_EQ(paths.takeLast(), Parts.Path("FMD_LOJA.V2.FMD"));
        QList<qint64> sizes;
        for (const QString& path : paths)
            sizes.append(QFileInfo(path).size());
        EXPECT_EQ(sizes, expectedSizes);
        EXPECT_TRUE(Join() == content) << size;
    }
}

TEST_F(BackupParts, PartsAreNamedAfterTheStoredNameWhateverTheCaseOnDisk)
{
    Work.Write("loja.zip", "abc");
    DivideArquivo(Work.Path() + "\\LOJA.ZIP", 2, Parts.Path());

    EXPECT_THAT(FilesBelow(Parts.Path()), ElementsAre("FMD_LOJA.FMD", "LOJA.0001", "LOJA.0002"));
    EXPECT_EQ(Parts.Read("FMD_LOJA.FMD"), "LOJA.0001\r\nLOJA.0002\r\n");
}

TEST_F(BackupParts, AMissingPartIsAnErrorAndKeepsTheOlderTarget)
{
    Work.Write("joined", "older");
    for (const char* missing : {"LOJA.V2.0001", "LOJA.V2.0002", "LOJA.V2.0003"}) {
        Divide("abc", 1);
        QFile::remove(Parts.Path(missing));
        EXPECT_TRUE(RaisedMessage<EStreamError>([&] { Join(); }).contains(missing));
    }
    EXPECT_EQ(Work.Read("joined"), "older");
    EXPECT_THAT(FilesBelow(Work.Path()), ElementsAre("LOJA.V2.ZIP", "joined"));
}

TEST_F(BackupParts, WithoutAManifestAllNumberedPartsCountAndAGapShows)
{
    EXPECT_THROW(Join(), EStreamError);
    Parts.Write("LOJA.V2.0001", "a");
    Parts.Write("LOJA.V2.0002", "b");
    Parts.Write("LOJA.V22.0003", "of another backup");
    EXPECT_EQ(Join(), "ab");

    Parts.Write("LOJA.V2.0004", "d");
    EXPECT_THROW(Join(), EStreamError);
}

TEST_F(BackupParts, AManifestThatIsEmptyOrNamesAPathIsRefused)
{
    const QString secret = Work.Write("secret", "not for the backup");
    for (const QString& line : {QString(), secret, QString("../x"), QString("..\\x")}) {
        Parts.Write("FMD_LOJA.V2.FMD", line.toUtf8() + "\r\n");
        EXPECT_TRUE(RaisedMessage([&] { Join(); }).endsWith("is not a list of parts")) << line;
    }
}

TEST_F(BackupParts, AFailedSplitLeavesNothingThatLooksComplete)
{
    EXPECT_THROW(Divide(QByteArray(65'536, 'x'), 1), EStreamError);
    EXPECT_THROW(Divide("abc", 0), EStreamError);
    EXPECT_THROW(DivideArquivo(Work.Path("MISSING.ZIP"), 1, Parts.Path()), EStreamError);
    EXPECT_THROW(SplitLocalFile(Work.Write("A.0002", "abc"), 1), EStreamError);
    EXPECT_EQ(Work.Read("A.0002"), "abc");

    Divide(RandomBytes(3000), 1500);
    const TFullDisk full(1000);
    EXPECT_THROW(Join(), EStreamError);
    EXPECT_THROW(DivideArquivo(Work.Path("LOJA.V2.ZIP"), 2000, Parts.Path()), EStreamError);
    EXPECT_THAT(FilesBelow(Parts.Path()), IsEmpty());
}
