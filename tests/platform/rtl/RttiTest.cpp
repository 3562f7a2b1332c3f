#include "platform/rtl/Rtti.h"
#include "platform/rtl/Component.h"
#include "platform/rtl/StringList.h"
#include "platform/rtl/Types.h"
#include "platform/rtl/Variants.h"
#include "tests/support/Testing.h"

#include <QWidget>

using testing::ElementsAre;

namespace Sample {
Q_NAMESPACE
enum TShape { shRound, shSquare };
Q_ENUM_NS(TShape)
enum class TSide { sdLeft = 1, sdTop = 2, sdRight = 4 };
Q_DECLARE_FLAGS(TSides, TSide)
Q_FLAG_NS(TSides)
} // namespace Sample
using Sample::TShape;
using Sample::TSides;

class IPrintable {
public:
    virtual ~IPrintable() = default;
};
Q_DECLARE_INTERFACE(IPrintable, "{0F0E0D0C-0000-4000-8000-000000000001}")

using TAskEvent = TMethodOf<QObject*, const QString&, bool&>;

class TSampleBase : public TComponent, public IPrintable {
    Q_OBJECT
    Q_INTERFACES(IPrintable)
    Q_PROPERTY(QString Title MEMBER Title)
    Q_PROPERTY(int Count MEMBER Count)
public:
    using TComponent::TComponent;

    QString Title;
    int Count = 0;
};

class TSample : public TSampleBase {
    Q_OBJECT
    Q_PROPERTY(qint64 Size MEMBER Size)
    Q_PROPERTY(bool Enabled MEMBER Enabled)
    Q_PROPERTY(QChar Letter MEMBER Letter)
    Q_PROPERTY(TShape Shape MEMBER Shape)
    Q_PROPERTY(TSides Sides READ GetSides WRITE SetSides)
    Q_PROPERTY(Currency Price MEMBER Price)
    Q_PROPERTY(TDate Day MEMBER Day)
    Q_PROPERTY(double Ratio MEMBER Ratio)
    Q_PROPERTY(TFileName File MEMBER File)
    Q_PROPERTY(TColor Color MEMBER Color)
    Q_PROPERTY(QVariant Tag MEMBER Tag)
    Q_PROPERTY(TStringList* Lines MEMBER Lines)
    Q_PROPERTY(TAskEvent OnAsk MEMBER OnAsk)
    Q_PROPERTY(IPrintable* Printer MEMBER Printer)
    Q_PROPERTY(QSize Extent READ GetExtent)
public:
    Q_INVOKABLE explicit TSample(QObject* owner = nullptr) : TSampleBase(owner) {}

    Q_INVOKABLE void Answer(QObject*, const QString& question, bool& answer) { answer = question == Title; }
    TSides GetSides() const { return Sides; }
    void SetSides(TSides value) { Sides = value; }
    QSize GetExtent() const { throw Exception("no extent"); }

    qint64 Size = 0;
    bool Enabled = false;
    QChar Letter;
    TShape Shape = Sample::shRound;
    TSides Sides;
    Currency Price;
    TDate Day;
    double Ratio = 0;
    TFileName File;
    TColor Color;
    QVariant Tag;
    TStringList* Lines = nullptr;
    TAskEvent OnAsk;
    IPrintable* Printer = nullptr;
};

class TSampleWidget : public TAnnouncing<QWidget> {
    Q_OBJECT
    Q_PROPERTY(QString Caption READ windowTitle WRITE setWindowTitle)
};

TEST(Properties, AreListedAncestorsFirstWithTypeAndKind)
{
    QStringList listed;
    for (const TPropertyInfo& property : TClass::Of<TSample>().Properties())
        listed << property.Name() + " " + property.TypeName().section('<', 0, 0) + " " + KindName(property.Kind());
    EXPECT_THAT(listed, ElementsAre("Title QString tkUString", "Count int tkInteger", "Size qlonglong tkInt64",
                                    "Enabled bool tkEnumeration", "Letter QChar tkWChar", "Shape TShape tkEnumeration",
                                    "Sides TSides tkSet", "Price Currency tkFloat", "Day TDate tkFloat",
                                    "Ratio double tkFloat", "File TFileName tkUString", "Color TColor tkInteger",
                                    "Tag QVariant tkVariant", "Lines TStringList tkClass", "OnAsk TMethodOf tkMethod",
                                    "Printer IPrintable tkInterface", "Extent QSize tkRecord"));
    EXPECT_EQ(TClass::Of<TSampleWidget>().Properties().size(), 1u);
}

