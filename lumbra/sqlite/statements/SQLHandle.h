#pragma once

#include "lumbra/sql/StatementList.h"
#include "lumbra/sqlite/Storage.h"
#include "lumbra/sqlite/statements/KeyPragma.h"

#include <QStringList>
#include <QVariant>

class TDLSQLiteDatabase;

/// A script of statements and, once the connection has prepared it, the current one.
/// Whoever asked for the handle owns it; it may outlive its connection, which then leaves it unprepared.
/// Main thread. It takes and gives stored values (Storage.h), and changes none of them.
class TSQLHandle {
public:
    Q_DISABLE_COPY_MOVE(TSQLHandle)

    TSQLHandle(TDLSQLiteDatabase& database, TStatementList statements);
    ~TSQLHandle();

    /// No statement is left to prepare.
    bool Complete() const { return FLeftOver.isEmpty() && FNext >= FItems.size(); }
    const QString& CurrentStatement() const { return FInfo.SQL; }
    const TStatementInfo& Info() const { return FInfo; }
    bool Prepared() const { return FStatement != nullptr; }
    /// It gives rows and changes nothing, so running it again does no harm.
    bool IsQuery() const { return FIsQuery; }
    /// Running it again, or for a pragma even preparing it again, might change something.
    bool RunsOnce() const { return !FIsQuery || FInfo.Command == scPragma; }

    /// Goes to the next row; false at the end. After the end, a failure or a reset the statement starts anew.
    bool Step();
    /// It stands on a row, and so holds a lock on its file.
    bool IsActive() const { return FLastSteppedRecNo > 0; }
    /// The rows stepped since the statement last started.
    qint64 GetLastSteppedRecNo() const { return FLastSteppedRecNo; }
    void Reset() noexcept;
    void Finalize() noexcept;
    /// For a reader that goes on while its rows are being copied into the same database: inside a
    /// transaction, INSERT, UPDATE and DELETE no longer reset it.
    void KeepAcrossRowChanges() { FKeptAcrossRowChanges = true; }

    int ParameterCount() const;
    /// With their prefixes; empty for a bare "?".
    QStringList ParameterNames() const;
    /// Parameters count from 1. One without name or number goes by `position`; 0 for a name that is not used.
    int ParameterIndex(const QString& name, int position) const;
    void Bind(int index, const QVariant& value);
    void BindValues(const QVariantList& values);
    /// Binds the values of the row on which another handle stands, also one of another connection. Texts and blobs are
    /// not copied: step before that handle does.
    void BindRow(const TSQLHandle& row);
    void ClearBindings() noexcept;

    /// 0 while nothing is prepared. Columns count from 0.
    int ColumnCount() const;
    QStringList ColumnNames() const;
    QString DeclaredType(int column) const;

    // These read the row that Step has reached.
    TStorageClass StorageClass(int column) const;
    /// In its own storage class.
    QVariant ColumnValue(int column) const;
    QVariantList RowValues(int firstColumn = 0) const;
    /// Any value as a text to show: invalid bytes become replacement characters.
    QString ColumnText(int column) const;
    qint64 ColumnInteger(int column) const { return FDriver->sqlite3_column_int64(FStatement, column); }
    double ColumnFloat(int column) const { return FDriver->sqlite3_column_double(FStatement, column); }
    // These are valid until the next step, or until the column is read in another way.
    QByteArrayView ColumnBlob(int column) const;
    /// The bytes of a text, valid UTF-8 or not. Those of a UTF-16 file are converted.
    QByteArrayView ColumnUtf8(int column) const;
    /// Only for a value that is a text. In a UTF-16 file this is the way that changes nothing.
    QByteArrayView ColumnUtf16(int column) const;
    bool InUtf16File() const;

private:
    friend class TDLSQLiteDatabase;

    TDLSQLiteDatabase& Database() const;
    QString NextStatement() const { return FLeftOver.isEmpty() ? FItems.value(FNext) : FLeftOver; }
    void DropNextStatement();
    int BindValue(int index, const QVariant& value);
    int BindColumn(const TSQLHandle& row, int column);
    int BindText(int index, const QVariant& text);

    TDLSQLiteDatabase* FDatabase;
    /// Set while a statement is prepared.
    const TSQLite3Driver* FDriver = nullptr;
    sqlite3_stmt* FStatement = nullptr;
    TStatementList FItems;
    qsizetype FNext = 0;
    /// What SQLite did not read of the last item; it comes before the next one.
    QString FLeftOver;
    TStatementInfo FInfo;
    /// What the connection does in place of the prepared statement, which does nothing.
    std::optional<TKeyPragma> FKeyPragma;
    qint64 FLastSteppedRecNo = 0;
    mutable std::optional<bool> FInUtf16File;
    bool FIsQuery = false;
    bool FKeptAcrossRowChanges = false;
};
