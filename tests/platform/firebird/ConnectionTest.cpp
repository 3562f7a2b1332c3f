#include "platform/firebird/Query.h"
#include "platform/system/StopFlag.h"
#include "tests/support/Testing.h"
#include "tests/support/firebird/TestFirebird.h"

#include <QScopedValueRollback>

#include <algorithm>
#include <csignal>
#include <dlfcn.h>
#include <future>
#include <ibase.h>

using namespace std::chrono_literals;
using testing::HasSubstr;

namespace {

/// Lets transactions look like those of a Firebird 4 server with its own settings, which the tests don't have.
bool IsReadConsistent = false;

} // namespace

extern "C" ISC_STATUS isc_transaction_info(ISC_STATUS* status, isc_tr_handle* transaction, short itemsSize,
                                           const char* items, short replySize, char* reply)
{
    static const auto ask = reinterpret_cast<decltype(&isc_transaction_info)>(dlsym(RTLD_NEXT, "isc_transaction_info"));
    if (!IsReadConsistent)
        return ask(status, transaction, itemsSize, items, replySize, reply);
    std::ranges::copy(QByteArray::fromHex("080200030201"), reply);
    return 0;
}

namespace {

class FirebirdConnection : public testing::Test {
protected:
    FirebirdConnection() { Database.ExecSQL("create table T (ID integer not null primary key, NAME varchar(20))"); }

    TFirebirdRows Select(const QString& expression, const TFirebirdParams& params = {})
    {
        return Database.Open("select " + expression + " as V from rdb$database", params);
    }
    int CountSeenByOthers()
    {
        return Firebird.Connect(Path)->Open("select count(*) from T").Row(0).Field(0).AsInteger();
    }