TEST(Properties, TakeTextsAndGiveThemBack)
{
    const struct {
        const char *Name, *Written, *Read;
    } cases[] = {
        {"title", "héllo", "héllo"},
        {"COUNT", " -12", "-12"},
        {"Size", "9007199254740993", "9007199254740993"},
        {"Enabled", "true", "True"},
        {"Letter", "ü", "ü"},
        {"Shape", "SHSQUARE", "shSquare"},
        {"Sides", "[sdRight, sdLeft]", "sdLeft,sdRight"},
        {"Sides", "", ""},
        {"Price", "19.99", "19.99"},
        {"Day", "2020-02-29", "2020-02-29"},
        {"Ratio", "0.1", "0.1"},
        {"File", "/tmp/a.db", "/tmp/a.db"},
        {"Color", "255", "255"},
        {"Tag", "any", "any"},
    };
    TSample sample;
    for (const auto& [name, written, read] : cases) {
        SetPropValue(&sample, name, QString(written));
        EXPECT_EQ(VarToStr(GetPropValue(&sample, name)), read) << name;
    }
    EXPECT_EQ(sample.Shape, Sample::shSquare);
    EXPECT_EQ(sample.File.Value, "/tmp/a.db");
    EXPECT_EQ(sample.Color, TColor(255));
}

TEST(Properties, RefuseWhatDoesNotFit)
{
    TSample sample;
    const auto set = [&](const char* name, const QVariant& value) {
        return RaisedMessage([&] { SetPropValue(&sample, name, value); });
    };
    EXPECT_EQ(set("objectName", "x"), "Property objectName does not exist in class TSample");
    EXPECT_EQ(set("Shape", "shOval"), "Invalid value 'shOval' for property Shape");
    EXPECT_EQ(set("Shape", 7), "Invalid value 7 for property Shape");
    EXPECT_EQ(set("Count", qint64(1) << 40), "Invalid value 1099511627776 for property Count");
    EXPECT_EQ(set("Count", "many"), "Could not convert variant of type (String) into type (Integer)");
    EXPECT_EQ(set("Lines", QVariant::fromValue<QObject*>(&sample)), "Invalid class typecast");
    EXPECT_EQ(set("Extent", QSize()), "Property Extent is read-only");
    EXPECT_RAISES(GetPropValue(&sample, "Extent"), Exception, "no extent");
}

TEST(Properties, CopyObjectsAndInterfacesByReference)
{
    TStringList lines;
    TSample source, target;
    source.Lines = &lines;
    source.Printer = &source;
    for (const char* name : {"Lines", "Printer"})
        SetPropValue(&target, name, GetPropValue(&source, name));
    EXPECT_EQ(target.Lines, &lines);
    EXPECT_EQ(target.Printer, source.Printer);
}

TEST(Methods, AreBoundToEventsByName)
{
    TSample source, target;
    target.Title = "sure?";
    const TPropertyInfo& event = ClassOf(&source).GetProperty("onask");
    const TMethodInfo* method = ClassOf(&target).FindMethod("answer");
    ASSERT_NE(method, nullptr);
    EXPECT_THAT(method->ParameterTypes(), ElementsAre("QObject*", "QString", "bool&"));
    EXPECT_EQ(event.EventParameterTypes(), method->ParameterTypes());

    event.SetEvent(&source, method->Bind(&target));
    bool answer = false;
    source.OnAsk(&source, "sure?", answer);
    EXPECT_TRUE(answer);
    EXPECT_TRUE(event.GetEvent(&source) == method->Bind(&target));
    EXPECT_EQ(ClassOf(&target).FindMethod("deleteLater"), nullptr);
}

TEST(Classes, AreCreatedByNameAndKnowTheInterfacesOfTheirAncestors)
{
    RegisterClass<TSampleBase, IPrintable>();
    RegisterClass<TSample>();
    EXPECT_EQ(FindClass("tsample").CreateAs<TSampleBase>()->ClassName(), "TSample");
    EXPECT_TRUE(TClass::Of<TSample>().Supports<IPrintable>());
    EXPECT_FALSE(TClass::Of<TComponent>().Supports<IPrintable>());
    EXPECT_RAISES(FindClass("TNone"), EClassNotFound, "Class TNone not found");
    EXPECT_RAISES(TClass::Of<TSampleBase>().Create(), Exception, "Constructor not found for class TSampleBase");
    EXPECT_THROW(TClass::Of<TSample>().CreateAs<TStringList>(), EInvalidCast);
}

#include "RttiTest.moc"
