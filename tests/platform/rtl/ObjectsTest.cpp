#include "platform/rtl/Component.h"
#include "platform/rtl/ObjectList.h"
#include "platform/rtl/Observers.h"
#include "tests/support/Testing.h"

#include <QWidget>

using testing::ElementsAre;

namespace {

/// Writes what happens to it into a shared log.
template <class Base>
class TRecording : public Base {
public:
    TRecording(QStringList& log, QString name) : Log(log), Name(std::move(name)) {}
    ~TRecording() override { Log << "~" + Name; }

    void Handle(QObject*)
    {
        Log << Name;
        if (const auto reaction = Reaction)
            reaction();
    }
    TNotifyEvent Handler() { return {this, &TRecording::Handle}; }

    QStringList& Log;
    QString Name;
    std::function<void()> Reaction;
};

using TRecorder = TRecording<TObject>;

} // namespace

TEST(Announcement, ComesBeforeTheDestructorHoweverTheObjectIsDeleted)
{
    const std::function<void(QWidget*)> ways[] = {
        [](QWidget* object) { delete object; },
        [](QWidget* object) { object->deleteLater(), ProcessEvents(); },
        [](QWidget* object) {
            QWidget parent;
            object->setParent(&parent);
        },
    };
    for (const auto& destroy : ways) {
        QStringList log;
        auto* widget = new TRecording<TAnnouncing<QWidget>>(log, "widget");
        const TEndWatch watch(widget, [&] { log << "end of " + widget->Name; });
        destroy(widget);
        EXPECT_THAT(log, ElementsAre("end of widget", "~widget"));
        EXPECT_EQ(watch.Subject(), nullptr);
    }
}

TEST(Announcement, ReachesWatchersOfStackObjectsAndOfPlainQtObjects)
{
    int ends = 0;
    TEndWatch first, second;
    {
        TObject ours;
        QObject plain;
        first.Watch(&ours, [&] { ++ends; });
        second.Watch(&plain, [&] { ++ends; });
    }
    EXPECT_EQ(ends, 2);
}

TEST(Announcement, SurvivesWatchesThatEndEachOtherOrFail)
{
    const THandledFailures failures;
    auto subject = std::make_unique<TObject>();
    QStringList log;
    std::unique_ptr<TEndWatch> first, second;
    first = std::make_unique<TEndWatch>(subject.get(), [&] {
        first.reset();
        second.reset();
        throw Exception("first failed");
    });
    second = std::make_unique<TEndWatch>(subject.get(), [&] { log << "second"; });
    const TEndWatch third(subject.get(), [&] { log << "third"; });
    subject.reset();
    EXPECT_THAT(log, ElementsAre("third"));
    EXPECT_THAT(failures.Messages(), ElementsAre("first failed"));
}

TEST(Announcement, AFailedConstructorFreesItsMemoryOnce)
{
    struct TFailing : TObject {
        TFailing() { throw Exception("no"); }
    };
    EXPECT_RAISES(new TFailing, Exception, "no");
}

TEST(Event, IsEqualByObjectAndFunctionAndEmptyOnceItsObjectEnds)
{
    QStringList log;
    auto a = std::make_unique<TRecorder>(log, "a");
    TRecorder b(log, "b");
    const TNotifyEvent event = a->Handler();
    EXPECT_TRUE(event == a->Handler());
    EXPECT_FALSE(event == b.Handler());

    const TEndWatch firesWhileEnding(a.get(), [&] { event(nullptr); });
    a.reset();
    event(nullptr);
    EXPECT_FALSE(event);
    EXPECT_THAT(log, ElementsAre("~a"));
}

TEST(Event, PassesReferencesAndMayBeReplacedByItsOwnHandler)
{
    TMethodOf<const QString&, QString&> event;
    event = [&event, suffix = QString("!")](const QString& in, QString& out) {
        event = nullptr;
        out = in + suffix;
    };
    QString answer;
    event("hello", answer);
    EXPECT_EQ(answer, "hello!");
}

TEST(Observers, SkipThoseDestroyedOrRemovedDuringTheNotification)
{
    QStringList log;
    TObserverList<TNotifyEvent> observers;
    auto a = std::make_unique<TRecorder>(log, "a");
    auto b = std::make_unique<TRecorder>(log, "b");
    TRecorder c(log, "c"), d(log, "d"), late(log, "late");
    for (TRecorder* observer : {a.get(), b.get(), &c, &d, &d})
        observers.Add(observer->Handler());
    a->Reaction = [&] {
        a.reset();
        b.reset();
        observers.Remove(c.Handler());
        observers.Add(late.Handler());
    };
    observers.Notify(nullptr);
    EXPECT_THAT(log, ElementsAre("a", "~a", "~b", "d"));
    EXPECT_EQ(observers.Count(), 2);
}

TEST(Observers, StopWhenAHandlerFreesTheSubject)
{
    QStringList log;
    auto observers = std::make_unique<TObserverList<TNotifyEvent>>();
    TRecorder a(log, "a"), b(log, "b");
    observers->Add(a.Handler());
    observers->Add(b.Handler());
    a.Reaction = [&] { observers.reset(); };
    observers->Notify(nullptr);
    EXPECT_THAT(log, ElementsAre("a"));
}

TEST(Component, FreesWhatItOwnsNewestFirstAndHearsOfRemovals)
{
    struct TListener : TComponent {
        void Notification(QObject* removed) override { Removed << removed->objectName(); }
        QStringList Removed;
    } listener;
    auto owner = std::make_unique<TComponent>();
    for (const char* name : {"table", "source", "forgotten"}) {
        auto* owned = new TComponent(owner.get());
        owned->SetName(name);
        listener.FreeNotification(owned);
    }
    listener.RemoveFreeNotification(owner->Components().last());
    owner.reset();
    EXPECT_THAT(listener.Removed, ElementsAre("source", "table"));
}

TEST(ObjectList, FreesOnlyWhatItOwnsAndNotWhatIsExtracted)
{
    QStringList log;
    std::unique_ptr<QObject> extracted;
    {
        TObjectList owning;
        TObjectList referring(TOwnership::RefersOnly);
        for (const char* name : {"deleted", "extracted", "replaced"})
            referring.Add(owning.GetItem(owning.Add(new TRecorder(log, name))));
        referring.Clear();
        owning.Delete(0);
        extracted.reset(owning.Extract(owning.GetItem(0)));
        owning.SetItem(0, new TRecorder(log, "last"));
        EXPECT_RAISES(owning.Delete(1), EListError, "List index out of bounds (1)");
    }
    EXPECT_THAT(log, ElementsAre("~deleted", "~replaced", "~last"));
}