    TTestFirebird Firebird{TFirebirdProtocol::Embedded};
    QString Path = Firebird.Create(TTestDatabase::Empty);
    TFirebirdConnection Database{Firebird.Server(), Path};
};

TEST_F(FirebirdConnection, ValuesComeBackAsTheyWereBound)
{
    const QString longText = QString("ação € ").repeated(20'000);
    const struct {
        const char* Type;
        QVariant Value;
        QString Expected;
    } cases[] = {
        {"smallint", -7, "-7"},
        {"integer", "42", "42"},
        {"bigint", 9'007'199'254'740'993LL, "9007199254740993"},
        {"numeric(18,4)", QVariant::fromValue(Currency::FromScaled(-900'719'925'474'099'301)), "-90071992547409.9301"},
        {"numeric(9,2)", -0.05, "-0.05"},
        {"double precision", 0.1, "0.1"},
        {"float", 1.5, "1.5"},
        {"boolean", true, "1"},
        {"char(10)", " a", " a"},
        {"varchar(10)", "a  ", "a  "},
        {"varchar(10)", QString(), ""},
        {"varchar(20)", "São “€” 日😀", "São “€” ??"},
        {"blob sub_type text", longText, longText},
        {"date", QDate(1850, 2, 28), "1850-02-28"},
        {"time", QTime(23, 59, 58), "23:59:58"},
        {"timestamp", QDateTime(QDate(2018, 11, 4), QTime(0, 30), Qt::UTC), "2018-11-04 00:30:00"},
    };
    for (const auto& [type, value, expected] : cases) {
        const QString cast = QString("cast(:P as %1)").arg(type);
        const TFirebirdRows rows = Select(cast, {{"p", value}});
        EXPECT_FALSE(rows.Row(0)["v"].IsNull()) << type;
        EXPECT_EQ(rows.Row(0)["v"].AsString(), expected) << type;
        EXPECT_TRUE(Select(cast, {{"P", {}}}).Row(0)["V"].IsNull()) << type;
    }
}

TEST_F(FirebirdConnection, TextsAreStoredAsWindows1252AndBytesUntouched)
{
    EXPECT_EQ(
        Select("cast(cast(:P as varchar(3)) as varchar(3) character set octets)", {{"P", "€ç"}}).Row(0)["V"].AsBytes(),
        "\x80\xE7");
    const QByteArray bytes("\0\x80 \xFF ", 5);
    EXPECT_EQ(Select("cast(:P as blob)", {{"P", bytes}}).Row(0)["V"].AsBytes(), bytes);

    Database.ExecSQL("insert into T values (1, 'maçã')");
    TFirebirdConnection utf8(Firebird.Server(), Path, TFirebirdCharset::Utf8);
    EXPECT_EQ(utf8.Open("select NAME from T where NAME = :N", {{"N", "maçã"}}).Row(0)["NAME"].AsString(), "maçã");
}

TEST_F(FirebirdConnection, NumbersAreScaledExactlyWithHalvesToEven)
{
    const std::pair<const char*, qint64> cases[] = {
        {"10.005", 1000}, {"10.015", 1002}, {"-10.015", -1002}, {"10.0051", 1001},
        {"7", 700},       {"'12'", 1200},   {"2.5e0", 250},     {"cast(null as integer)", 0}};
    for (const auto& [expression, cents] : cases)
        EXPECT_EQ(Select(expression).Row(0)["V"].AsScaled(2), cents) << expression;

    EXPECT_RAISES(Select("'abc'").Row(0)["V"].AsInteger(), EFirebirdError,
                  "The value 'abc' of field V is not a number");
    EXPECT_THROW(Select("3000000000").Row(0)["V"].AsInteger(), EFirebirdError);
    EXPECT_THROW(Select("9000000000000000000").Row(0)["V"].AsCurrency(), EFirebirdError);
    EXPECT_RAISES(Select("1").Row(0)["W"], EFirebirdError, "Field 'W' not found");
}

TEST_F(FirebirdConnection, OnlyRealParametersAreReplaced)
{
    const TFirebirdRows rows = Database.Open("select 'it''s :A' as \":A\", /* :A ' */ cast(:A as integer) + cast(:AB "
                                             "as integer) + cast(:a as integer) as S -- :A '\n"
                                             "from rdb$database",
                                             {{"A", 1}, {"AB", 10}});
    EXPECT_EQ(rows.Row(0)[":A"].AsString(), "it's :A");
    EXPECT_EQ(rows.Row(0)["S"].AsInteger(), 12);

    Database.ExecSQL("execute block (N integer = :GIVEN) as begin insert into T (ID) values (:N); end", {{"GIVEN", 5}});
    EXPECT_EQ(CountSeenByOthers(), 1);
    EXPECT_THROW(Database.Open("select * from T where ID = :FORGOTTEN"), EFirebirdError);
}

TEST_F(FirebirdConnection, WideResultsAndReturnedRowsAreRead)
{
    QStringList columns;
    for (int number = 0; number < 100; ++number)
        columns << QString("%1 as C%1").arg(number);
    EXPECT_EQ(Database.Open("select " + columns.join(',') + " from rdb$database").Row(0)["C99"].AsInteger(), 99);
    EXPECT_EQ(Database.Open("insert into T (ID) values (8) returning ID * 2").Row(0).Field(0).AsInteger(), 16);
}

TEST_F(FirebirdConnection, StatementsOutsideATransactionCommitThemselves)
{
    TFirebirdQuery insert(Database, "insert into T values (:ID, :NAME)");
    EXPECT_EQ(insert.ExecSQL({{"ID", 1}, {"NAME", {}}}), 1);
    EXPECT_THAT(RaisedMessage([&] {
                    insert.ExecSQL({{"ID", 1}, {"NAME", "again"}});
                }).toStdString(),
                HasSubstr("PRIMARY"));
    EXPECT_THROW(insert.ExecSQL({{"ID", 2}, {"NAME", QString(21, 'x')}}), EFirebirdError);
    EXPECT_FALSE(Database.InTransaction());
    EXPECT_EQ(insert.ExecSQL({{"ID", 2}, {"NAME", "two"}}), 1);

    EXPECT_EQ(CountSeenByOthers(), 2);
    EXPECT_EQ(Database.ExecSQL("update T set NAME = 'x'"), 2);
    EXPECT_EQ(Database.ExecSQL("delete from T where ID > 5"), 0);
}

TEST_F(FirebirdConnection, RowsAreWalkedWhileLaterStepsCommitAndRollBack)
{
    for (int id = 1; id <= 4; ++id)
        Database.ExecSQL("insert into T (ID) values (:ID)", {{"ID", id}});
    for (const TFirebirdRow row : Database.Open("select ID from T")) {
        Database.StartTransaction();
        Database.ExecSQL("delete from T where ID = :ID", {{"ID", row["ID"].AsInteger()}});
        row["ID"].AsInteger() == 3 ? Database.Rollback() : Database.Commit();
    }
    EXPECT_THAT(Firebird.Dump(Path), testing::ElementsAre("T", "T|3|NULL"));
}

TEST_F(FirebirdConnection, AFailureInTheMiddleOfAResultIsNotItsEnd)
{
    Database.ExecSQL("insert into T (ID) select 1 from rdb$database union select 2 from rdb$database");
    EXPECT_THROW(Database.Open("select 1 / (2 - ID) from T"), EFirebirdError);
}

TEST_F(FirebirdConnection, WorkThatIsNotCommittedIsLost)
{
    const auto failingWork = [&] {
        Database.ExecSQL("insert into T (ID) values (1)");
        throw Exception("later step");
    };
    EXPECT_RAISES(Database.RunInTransaction(failingWork), Exception, "later step");
    {
        const auto other = Firebird.Connect(Path);
        other->StartTransaction();
        other->ExecSQL("insert into T (ID) values (2)");
    }
    EXPECT_EQ(CountSeenByOthers(), 0);
}

TEST_F(FirebirdConnection, AReadCanWaitForRowsThatAreBeingChanged)
{
    Database.StartTransaction();
    Database.ExecSQL("insert into T (ID) values (1)");
    const auto count = [&](TFirebirdTransactionOptions options) {
        const auto reader = Firebird.Connect(Path);
        reader->StartTransaction(options);
        return reader->Open("select * from T").GetRecordCount();
    };

    EXPECT_EQ(count({}), 0);
    try {
        count({TFirebirdRead::WaitForChanges, 1s});
        ADD_FAILURE() << "The open row was passed";
    } catch (const EFirebirdError& failure) {
        EXPECT_TRUE(failure.IsLockConflict()) << failure.what();
    }
    auto waiting = std::async(std::launch::async, count, TFirebirdTransactionOptions{TFirebirdRead::WaitForChanges});
    EXPECT_EQ(waiting.wait_for(200ms), std::future_status::timeout);
    Database.Commit();
    EXPECT_EQ(waiting.get(), 1);
}

TEST_F(FirebirdConnection, AServerThatWouldPassOpenRowsIsNotAskedToWaitForThem)
{
    const QScopedValueRollback version4(IsReadConsistent, true);
    EXPECT_THAT(RaisedMessage([&] { Database.StartTransaction({TFirebirdRead::WaitForChanges}); }).toStdString(),
                HasSubstr("ReadConsistency = 0"));
    EXPECT_FALSE(Database.InTransaction());
    EXPECT_NO_THROW(Database.RunInTransaction([] {}));
}

TEST(FirebirdServer, ChecksThePasswordAndNeverShowsIt)
{
    const TTestFirebird firebird;
    const QString path = firebird.Create(TTestDatabase::Lantix, "Loja São João.FDB");
    TFirebirdServer server = firebird.Server();
    server.Host = "no-such-host.invalid";
    server.Protocol = TFirebirdProtocol::Local;
    EXPECT_NO_THROW(TFirebirdConnection(server, path).Open("select * from FILIAL"));

    server.Password = "wrong-secret";
    const std::string message = RaisedMessage<EFirebirdError>([&] { TFirebirdConnection(server, path); }).toStdString();
    EXPECT_THAT(message, HasSubstr("Loja São João.FDB: Your user name and password are not defined"));
    EXPECT_THAT(message, Not(HasSubstr("wrong-secret")));
}

TEST(FirebirdServer, ThatOfThisMachineIsReachedWhereItListensOnIPv6Alone)
{
    const TTestFirebird firebird(TFirebirdProtocol::Local);
    const QString path = firebird.Create(TTestDatabase::Empty);
    TFirebirdServer server = firebird.Server();
    for (const TFirebirdProtocol protocol : {TFirebirdProtocol::Local, TFirebirdProtocol::TcpIp}) {
        server.Protocol = protocol;
        EXPECT_EQ(TFirebirdConnection(server, path).Open("select 1 from rdb$database").GetRecordCount(), 1);
    }
}

TEST(FirebirdServer, ALostConnectionRaises)
{
    TTestFirebird firebird;
    const auto database = firebird.Connect(firebird.Create(TTestDatabase::Empty));
    TFirebirdQuery query(*database, "select 1 from rdb$database");
    database->StartTransaction();
    query.Open();
    firebird.Kill();
    EXPECT_THROW(query.Open(), EFirebirdError);
    EXPECT_THROW(database->Commit(), EFirebirdError);
}

TEST(FirebirdServer, ConnectionsOutliveASignalThatTheProgramHandles)
{
    // In a fresh process, because the client library is set up only once.
    GTEST_FLAG_SET(death_test_style, "threadsafe");
    const auto program = [] {
        TStopFlag stop;
        stop.SetOnTermination();
        const TTestFirebird firebird;
        const auto database = firebird.Connect(firebird.Create(TTestDatabase::Empty));
        raise(SIGTERM);
        std::this_thread::sleep_for(300ms);
        return stop.IsSet() ? database->Open("select 7 from rdb$database").Row(0).Field(0).AsInteger() : 1;
    };
    EXPECT_EXIT(std::exit(program()), testing::ExitedWithCode(7), "");
}

} // namespace
