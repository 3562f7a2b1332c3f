#include "lumbra/core/objects/JSONSerializer.h"

#include "tests/lumbra/core/SampleObjects.h"
#include "tests/support/Testing.h"

#include <bit>
#include <cmath>
#include <random>

using testing::ElementsAre;

class TSelfWriting : public TObject, public IJSONObjectSerializer, public IAcceptsAnyJSONType {
    Q_OBJECT
    Q_INTERFACES(IJSONObjectSerializer)
public:
    TJSONValue ToJSON(TJSONAllocator& allocator) const override { return {*ParseJSON(Content), allocator}; }
    void FromJSON(const TJSONValue& value) override { Content = JSONToText(value); }

    QByteArray Content;
};

class TWithEvent : public TObject {
    Q_OBJECT
    Q_PROPERTY(QObject* Partner MEMBER Partner)
    Q_PROPERTY(TNotifyEvent OnChange MEMBER OnChange)
public:
    QObject* Partner = nullptr;
    TNotifyEvent OnChange;
};

namespace {

class JSONSerializer : public testing::Test {
protected:
    JSONSerializer()
    {
        RegisterClass<TSampleItem>();
        RegisterClass<TSampleFile>();
        RegisterClass<TSampleSettings>();
        Settings.Fill();
    }

    static QString Document(const QString& members)
    {
        return R"({"Type":"tsamplesettings","Value":{)" + members + "}}";
    }
    static QString FilesWith(const QString& item)
    {
        return Document(R"("Files":{"Type":"TSampleList","Value":{"Items":[{"Type":"TSampleItem","Value":{}},)" + item +
                        "]}}");
    }

    TSampleSettings Settings;
};

TEST_F(JSONSerializer, SettingsGoToTheStoredFormAndBack)
{
    const QString text = ObjectToJSON(&Settings);
    EXPECT_EQ(text,
              R"({"Type":"TSampleSettings","Value":{"Width":-7,"Size":9007199254740993,"Zoom":0.1,"Saved":45000.25,)"
              R"("Visible":true,"Shape":"shFlat","Edges":"edLeft,edRight",)"
              R"("Recent":{"Type":"TStringList","Value":{"Items":["\u00E9\uD83D\uDE00",""]}},)"
              R"("Files":{"Type":"TSampleList","Value":{"Items":[{"Type":"TSampleItem","Value":{"Name":"plain"}},)"
              R"({"Type":"TSampleFile","Value":{"Name":"file","Path":"\/tmp\/a"}}]}}}})");
    TSampleSettings read;
    read.Files.AddNamed("former");
    EXPECT_TRUE(JSONToObject(text, &read));
    EXPECT_THAT(GetChangedProperties(&Settings, &read), testing::IsEmpty());
}

TEST_F(JSONSerializer, DoublesComeBackExactly)
{
    std::mt19937_64 random(1);
    TSampleSettings written;
    for (int i = 0; i < 2000; ++i) {
        written.Zoom = std::bit_cast<double>(random());
        if (std::isfinite(written.Zoom)) {
            JSONToObject(ObjectToJSON(&written), &Settings);
            ASSERT_EQ(Settings.Zoom, written.Zoom);
        }
    }
    written.Zoom = NAN;
    EXPECT_THROW(ObjectToJSON(&written), EConvertError);
}

TEST_F(JSONSerializer, OnlyMembersOfExactlyTheRightNameAreRead)
{
    JSONToObject(Document(R"("Unknown":1,"zoom":5,"Width":4294967298,"Edges":"")"), &Settings);
    EXPECT_EQ(Settings.Zoom, 0.1);
    EXPECT_EQ(Settings.Width, 2);
    EXPECT_EQ(Settings.Edges, Sample::TEdges());
    EXPECT_EQ(Settings.Files.Count(), 2);
}

TEST_F(JSONSerializer, TextThatIsNoJSONChangesNothing)
{
    const QString whole = Document(R"("Width":1)");
    const QString bottomless = QString(100'000, u'[') + QString(100'000, u']');
    for (const QString& text : {QString(), whole.chopped(1), whole + "x", bottomless})
        EXPECT_FALSE(JSONToObject(text, &Settings));
    EXPECT_EQ(Settings.Width, -7);
}

TEST_F(JSONSerializer, ExtremeNumbersAreReadOrRefusedWithoutHarm)
{
    const QString zeros(400, u'0');
    for (const QString& tiny : {QString("1e-400"), QString("1e-2147483649"), QString("123456789012345678901e-360"),
                                "0." + zeros + "1", QString("0e400"), QString("0.0e-330")}) {
        Settings.Zoom = 1;
        EXPECT_TRUE(!JSONToObject(Document("\"Zoom\":" + tiny), &Settings) || Settings.Zoom == 0) << tiny;
    }
}

TEST_F(JSONSerializer, DamagedDocumentsRaiseAndLeaveListsWhole)
{
    const QString invalidCast = EInvalidCast().Message();
    const std::pair<QString, QString> cases[] = {
        {"[]", invalidCast},
        {"{}", "Field [Type] not found in JSONToObject"},
        {R"({"Type":"TOther","Value":{}})", "Class type mismatch in JSONToObject"},
        {R"({"Type":"TSampleSettings","Value":1})", "Field [Value] not found in JSONToObject"},
        {Document(R"("Width":"1")"), invalidCast},
        {Document(R"("Size":1e300)"), invalidCast},
        {Document(R"("Visible":1)"), invalidCast},
        {Document(R"("Shape":"shOval")"), "Invalid value 'shOval' for property Shape"},
        {Document(R"("Recent":{})"), "Field [Type] not found in JSONToObject"},
        {Document(R"("Recent":{"Type":"TStringList","Value":{"Items":["a",1]}})"), invalidCast},
        {FilesWith(R"({"Type":"TUnknown","Value":{}})"), "Class TUnknown not found"},
        {FilesWith(R"({"Type":"TSampleSettings","Value":{}})"), invalidCast},
        {FilesWith(R"({"Type":"TSampleItem","Value":{"Name":"refused"}})"), "This name is refused"},
    };
    const QString before = ObjectToJSON(&Settings);
    for (const auto& [text, message] : cases) {
        const QString& damaged = text;
        EXPECT_RAISES(JSONToObject(damaged, &Settings), Exception, message) << text;
        EXPECT_EQ(ObjectToJSON(&Settings), before) << text;
    }
}

TEST_F(JSONSerializer, ObjectMayKeepItsOwnContentUnderAnyTypeName)
{
    TSelfWriting object;
    JSONToObject(QString(R"({"Type":"TFormerName","Value":{"b":1,"a":[2]}})"), &object);
    EXPECT_EQ(ObjectToJSON(&object), R"({"Type":"TSelfWriting","Value":{"b":1,"a":[2]}})");
}

TEST_F(JSONSerializer, NullIsAnEmptyDocumentAndEventsAreRefused)
{
    TWithEvent object;
    EXPECT_EQ(ObjectToJSON(nullptr), "{}");
    EXPECT_TRUE(JSONToObject(QString(R"({"Type":"TWithEvent","Value":{"Partner":{}}})"), &object));
    EXPECT_RAISES(ObjectToJSON(&object), Exception,
                  "TSerializer: Unsupported property type: TWithEvent.OnChange :tkMethod");
}

} // namespace

#include "JSONSerializerTest.moc"
