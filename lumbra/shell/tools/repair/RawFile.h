#pragma once

// The repair's own way to SQLite. Texts, names and statements stay the bytes that they are, and a row that cannot be
// read or written is a result code, because a damaged file has thousands of them.

#include "lumbra/shell/databases/ConnectionState.h"
#include "lumbra/sqlite/driver/RawConnection.h"

/// What it takes to work in a database the way its own connection does.
struct TRawFileOptions {
    const TSQLite3Driver* Driver = nullptr;
    /// Empty for a plain file.
    QByteArray Key = {};
    bool GenericCollations = false;
    /// Indexes and generated columns may need their functions.
    QList<TExtensionFile> Extensions = {};
    /// Called often while statements run. It must not raise.
    std::function<void()> OnProgress = {};
};

QByteArray QuoteRawName(QByteArray name);

/// One connection to an existing file. Failures are ESQLiteException.
class TRawFile {
public:
    TRawFile(const QString& fileName, const TRawFileOptions& options);

    const TSQLite3Driver& Driver() const { return *FOptions.Driver; }
    sqlite3* Handle() const { return FConnection.Handle(); }
    bool IsEncrypted() const { return !FOptions.Key.isEmpty(); }
    bool InTransaction() const { return !Driver().sqlite3_get_autocommit(Handle()); }

    /// Both run only the first statement of the text.
    void Execute(const QByteArray& sql);
    QList<QByteArrayList> Query(const QByteArray& sql);
    /// The first value; empty without a row.
    QByteArray Value(const QByteArray& sql) { return Query(sql).value(0).value(0); }

    /// Of the call that has just failed.
    QString LastError() const;
    void Check(int resultCode) const;

private:
    void LoadExtensions();

    TRawFileOptions FOptions;
    TRawConnection FConnection;
};

/// One prepared statement of a file, which outlives it.
/// Preparing raises; stepping answers SQLite's result code.
class TRawStatement {
public:
    TRawStatement(TRawFile& file, const QByteArray& sql);

    int Step() { return FDriver.sqlite3_step(FStatement.get()); }
    void Reset() { FDriver.sqlite3_reset(FStatement.get()); }
    /// To the end, and raises for a failure.
    void Run();

    /// Parameters count from 1, columns from 0.
    void Bind(int index, qint64 value) { FFile.Check(FDriver.sqlite3_bind_int64(FStatement.get(), index, value)); }
    void Bind(int index, const QByteArray& text);
    /// Binds the row's values from that column on to all parameters, until the row moves.
    /// Answers SQLite's result code.
    int BindRow(const TRawStatement& row, int firstColumn, bool isUtf16);

    qint64 Integer(int column) const { return FDriver.sqlite3_column_int64(FStatement.get(), column); }
    QByteArrayList Texts() const;

private:
    int BindUtf16(int index, sqlite3_stmt* row, int column);

    TRawFile& FFile;
    const TSQLite3Driver& FDriver;
    std::unique_ptr<sqlite3_stmt, decltype(TSQLite3EntryPoints::sqlite3_finalize)> FStatement;
};
