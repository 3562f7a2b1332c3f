#include "platform/firebird/Backups.h"
#include "platform/firebird/FirebirdClient.h"
#include "platform/system/StopFlag.h"
#include "tests/support/Testing.h"
#include "tests/support/firebird/TestFirebird.h"

#include <QBuffer>

#include <csignal>

using namespace std::chrono_literals;

namespace {

class ServerWatch : public testing::Test {
protected:
    ServerWatch()
    {
        Database->ExecSQL("create table T (ID integer, NAME varchar(4000))");
        Database->ExecSQL("insert into T select first 100 1, rpad('', 4000, 'xy') from rdb$fields");
    }

    /// Waits for rows that another transaction does not let go of.
    QString WaitForALock(std::chrono::seconds limit)
    {
        const auto other = Firebird.Connect(Path);
        other->StartTransaction();
        other->ExecSQL("update T set ID = 2");
        return RaisedMessage(
            [&] { Database->RunInTransaction([&] { Database->ExecSQL("delete from T"); }, {.LockTimeout = limit}); });
    }

    static QString Cause(const std::function<void()>& work) { return RaisedMessage(work).section(": ", -1); }

    const QString Silent = "the server has stopped answering";
    /// Of its two addresses, only one has a server.
    TTestFirebird Firebird{TFirebirdProtocol::Local};
    const QString Path = Firebird.Create(TTestDatabase::Empty);
    const std::unique_ptr<TFirebirdConnection> Database = Firebird.Connect(Path);
};

TEST_F(ServerWatch, EveryWaitOnASilentServerEndsAndOtherServersAreLeftAlone)
{
    const TTestFirebird healthy;
    const auto bystander = healthy.Connect(healthy.Create(TTestDatabase::Empty));
    const TLittlePatience patience;
    const TFirebirdServices services(Firebird.Server());
    QBuffer target;
    target.open(QIODevice::WriteOnly);

    EXPECT_EQ(Cause([&] { services.Backup(Path, target, [&](qint64) { Firebird.Freeze(); }); }), Silent);
    EXPECT_EQ(Cause([&] { services.ServerVersion(); }), Silent);
    EXPECT_EQ(Cause([&] { Firebird.Connect(Path); }), Silent);
    SetFirebirdPatience({});
    EXPECT_EQ(bystander->Open("select 1 from rdb$database").Row(0).Field(0).AsInteger(), 1);
}

TEST_F(ServerWatch, AStatementOnASilentServerEnds)
{
    Database->StartTransaction();
    Firebird.Freeze();
    const TLittlePatience patience;
    EXPECT_EQ(Cause([&] { Database->Open("select * from T"); }), Silent);
}

TEST_F(ServerWatch, AServerThatAnswersASecondConnectionMayTakeItsTime)
{
    const TLittlePatience patience;
    EXPECT_THAT(WaitForALock(5s).toStdString(), testing::HasSubstr("concurrent"));
}

TEST_F(ServerWatch, AProgramThatIsEndingWaitsOnlyALittleLonger)
{
    SetFirebirdPatience({.AtTheEnd = 100ms, .IsEnding = [] { return true; }});
    const auto endless = "execute block as begin while (1 = 1) do begin end end";
    Database->StartTransaction();
    EXPECT_EQ(Cause([&] { Database->ExecSQL(endless); }), "the program is ending, and the server has not finished");
    SetFirebirdPatience({});
}

TEST(FirebirdClientDeathTest, TheLibraryNeverHearsOfASignal)
{
    GTEST_FLAG_SET(death_test_style, "threadsafe");
    const auto program = [] {
        const auto handler = [] {
            struct sigaction action = {};
            sigaction(SIGTERM, nullptr, &action);
            return action.sa_handler;
        };
        TStopFlag stop;
        stop.SetOnTermination();
        const auto ours = handler();
        const TFirebirdClient client([&] { return stop.IsSet(); });
        const TTestFirebird firebird;
        firebird.Connect(firebird.Create(TTestDatabase::Empty));
        return handler() == ours ? 7 : 1;
    };
    EXPECT_EXIT(std::exit(program()), testing::ExitedWithCode(7), "");
}

TEST(FirebirdClientDeathTest, TheLibraryReturnsAlsoBehindAnInterruptedWait)
{
    GTEST_FLAG_SET(death_test_style, "threadsafe");
    const auto program = [](bool connects) {
        // As in an installed server's configuration: the library looks into the folder for such files.
        const TTempFolder root;
        root.Write("port.conf", "RemoteServicePort = 1\n");
        root.Write("firebird.conf", "include port.conf\n");
        qputenv("FIREBIRD", root.Path().toUtf8());
        alarm(20);
        {
            const TFirebirdClient client([] { return false; });
            errno = EINTR;
            if (connects)
                RaisedMessage([] { TFirebirdServices({.Port = 1}).ServerVersion(); });
            errno = EINTR;
        }
        return 7;
    };
    for (const bool connects : {false, true})
        EXPECT_EXIT(std::exit(program(connects)), testing::ExitedWithCode(7), "") << connects;
}

} // namespace
