#include "lumbra/dataio/ado/Odbc.h"

#include "platform/rtl/Localize.h"
#include "platform/rtl/Text.h"

#include <QStringDecoder>
#include <QStringList>

#include <sql.h>
#include <sqlext.h>

namespace {

static_assert(sizeof(SQLWCHAR) == sizeof(QChar) && SQL_SUCCESS == 0);

constexpr SQLSMALLINT MostCharacters = 2048;
/// A server that is silent would keep its user waiting for ever.
constexpr SQLULEN LoginSeconds = 15;

QString FromBuffer(const SQLCHAR* text)
{
    return QString::fromUtf8(reinterpret_cast<const char*>(text));
}

/// A text as an argument of a call; an empty one stands for "any". The narrow calls take UTF-8, whereas the driver
/// manager would hand wide texts to a narrow driver with every character cut to one byte.
class TArgument {
public:
    explicit TArgument(const QString& text) : FBytes(text.toUtf8()) {}
    operator SQLCHAR*() { return FBytes.isEmpty() ? nullptr : reinterpret_cast<SQLCHAR*>(FBytes.data()); }
    SQLSMALLINT Size() const { return FBytes.isEmpty() ? 0 : SQL_NTS; }

private:
    QByteArray FBytes;
};

/// Drivers differ in whether a backslash escapes; "_" matches it for all of them.
TArgument Pattern(QString name)
{
    return TArgument(name.replace(u'\\', u'_'));
}

} // namespace

TOdbcHandle::TOdbcHandle(short type, const TOdbcHandle* parent) : FType(type)
{
    const SQLRETURN result = SQLAllocHandle(type, parent ? parent->FHandle : SQL_NULL_HANDLE, &FHandle);
    if (parent)
        parent->Check(result);
    else if (!SQL_SUCCEEDED(result))
        throw EADOError(Localize("The ODBC driver manager cannot be started."));
    if (type == SQL_HANDLE_ENV)
        Check(SQLSetEnvAttr(FHandle, SQL_ATTR_ODBC_VERSION, reinterpret_cast<SQLPOINTER>(SQL_OV_ODBC3), 0));
}

TOdbcHandle::~TOdbcHandle()
{
    SQLFreeHandle(FType, FHandle);
}

bool TOdbcHandle::CheckUnusual(short result) const
{
    if (result == SQL_SUCCESS_WITH_INFO || result == SQL_NO_DATA)
        return result != SQL_NO_DATA;
    QStringList messages;
    SQLCHAR state[SQL_SQLSTATE_SIZE + 1];
    SQLCHAR message[MostCharacters];
    SQLINTEGER code = 0;
    SQLSMALLINT size = 0;
    for (SQLSMALLINT record = 1;
         SQL_SUCCEEDED(SQLGetDiagRec(FType, FHandle, record, state, &code, message, MostCharacters, &size)); ++record)
        messages.append(Trim(FromBuffer(message)));
    throw EADOError(messages.isEmpty() ? Localize("The ODBC driver has failed with code %d.", result)
                                       : messages.join(CrLf));
}

TOdbcConnection::TOdbcConnection(const QString& connectionString)
    : FEnvironment(SQL_HANDLE_ENV), FConnection(SQL_HANDLE_DBC, &FEnvironment)
{
    FConnection.Check(SQLSetConnectAttr(FConnection.Get(), SQL_ATTR_LOGIN_TIMEOUT,
                                        reinterpret_cast<SQLPOINTER>(LoginSeconds), SQL_IS_UINTEGER));
    TArgument text(connectionString);
    FConnection.Check(
        SQLDriverConnect(FConnection.Get(), nullptr, text, text.Size(), nullptr, 0, nullptr, SQL_DRIVER_NOPROMPT));
}

TOdbcConnection::~TOdbcConnection()
{
    // A connection with an open transaction refuses to close.
    SQLEndTran(SQL_HANDLE_DBC, FConnection.Get(), SQL_ROLLBACK);
    SQLDisconnect(FConnection.Get());
}

QString TOdbcConnection::GetInfo(unsigned short what) const
{
    SQLCHAR text[MostCharacters] = {};
    SQLSMALLINT size = 0;
    FConnection.Check(SQLGetInfo(FConnection.Get(), what, text, sizeof text, &size));
    return FromBuffer(text);
}

QString TOdbcConnection::GetDBMSName() const
{
    return GetInfo(SQL_DBMS_NAME);
}

