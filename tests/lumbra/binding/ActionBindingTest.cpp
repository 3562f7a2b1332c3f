#include "lumbra/binding/ActionBinding.h"

#include "platform/rtl/Format.h"
#include "tests/lumbra/binding/Panel.h"
#include "tests/support/Testing.h"

using testing::ElementsAre;

class TCommands : public TObject {
    Q_OBJECT
public:
    TCommands(QString name, QStringList& calls) : FName(std::move(name)), FCalls(calls) {}

    Q_INVOKABLE void Run(QObject* sender)
    {
        FCalls.append(FName + u' ' + ClassOf(sender).Name());
        OnRun(this);
    }
    Q_INVOKABLE void Refuse(QObject*, bool& allowed) { FCalls.append(std::exchange(allowed, false) ? "yes" : "no"); }
    Q_INVOKABLE void Open(QObject*, const QString& file, qint64 row, const QList<QObject*>& objects, Panel::TSide side)
    {
        FCalls.append(Format("%s %d %d %d", file, row, objects.size(), int(side)));
    }
    Q_INVOKABLE void Look(QObject*, bool) {}
    Q_INVOKABLE int Count(QObject*) { return 0; }

    TNotifyEvent OnRun;

private:
    QString FName;
    QStringList& FCalls;
};

namespace {

class ActionBindings : public testing::Test {
protected:
    ActionBindings()
    {
        Bindings.Add(View.get(), "OnChange", First.get(), "Run");
        Bindings.Add(View.get(), "onchange", Second.get(), "RUN");
    }

    QStringList Fire()
    {
        View->OnChange(View.get());
        return std::exchange(Calls, {});
    }

    TActionBinding Bindings;
    QStringList Calls;
    std::unique_ptr<TPanel> View = std::make_unique<TPanel>();
    std::unique_ptr<TCommands> First = std::make_unique<TCommands>("first", Calls);
    std::unique_ptr<TCommands> Second = std::make_unique<TCommands>("second", Calls);
};

TEST_F(ActionBindings, TargetsAreCalledInOrderUntilTheyAreRemoved)
{
    EXPECT_THAT(Fire(), ElementsAre("first TPanel", "second TPanel"));
    Bindings.Remove(View.get(), "OnChange", First.get(), "run");
    Bindings.Remove(View.get(), "OnAsk", Second.get(), "Run");
    EXPECT_THAT(Fire(), ElementsAre("second TPanel"));
    Bindings.RemoveBindingsForObject(Second.get());
    EXPECT_FALSE(View->OnChange);
    Bindings.Add(View.get(), "OnChange", First.get(), "Run");
    EXPECT_THAT(Fire(), ElementsAre("first TPanel"));
}

TEST_F(ActionBindings, ArgumentsOfAnyTypeArriveAndReferencesAreShared)
{
    Bindings.Add(View.get(), "OnAsk", First.get(), "Refuse");
    Bindings.Add(View.get(), "OnAsk", Second.get(), "Refuse");
    Bindings.Add(View.get(), "OnOpen", First.get(), "Open");
    bool allowed = true;
    View->OnAsk(View.get(), allowed);
    View->OnOpen(View.get(), "a.db", 5'000'000'000, {View.get()}, Panel::sdRight);
    EXPECT_FALSE(allowed);
    EXPECT_THAT(Calls, ElementsAre("yes", "no", "a.db 5000000000 1 2"));
}

TEST_F(ActionBindings, EveryTargetIsCheckedAndRefusalsChangeNothing)
{
    View->OnOpen = [](auto&&...) {};
    const std::array<QString, 3> cases[] = {
        {"ondestroy", "Run", "OnDestroy cannot be bound"},
        {"Caption", "Run", "Method not found TPanel.Caption"},
        {"OnChange", "Walk", "Method Walk not found in TCommands"},
        {"OnChange", "Count", "Method types do not match for Count and "},
        {"OnChange", "Refuse", "Number of parameters do not match for Refuse and "},
        {"OnAsk", "Look", "Type of parameters do not match for Look and "},
        {"OnChange", "run", "Action binding already exists"},
        {"OnOpen", "Open", "Source event handler already assigned"},
    };
    for (const auto& row : cases) {
        const auto add = [&] { Bindings.Add(View.get(), row[0], First.get(), row[1]); };
        EXPECT_EQ(RaisedMessage<EBindingException>(add).left(row[2].size()), row[2]);
    }
    EXPECT_FALSE(View->OnAsk);
    EXPECT_THAT(Fire(), ElementsAre("first TPanel", "second TPanel"));
}

TEST_F(ActionBindings, TargetFreedWhileTheEventFiresIsSkipped)
{
    First->OnRun = [&](QObject*) {
        Second.reset();
        First.reset();
    };
    EXPECT_THAT(Fire(), ElementsAre("first TPanel"));
    EXPECT_FALSE(View->OnChange);
}

TEST_F(ActionBindings, SourceFreedWhileItsEventFiresCallsNobodyElse)
{
    First->OnRun = [&](QObject*) { View.reset(); };
    EXPECT_THAT(Fire(), ElementsAre("first TPanel"));
}

TEST_F(ActionBindings, FailureReachesWhoeverFiredTheEvent)
{
    First->OnRun = [](QObject*) { throw Exception("Refused"); };
    EXPECT_RAISES(Fire(), Exception, "Refused");
    EXPECT_THAT(Calls, ElementsAre("first TPanel"));
}

} // namespace

#include "ActionBindingTest.moc"
