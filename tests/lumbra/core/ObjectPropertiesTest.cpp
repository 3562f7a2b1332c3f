#include "lumbra/core/objects/ObjectProperties.h"

#include "lumbra/core/Exceptions.h"
#include "lumbra/core/ServiceLocator.h"
#include "tests/lumbra/core/SampleObjects.h"
#include "tests/support/Testing.h"

using testing::ElementsAre;

class IGreeter {
public:
    virtual ~IGreeter() = default;
    virtual QString Greeting() const = 0;
};
Q_DECLARE_INTERFACE(IGreeter, "f12f5db3-460e-4e29-8fbc-4c17940ca85e")

class TGreeter : public TSampleItem, public IGreeter {
    Q_OBJECT
    Q_INTERFACES(IGreeter)
    Q_PROPERTY(TNotifyEvent OnGreet MEMBER OnGreet)
public:
    Q_INVOKABLE explicit TGreeter(QString name = "new") : TSampleItem(std::move(name)) {}
    QString Greeting() const override { return GetName(); }

    TNotifyEvent OnGreet;
};

class TWithBytes : public TObject {
    Q_OBJECT
    Q_PROPERTY(QByteArray Bytes MEMBER Bytes)
public:
    Q_INVOKABLE TWithBytes() = default;

    QByteArray Bytes;
};

namespace {

TEST(ObjectProperties, CloneIsEqualAndSharesNothing)
{
    TSampleSettings original;
    original.Fill();
    const std::unique_ptr<TSampleSettings> clone = CloneObject(&original);
    EXPECT_TRUE(SameObjectProperties(&original, clone.get()));
    EXPECT_EQ(clone->Files[1]->ClassName(), "TSampleFile");

    clone->Files[1]->SetName("other");
    EXPECT_THAT(GetChangedProperties(&original, clone.get()), ElementsAre("Files"));
    EXPECT_THAT(GetChangedProperties(&original, std::make_unique<TSampleSettings>().get()),
                ElementsAre("Width", "Size", "Zoom", "Saved", "Visible", "Shape", "Edges", "Recent", "Files"));
}

TEST(ObjectProperties, OrderClassAndHandlersMakeADifference)
{
    TSampleList list;
    list.AddNamed("a");
    list.AddNamed("b");
    const auto swapped = CloneObject(&list);
    swapped->Exchange(0, 1);
    EXPECT_FALSE(SameObjectProperties(&list, swapped.get()));
    EXPECT_FALSE(SameObjectProperties(&list, nullptr));
    EXPECT_THAT(GetChangedProperties(&list, list[0]), ElementsAre("ClassType"));

    TGreeter greeter;
    greeter.OnGreet = [](QObject*) {};
    const auto twin = CloneObject(&greeter);
    EXPECT_TRUE(SameObjectProperties(&greeter, twin.get()));
    twin->OnGreet = nullptr;
    EXPECT_FALSE(SameObjectProperties(&greeter, twin.get()));
}

TEST(ObjectProperties, FailuresNameClassAndProperty)
{
    TSampleItem base("a");
    TSampleFile derived;
    CopyObjectProperties(&base, &derived);
    EXPECT_EQ(derived.GetName(), "a");
    EXPECT_RAISES(CopyObjectProperties(&derived, &base), Exception, "Cannot copy TSampleFile to TSampleItem");

    const TWithBytes bytes;
    EXPECT_RAISES(SameObjectProperties(&bytes, std::make_unique<TWithBytes>().get()), Exception,
                  "Can not compare property TWithBytes.Bytes");
    try {
        CloneObject(&bytes);
        FAIL();
    } catch (const Exception& failure) {
        EXPECT_EQ(failure.Message(), "Can not copy property TWithBytes.Bytes");
        EXPECT_EQ(ExceptionMessage(failure.Inner()), "Unsupported property type: Bytes");
    }
}

struct TUnreflected : TSampleItem {};

TEST(ObjectProperties, ClassThatPassesForItsAncestorIsNotCloned)
{
    const TUnreflected object;
    EXPECT_RAISES(CloneObject(&object), Exception, "Error creating class: expected TUnreflected actual TSampleItem");
}

class TAnyPathComparer : public TPropertyComparer {
    QMetaType GetTypeInfo() const override { return QMetaType::fromType<TFileName>(); }
    bool SameProperty(const QObject*, const QObject*, const TPropertyInfo&) const override { return true; }
};

TEST(ObjectProperties, ComparerIsChosenByDeclaredType)
{
    TSampleFile a("a");
    const TSampleFile b("b");
    a.Path = QString("x");
    TPropertyComparer::RegisterComparer(std::make_unique<TAnyPathComparer>());
    EXPECT_RAISES(TPropertyComparer::RegisterComparer(std::make_unique<TAnyPathComparer>()), Exception,
                  "Property comparer already registered");
    EXPECT_THAT(GetChangedProperties(&a, &b), ElementsAre("Name"));
    TPropertyComparer::UnregisterComparer(GetPropertyTypeInfo(&a, "path"));
    EXPECT_THAT(GetChangedProperties(&a, &b), ElementsAre("Name", "Path"));
}

TEST(Services, EarliestLivingFactoryAnswers)
{
    EXPECT_RAISES(GetService<IGreeter>(), Exception,
                  "Service factory not found for {F12F5DB3-460E-4E29-8FBC-4C17940CA85E}");
    auto shared = std::make_unique<TGreeter>("shared");
    auto first = RegisterService<TGreeter, IGreeter>(shared.get());
    const auto second = RegisterServiceClass<TGreeter, IGreeter>();
    EXPECT_EQ(GetService<IGreeter>().get(), shared.get());
    EXPECT_EQ(TryGetService<IGreeter>().get(), shared.get());

    shared.reset();
    EXPECT_EQ(TryGetService<IGreeter>(), nullptr);
    first.reset();
    EXPECT_EQ(GetService<IGreeter>()->Greeting(), "new");
}

TEST(CustomException, ParametersIgnoreCaseAndKeepTheirOrder)
{
    ECustomException failure("no such table");
    failure.SetParam("SQL", "select 1");
    failure.SetParam("File", "a.db");
    failure.SetParam("sql", "select 2");
    QStringList fields;
    failure.AddDataFields(fields);
    EXPECT_THAT(fields, ElementsAre("SQL=select 2", "File=a.db"));
    EXPECT_EQ(failure.GetParam("FILE"), "a.db");
    EXPECT_EQ(failure.GetParam("ErrorCode"), "");
}

} // namespace

#include "ObjectPropertiesTest.moc"