QString TOdbcConnection::GetDatabaseName() const
{
    return GetInfo(SQL_DATABASE_NAME);
}

QString TOdbcConnection::GetIdentifierQuote() const
{
    return Trim(GetInfo(SQL_IDENTIFIER_QUOTE_CHAR));
}

void TOdbcConnection::BeginTransaction()
{
    FConnection.Check(SQLSetConnectAttr(FConnection.Get(), SQL_ATTR_AUTOCOMMIT,
                                        reinterpret_cast<SQLPOINTER>(SQL_AUTOCOMMIT_OFF), SQL_IS_UINTEGER));
}

void TOdbcConnection::Commit()
{
    EndTransaction(SQL_COMMIT);
}

void TOdbcConnection::Rollback()
{
    EndTransaction(SQL_ROLLBACK);
}

void TOdbcConnection::EndTransaction(short how)
{
    FConnection.Check(SQLEndTran(SQL_HANDLE_DBC, FConnection.Get(), how));
    FConnection.Check(SQLSetConnectAttr(FConnection.Get(), SQL_ATTR_AUTOCOMMIT,
                                        reinterpret_cast<SQLPOINTER>(SQL_AUTOCOMMIT_ON), SQL_IS_UINTEGER));
}

void TOdbcConnection::Cancel()
{
    const std::lock_guard lock(FExecutingMutex);
    if (FExecuting)
        SQLCancel(FExecuting);
}

short TOdbcConnection::Execute(void* statement, const std::function<short()>& call)
{
    const auto setExecuting = [this](void* value) {
        const std::lock_guard lock(FExecutingMutex);
        FExecuting = value;
    };
    setExecuting(statement);
    const short result = call();
    // Later calls only fetch what this one has begun, which PostgreSQL's driver never cancels.
    setExecuting(nullptr);
    return result;
}

TOdbcRecordset::TOdbcRecordset(TOdbcConnectionRef connection)
    : FConnection(std::move(connection)), FStatement(SQL_HANDLE_STMT, &FConnection->Handle())
{}

bool TOdbcRecordset::Start(const std::function<short()>& call)
{
    return FStatement.Check(FConnection->Execute(FStatement.Get(), call));
}

void TOdbcRecordset::Execute(const QString& sql)
{
    Start([&] { return SQLExecDirect(FStatement.Get(), TArgument(sql), SQL_NTS); });
}

void TOdbcRecordset::OpenTables()
{
    Start([&] { return SQLTables(FStatement.Get(), nullptr, 0, nullptr, 0, nullptr, 0, nullptr, 0); });
}

void TOdbcRecordset::OpenColumns(const QString& schema, const QString& table)
{
    TArgument owner = Pattern(schema);
    Start([&] {
        return SQLColumns(FStatement.Get(), nullptr, 0, owner, owner.Size(), Pattern(table), SQL_NTS, nullptr, 0);
    });
}

void TOdbcRecordset::OpenIndexes(const QString& schema, const QString& table)
{
    TArgument owner(schema);
    Start([&] {
        return SQLStatistics(FStatement.Get(), nullptr, 0, owner, owner.Size(), TArgument(table), SQL_NTS,
                             SQL_INDEX_ALL, SQL_QUICK);
    });
}

bool TOdbcRecordset::OpenPrimaryKey(const QString& schema, const QString& table)
{
    SQLUSMALLINT isSupported = SQL_FALSE;
    const TOdbcHandle& connection = FConnection->Handle();
    connection.Check(SQLGetFunctions(connection.Get(), SQL_API_SQLPRIMARYKEYS, &isSupported));
    TArgument owner(schema);
    return isSupported && Start([&] {
               return SQLPrimaryKeys(FStatement.Get(), nullptr, 0, owner, owner.Size(), TArgument(table), SQL_NTS);
           });
}

QList<TOdbcColumn> TOdbcRecordset::GetColumns() const
{
    SQLSMALLINT count = 0;
    FStatement.Check(SQLNumResultCols(FStatement.Get(), &count));
    QList<TOdbcColumn> columns;
    for (SQLUSMALLINT column = 1; column <= count; ++column) {
        SQLCHAR name[MostCharacters] = {};
        SQLSMALLINT nameSize = 0, type = 0, scale = 0, nullable = 0;
        SQLULEN size = 0;
        FStatement.Check(
            SQLDescribeCol(FStatement.Get(), column, name, MostCharacters, &nameSize, &type, &size, &scale, &nullable));
        SQLLEN isUnsigned = SQL_FALSE;
        // Not every driver can tell.
        if (type == SQL_BIGINT)
            SQLColAttribute(FStatement.Get(), column, SQL_DESC_UNSIGNED, nullptr, 0, nullptr, &isUnsigned);
        columns.append({FromBuffer(name), type, qint64(size), scale, isUnsigned == SQL_TRUE});
    }
    return columns;
}

