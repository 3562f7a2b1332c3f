// Replies that a real storage cannot be made to give on demand.

#include "erp/foundation/cloud/AmazonStorageService.h"
#include "erp/foundation/cloud/Populators.h"
#include "tests/support/files/TestFiles.h"
#include "tests/support/http/RecordingServer.h"

#include <QUrl>

using testing::ElementsAre;
using testing::IsEmpty;

namespace {

THttpResponse Page(const QByteArray& blobs, const QByteArray& marker = {})
{
    return {200, "<EnumerationResults><Blobs>" + blobs + "</Blobs><NextMarker>" + marker +
                     "</NextMarker></EnumerationResults>"};
}

QByteArray Blob(const QByteArray& name, const QByteArray& properties = {})
{
    return "<Blob><Name>" + name + "</Name><Properties>" + properties + "</Properties></Blob>";
}

class StorageReplies : public testing::Test {
protected:
    TCloudConnection Account(TCloudConnectionType type) const
    {
        return {type, "test", "account", "a2V5", Server.Url(), Server.Url()};
    }

    void ServeTwoPages(const THttpResponse& first, const THttpResponse& second)
    {
        Server.SetHandler(
            [=](const TServerRequest& request) { return request.Target.contains("=next%21") ? second : first; });
    }

    TRecordingServer Server;
    TAzurePopulator Azure{Account(cctAzure)};
};

} // namespace

TEST_F(StorageReplies, AListingFollowsItsMarkersAndABlobWithoutADateIsNew)
{
    ServeTwoPages(Page(Blob("1/OLD", "<Last-Modified>Sun, 01 Jan 2023 02:00:00 GMT</Last-Modified>"
                                     "<Content-Length>5000000000</Content-Length>"),
                       "next!"),
                  Page(Blob("1/UNDATED")));

    const TCloudListing listing = Azure.SetPath("box", "1");

    ASSERT_THAT(listing.keys(), ElementsAre("OLD", "UNDATED"));
    EXPECT_EQ(listing["OLD"].DateTime.toString(Qt::ISODate), "2022-12-31T23:00:00-03:00");
    EXPECT_EQ(listing["OLD"].DiaSemana, "Domingo");
    EXPECT_EQ(listing["OLD"].Size, 5'000'000'000);
    EXPECT_LT(listing["UNDATED"].DateTime.secsTo(QDateTime::currentDateTime()), 600);
}

TEST_F(StorageReplies, OnlyAMissingContainerGivesAnEmptyListing)
{
    const THttpResponse noContainer{404, "<Error><Code>ContainerNotFound</Code></Error>"};
    Server.SetReply(noContainer);
    EXPECT_THAT(Azure.SetPath("box", ""), IsEmpty());

    for (const THttpResponse& reply :
         {THttpResponse{404}, {500}, {200, "<html>Log in first</html>"}, {200, ""}, {302}}) {
        Server.SetReply(reply);
        EXPECT_THROW(Azure.SetPath("box", ""), ENetError) << reply.Status;
    }
    for (const THttpResponse& later : {THttpResponse{500}, noContainer}) {
        ServeTwoPages(Page(Blob("a"), "next!"), later);
        EXPECT_THROW(Azure.SetPath("box", ""), ENetError);
    }
}

TEST_F(StorageReplies, NoBlobIsDownloadedOutOfItsFolder)
{
    const TTempFolder local;
    Server.SetReply(Page(Blob("1/../../evil") + Blob("1/..\\..\\evil") + Blob("1/good")));

    EXPECT_FALSE(Azure.DownloadFile({"box", "", "1", cftFolder}, local.Path("in/here")));
    EXPECT_FALSE(Azure.DownloadFile({"box", "", local.Path("absolute")}, local.Path("in/here")));
    EXPECT_FALSE(Azure.DownloadFile({"", "", "..", cftContainer}, local.Path("in/here")));
    Azure.FinishTransfers();

    EXPECT_THAT(FilesBelow(local.Path()), ElementsAre("in/here/1/good"));
}

TEST_F(StorageReplies, AnEntryWithoutANameAndTheRootAreNeverDeleted)
{
    for (const TCloudFile& entry : {TCloudFile{"box"}, {"box", "", "", cftFolder}, {"", "", "$root", cftContainer}})
        EXPECT_FALSE(Azure.DeleteFile(entry));
    EXPECT_THAT(Server.Requests(), IsEmpty());
}

TEST_F(StorageReplies, TableRowsComeFromAllPages)
{
    ServeTwoPages({200, R"({"value":[{"RowKey":"1"}]})", {{"x-ms-continuation-NextPartitionKey", "next!"}}},
                  {200, R"({"value":[{"RowKey":"2","Count":3}]})"});
    EXPECT_EQ(Azure.QueryEntities("T", "k").value().size(), 2);

    Server.SetReply({200, "<feed/>"});
    EXPECT_FALSE(Azure.QueryEntities("T", "k"));
    EXPECT_EQ(Azure.QueryEntitiesXML("T", "k"), "<feed/>");
    EXPECT_RAISES(Azure.InsertEntity("", {}), Exception, "Tabela não pode ser vazia.\rTAzurePopulator.InsertEntity");
}

TEST_F(StorageReplies, AmazonListsAndUploadsInItsOwnWay)
{
    const auto amazon = CreatePopulator(Account(CloudTypeOf("AMAZON")));
    ServeTwoPages(
        {200, "<ListBucketResult><NextContinuationToken>next!</NextContinuationToken>"
              "<Contents><Key>1/a</Key><Size>3</Size></Contents>"
              "<Contents><Key>1/sub_$folder$</Key></Contents></ListBucketResult>"},
        {200, "<ListBucketResult><CommonPrefixes><Prefix>1/sub/</Prefix></CommonPrefixes></ListBucketResult>"});

    const TCloudListing listing = amazon->SetPath("bucket", "1");
    EXPECT_THAT(listing.keys(), ElementsAre("a", "sub"));
    EXPECT_EQ(listing["sub"].FileType, cftFolder);

    const TTempFolder local;
    amazon->UploadFileThread({"my file", local.Write("f", "content")});
    EXPECT_THAT(amazon->FinishTransfers().Failed, IsEmpty());
    EXPECT_EQ(Server.Requests().last().Target + ' ' + Server.Requests().last().Body, "/bucket/1/my_file content");
}

// The example of a bucket listing in Amazon's description of the signature, with the made-up key that it uses.
TEST(AmazonSignature, MatchesThePublishedExample)
{
    TStorageRequest request{"GET", "", {{"max-keys", "2"}, {"prefix", "J"}}, {{"x-amz-date", "20130524T000000Z"}}};

    SignAmazonRequest(request, QUrl("https://examplebucket.s3.amazonaws.com"),
                      {.AccountName = "ID", .AccountKey = "wJalrXUtnFEMI/K7MDENG/bPxRfiCYEXAMPLEKEY"});

    EXPECT_EQ(request.Headers.Value("Authorization"),
              "AWS4-HMAC-SHA256 Credential=ID/20130524/us-east-1/s3/aws4_request,"
              "SignedHeaders=host;x-amz-content-sha256;x-amz-date,"
              "Signature=34b48302e7b5fa45bde8084f4b7868a86f0a534bc59db6670ed5711ef69dc6f7");
}
