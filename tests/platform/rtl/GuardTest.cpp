#include "platform/rtl/Guard.h"
#include "platform/rtl/MainThread.h"
#include "tests/support/Testing.h"

#include <QPushButton>
#include <QScopeGuard>

#include <future>

using testing::ElementsAre;

TEST(Guard, AFailureInASlotReachesTheHandlerAfterQtsCallHasReturned)
{
    QStringList log;
    const auto former =
        SetExceptionHandler([&](const Exception& failure) { log << failure.ClassName() + ": " + failure.Message(); });
    const auto restore = qScopeGuard([&] { SetExceptionHandler(former); });
    QPushButton button;
    ConnectGuarded(&button, &QPushButton::clicked, &button, [](bool) { throw EDatabaseError("disk full"); });
    ConnectGuarded(&button, &QPushButton::clicked, &button, [] { throw EAbort(); });
    ConnectGuarded(&button, &QPushButton::clicked, &button, [] { throw std::runtime_error("foreign"); });

    button.click();
    log << "returned";
    ProcessEvents();
    EXPECT_THAT(log, ElementsAre("returned", "EDatabaseError: disk full", "Exception: foreign"));
}

TEST(MainThread, RunsCallsOfOtherThreadsAndHandsFailuresBack)
{
    auto worker = std::async(std::launch::async, [] {
        bool onMain = false;
        EXPECT_TRUE(MainThread::Synchronize([&] { onMain = MainThread::IsCurrent(); }));
        EXPECT_TRUE(onMain && !MainThread::IsCurrent());
        EXPECT_RAISES(MainThread::Synchronize([] { throw EStreamError("broken"); }), EStreamError, "broken");
    });
    EXPECT_TRUE(WaitUntil([&] { return worker.wait_for(std::chrono::seconds(0)) == std::future_status::ready; }));
}

TEST(MainThread, ServesAndWithdrawsCallsByTag)
{
    const int served = 0, withdrawn = 0;
    QStringList log;
    MainThread::Post([&] { log << "plain"; });
    MainThread::Post([&] { log << "served"; }, &served);
    auto worker =
        std::async(std::launch::async, [&] { return MainThread::Synchronize([&] { log << "never"; }, &withdrawn); });
    while (worker.wait_for(std::chrono::milliseconds(1)) != std::future_status::ready)
        MainThread::Withdraw(&withdrawn);
    EXPECT_FALSE(worker.get());
    MainThread::ProcessPending(&served);
    ProcessEvents();
    EXPECT_THAT(log, ElementsAre("served", "plain"));
}

TEST(MainThread, GoesOnWhileOneCallWaitsInALoopOfItsOwn)
{
    bool second = false;
    MainThread::Post([&] { EXPECT_TRUE(WaitUntil([&] { return second; })); });
    MainThread::Post([&] { second = true; });
    EXPECT_TRUE(MainThread::ProcessPending());
}