bool TOdbcRecordset::Fetch()
{
    return FStatement.Check(SQLFetch(FStatement.Get()));
}

template <class Number>
std::optional<Number> TOdbcRecordset::GetNumber(int column, short type)
{
    Number value = 0;
    SQLLEN size = 0;
    FStatement.Check(SQLGetData(FStatement.Get(), SQLUSMALLINT(column), type, &value, sizeof value, &size));
    return size == SQL_NULL_DATA ? std::nullopt : std::optional(value);
}

template <class Value>
std::optional<Value> TOdbcRecordset::GetPieces(int column, short type, qsizetype terminatorSize)
{
    using TUnit = typename Value::value_type;
    constexpr qsizetype PieceSize = 16 * 1024;
    alignas(TUnit) char piece[PieceSize];
    const qsizetype room = PieceSize - terminatorSize;

    Value value = "";
    SQLLEN left = 0;
    while (FStatement.Check(SQLGetData(FStatement.Get(), SQLUSMALLINT(column), type, piece, PieceSize, &left))) {
        if (left == SQL_NULL_DATA)
            return std::nullopt;
        const bool isLast = left != SQL_NO_TOTAL && left <= room;
        value.append(reinterpret_cast<const TUnit*>(piece), (isLast ? left : room) / qsizetype(sizeof(TUnit)));
        if (isLast)
            break;
    }
    return value;
}

std::optional<qint64> TOdbcRecordset::GetInteger(int column)
{
    return GetNumber<qint64>(column, SQL_C_SBIGINT);
}

std::optional<double> TOdbcRecordset::GetFloat(int column)
{
    return GetNumber<double>(column, SQL_C_DOUBLE);
}

std::optional<QString> TOdbcRecordset::GetText(int column)
{
    TOdbcTextForm& form = FConnection->TextForm;
    if (form == TOdbcTextForm::Utf8)
        return GetUtf8Text(column);
    try {
        std::optional<QString> text = GetPieces<QString>(column, SQL_C_WCHAR, sizeof(SQLWCHAR));
        if (text)
            form = TOdbcTextForm::Utf16;
        return text;
    } catch (const EADOError&) {
        if (form == TOdbcTextForm::Utf16)
            throw;
    }
    form = TOdbcTextForm::Utf8;
    return GetUtf8Text(column);
}

std::optional<QString> TOdbcRecordset::GetUtf8Text(int column)
{
    const std::optional<QByteArray> bytes = GetPieces<QByteArray>(column, SQL_C_CHAR, sizeof(SQLCHAR));
    if (!bytes)
        return std::nullopt;
    QStringDecoder decoder(QStringDecoder::Utf8,
                           QStringDecoder::Flag::Stateless | QStringDecoder::Flag::ConvertInitialBom);
    const QString text = decoder(*bytes);
    if (decoder.hasError())
        throw EADOError(Localize("The ODBC driver has given a text that is no UTF-8. Use its Unicode version."));
    // A null string would be stored as NULL.
    return text.isNull() ? "" : text;
}

std::optional<QByteArray> TOdbcRecordset::GetBytes(int column)
{
    return GetPieces<QByteArray>(column, SQL_C_BINARY, 0);
}

QList<TOdbcProvider> GetOdbcProviders()
{
    const TOdbcHandle environment(SQL_HANDLE_ENV);
    SQLCHAR name[MostCharacters];
    SQLCHAR details[MostCharacters];
    const auto fetch = [&](auto list, SQLUSMALLINT direction) {
        SQLSMALLINT size = 0;
        return environment.Check(
            list(environment.Get(), direction, name, MostCharacters, &size, details, MostCharacters, &size));
    };
    QList<TOdbcProvider> providers;
    for (bool more = fetch(SQLDrivers, SQL_FETCH_FIRST); more; more = fetch(SQLDrivers, SQL_FETCH_NEXT))
        providers.append({FromBuffer(name), {}});
    for (bool more = fetch(SQLDataSources, SQL_FETCH_FIRST); more; more = fetch(SQLDataSources, SQL_FETCH_NEXT))
        providers.append({FromBuffer(details), FromBuffer(name)});
    return providers;
}
