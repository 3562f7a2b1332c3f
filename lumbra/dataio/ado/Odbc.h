#pragma once

// The thin layer over the ODBC driver manager. A failure raises EADOError. Most calls wait for the server, so none of
// them belongs on the main thread: TOdbcThread makes them.

#include "platform/rtl/Exceptions.h"

#include <QList>

#include <functional>
#include <memory>
#include <mutex>
#include <optional>

/// What a driver or the driver manager has said. It never holds the connection string.
class EADOError : public EDatabaseError {
public:
    using EDatabaseError::EDatabaseError;
};

/// Owns an environment, a connection or a statement. The parent must outlive it.
class TOdbcHandle {
public:
    Q_DISABLE_COPY_MOVE(TOdbcHandle)
    explicit TOdbcHandle(short type, const TOdbcHandle* parent = nullptr);
    ~TOdbcHandle();

    void* Get() const { return FHandle; }
    /// Takes the result of a call on this handle; false for "no data".
    bool Check(short result) const { return result == 0 || CheckUnusual(result); }

private:
    bool CheckUnusual(short result) const;

    short FType;
    void* FHandle = nullptr;
};

/// How a driver hands over texts. Some refuse UTF-16, which shows only when the first text is read.
enum class TOdbcTextForm { Unknown, Utf16, Utf8 };

/// An open connection, which one thread uses. Its recordsets keep it alive.
class TOdbcConnection {
public:
    explicit TOdbcConnection(const QString& connectionString);
    ~TOdbcConnection();

    TOdbcTextForm TextForm = TOdbcTextForm::Unknown;

    const TOdbcHandle& Handle() const { return FConnection; }
    /// The product behind the driver: "PostgreSQL", "SQLite".
    QString GetDBMSName() const;
    /// For SQLite the name of the file.
    QString GetDatabaseName() const;
    /// Empty where names cannot be quoted.
    QString GetIdentifierQuote() const;
    void BeginTransaction();
    void Commit();
    void Rollback();
    /// For another thread: stops the statement that is being executed. It may have to wait for the server too.
    void Cancel();
    /// Makes a call that executes a statement, and answers its result.
    short Execute(void* statement, const std::function<short()>& call);

private:
    QString GetInfo(unsigned short what) const;
    void EndTransaction(short how);

    TOdbcHandle FEnvironment;
    TOdbcHandle FConnection;
    /// Keeps a statement where it is while it is being cancelled.
    std::mutex FExecutingMutex;
    void* FExecuting = nullptr;
};

using TOdbcConnectionRef = std::shared_ptr<TOdbcConnection>;

struct TOdbcColumn {
    QString Name;
    int SQLType = 0;
    qint64 Size = 0;
    int Scale = 0;
    /// Known for whole numbers of 64 bits.
    bool IsUnsigned = false;
};

/// The rows of a query or of the catalog, read once from the first to the last.
/// Columns count from 1. Of each row they must be read in ascending order, and each only once.
class TOdbcRecordset {
public:
    explicit TOdbcRecordset(TOdbcConnectionRef connection);

    void Execute(const QString& sql);
    void OpenTables();
    /// Names are patterns here: the rows may also be those of other tables.
    void OpenColumns(const QString& schema, const QString& table);
    void OpenIndexes(const QString& schema, const QString& table);
    /// False for a driver that knows no primary keys.
    bool OpenPrimaryKey(const QString& schema, const QString& table);

    QList<TOdbcColumn> GetColumns() const;
    /// Goes to the next row; false at the end.
    bool Fetch();
    // These answer nothing for NULL.
    std::optional<qint64> GetInteger(int column);
    std::optional<double> GetFloat(int column);
    std::optional<QString> GetText(int column);
    std::optional<QByteArray> GetBytes(int column);

private:
    bool Start(const std::function<short()>& call);
    std::optional<QString> GetUtf8Text(int column);
    template <class Number>
    std::optional<Number> GetNumber(int column, short type);
    template <class Value>
    std::optional<Value> GetPieces(int column, short type, qsizetype terminatorSize);

    TOdbcConnectionRef FConnection;
    TOdbcHandle FStatement;
};

/// An installed driver, or a data source that is set up for one.
struct TOdbcProvider {
    QString Driver;
    /// Empty for the driver itself.
    QString DataSource;
};

/// The drivers, then the data sources.
QList<TOdbcProvider> GetOdbcProviders();
