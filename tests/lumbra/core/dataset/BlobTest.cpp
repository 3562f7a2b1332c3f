#include "lumbra/core/dataset/BlobCache.h"
#include "lumbra/core/dataset/BlobStream.h"
#include "lumbra/core/dataset/MemDataSet.h"
#include "tests/support/Testing.h"
#include "tests/support/dataset/WindowedDataSet.h"

namespace {

constexpr qint64 PhotoSize = 300;

QByteArray PhotoOf(qint64 id)
{
    return QByteArray(PhotoSize, char('a' + id));
}

/// Five rows with a photo each, and a cache that has room for two and a half.
class Blobs : public testing::Test {
protected:
    Blobs()
    {
        TBlobCache::Instance().SetLimit(PhotoSize * 5 / 2);
        for (const TPerson& person : Data.Table)
            Data.Photos[person.Id] = PhotoOf(person.Id);
    }

    ~Blobs() override { TBlobCache::Instance().SetLimit(TBlobCache::DefaultLimit); }

    /// One character a row: whether the store holds its photo.
    QString Held()
    {
        QString marks;
        for (const auto& record : Data.ReadPage(0, 100))
            marks += !record->GetHasData(Data.Photo()) ? '0' : record->GetFullData(Data.Photo()) ? '+' : '-';
        return marks;
    }

    TWindowedDataSet Data{5};
};

TEST_F(Blobs, TheOldestAreDroppedAndComeBackWhenRead)
{
    Data.Open();
    EXPECT_EQ(Held(), "---++");
    EXPECT_EQ(Data.Photo().GetDisplayText(), "(blob)");
    EXPECT_FALSE(Data.HasFullData(Data.Photo()));
    EXPECT_EQ(Data.Photo().GetAsBytes(), PhotoOf(1));
    Data.Close();
    EXPECT_EQ(TBlobCache::Instance().GetTotalSize(), 0);
}

TEST_F(Blobs, AFilterSeesThoseThatWereDropped)
{
    Data.SetFilter("Photo LIKE 'b%'");
    Data.SetFiltered(true);
    Data.Open();
    EXPECT_EQ(ColumnOf(Data, "Id"), QStringList{"1"});
}

TEST_F(Blobs, OneAboveTheLimitIsNeitherLostWhileEditingNorWhenPosted)
{
    const QByteArray huge(10 * PhotoSize, 'h');
    Data.Open();
    Data.Edit();
    Data.Photo().SetAsBytes(huge);
    Data.Store().LoadWindow(0);
    Data.Post();
    EXPECT_EQ(Data.Photos[1], huge);
    EXPECT_EQ(Held(), "+----");
}

TEST_F(Blobs, KeysAndRowsWithoutADatabaseAreNeverDropped)
{
    Data.SetKeyFieldNames("Photo");
    Data.Open();
    Data.DiscardData(BinaryFieldTypes);
    EXPECT_EQ(Held(), "+++++");

    TDLMemDataSet copy;
    copy.AssignFields(Data.GetFields());
    copy.CopyRecs(Data);
    copy.First();
    copy.DiscardData(BinaryFieldTypes);
    EXPECT_EQ(copy.FieldByName("Photo").GetAsBytes(), PhotoOf(1));
}

TEST_F(Blobs, DiscardingFreesTheStoredRowToo)
{
    Data.Open();
    Data.Last();
    Data.DiscardData(BinaryFieldTypes);
    EXPECT_EQ(Held(), "---+-");
    EXPECT_EQ(TBlobCache::Instance().GetTotalSize(), PhotoSize);
}

TEST_F(Blobs, AStreamFetchesTheValueFirstAndCutsWhereItStands)
{
    Data.DefersPhotos = true;
    Data.Open();
    Data.Edit();
    EXPECT_EQ(Data.CreateBlobStream(Data.Photo(), bmRead)->readAll(), PhotoOf(1));
    EXPECT_FALSE(Data.GetModified());

    Data.SetRecNo(2);
    Data.Edit();
    {
        const auto stream = Data.CreateBlobStream(Data.Photo(), bmReadWrite);
        stream->seek(2);
        stream->write("X");
        stream->Truncate();
    }
    Data.Next();
    Data.Edit();
    Data.CreateBlobStream(Data.Photo(), bmWrite);
    Data.Post();
    EXPECT_EQ(Data.Photos[2], "ccX");
    EXPECT_EQ(Data.Photo().GetAsVariant(), QByteArray(""));
}

TEST_F(Blobs, AValueThatCannotBeFetchedIsNeverTakenForEmpty)
{
    Data.DefersPhotos = true;
    Data.Open();
    Data.Photos.clear();
    const QString message = "Could not load data for field [Photo]";
    TDLMemDataSet copy;
    copy.AssignFields(Data.GetFields());
    EXPECT_RAISES(copy.CopyRecs(Data), EDatabaseError, message);
    EXPECT_TRUE(copy.IsEmpty());
    EXPECT_FALSE(Data.ControlsDisabled());
    Data.Edit();
    EXPECT_RAISES(Data.CreateBlobStream(Data.Photo(), bmReadWrite), EDatabaseError, message);
}

TEST_F(Blobs, WritingNeedsAWritableBlobFieldInEditing)
{
    Data.Open();
    EXPECT_RAISES(Data.CreateBlobStream(Data.Name(), bmRead), Exception, "Not a blob field");
    EXPECT_RAISES(Data.CreateBlobStream(Data.Photo(), bmWrite), Exception, "Not editing ");
    Data.Photo().SetReadOnly(true);
    EXPECT_RAISES(Data.CreateBlobStream(Data.Photo(), bmWrite), Exception, "Field is ReadOnly Photo");
}

TEST_F(Blobs, AStreamThatOutlivesItsEditWritesIntoNoOtherRecord)
{
    const THandledFailures failures;
    Data.Open();
    Data.Edit();
    auto stream = Data.CreateBlobStream(Data.Photo(), bmWrite);
    Data.Next();
    Data.Edit();
    stream.reset();
    EXPECT_EQ(failures.Messages(), QStringList{"Not editing "});
    EXPECT_EQ(Data.Photo().GetAsBytes(), PhotoOf(2));
}

} // namespace
