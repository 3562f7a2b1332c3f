#include "bench/support/Comparison.h"
#include "platform/firebird/ClientLibrary.h"
#include "tests/support/firebird/TestFirebird.h"

#include <QCoreApplication>

#include <array>

namespace {

constexpr char Select[] = "select ID, NAME, PRICE, SOLD from SALE";
constexpr short ColumnCount = 4;

void Fill(TFirebirdConnection& database, qint64 rows)
{
    database.ExecSQL("create table SALE (ID integer, NAME varchar(50), PRICE numeric(15,2), SOLD timestamp)");
    database.ExecSQL("execute block (N integer = :ROWS) as begin while (N > 0) do begin "
                     "insert into SALE values (:N, 'Calça jeans ' || :N, :N / 100.00, 'now'); N = N - 1; end end",
                     {{"ROWS", rows}});
}

void FetchThroughOurClient(const TTestFirebird& firebird, const QString& path)
{
    for (const TFirebirdRow row : firebird.Connect(path)->Open(Select)) {
        KeepResult(row.Field(0).AsInteger());
        KeepResult(row.Field(1).AsString());
        KeepResult(row.Field(2).AsCurrency());
        KeepResult(row.Field(3).AsDate());
    }
}

/// Every row passes through the same few buffers, and nothing is kept or converted.
void FetchDirectly(const TFirebirdServer& server, const QString& path)
{
    TParameterBlock login;
    login.Tag(isc_dpb_version1)
        .Text(isc_dpb_user_name, server.User.toUtf8())
        .Text(isc_dpb_password, server.Password.toUtf8())
        .Text(isc_dpb_lc_ctype, "ISO8859_1");
    std::vector<char> descriptor(XSQLDA_LENGTH(ColumnCount));
    auto* columns = reinterpret_cast<XSQLDA*>(descriptor.data());
    columns->version = SQLDA_VERSION1;
    columns->sqln = ColumnCount;

    TServerWatch watch(server);
    TStatus status(watch);
    isc_db_handle database = 0;
    isc_tr_handle transaction = 0;
    isc_stmt_handle statement = 0;
    isc_attach_database(status, 0, server.ConnectionText(path).toUtf8(), &database, login.Size(), login.Data());
    isc_start_transaction(status, &transaction, 1, &database, 0, nullptr);
    isc_dsql_allocate_statement(status, &database, &statement);
    isc_dsql_prepare(status, &transaction, &statement, 0, Select, SQL_DIALECT_V6, columns);
    status.Check("prepare the reference");

    std::array<std::array<qint64, 8>, ColumnCount> values;
    std::array<ISC_SHORT, ColumnCount> nulls;
    for (short index = 0; index < ColumnCount; ++index) {
        (columns->sqlvar + index)->sqldata = reinterpret_cast<char*>(values[index].data());
        (columns->sqlvar + index)->sqlind = &nulls[index];
    }
    isc_dsql_execute(status, &transaction, &statement, SQLDA_VERSION1, nullptr);
    while (isc_dsql_fetch(status, &statement, SQLDA_VERSION1, columns) == 0)
        KeepResult(values);
    status.Check("fetch the reference");
    isc_commit_transaction(status, &transaction);
    isc_detach_database(status, &database);
}

} // namespace

int main(int argc, char** argv)
{
    const QCoreApplication application(argc, argv);
    const TTestFirebird firebird;
    const QString path = firebird.Create(TTestDatabase::Empty);
    Fill(*firebird.Connect(path), ScaledSize(1'000'000));
    Compare({.Name = "Firebird: fetch 1,000,000 rows / client library",
             .Ours = [&] { FetchThroughOurClient(firebird, path); },
             .Reference = [&] { FetchDirectly(firebird.Server(), path); },
             .Rounds = 3,
             .Clock = TComparison::TClock::Wall});
}
