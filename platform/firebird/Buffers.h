#pragma once

// The memory through which a statement's parameters and rows pass. Nothing outside this room includes it.

#include "platform/firebird/ClientLibrary.h"
#include "platform/firebird/Rows.h"

#include <QVariant>

#include <vector>

/// The connection and the transaction in which a statement runs; blobs are read and written in them.
struct TStatementContext {
    isc_db_handle* Database;
    isc_tr_handle* Transaction;
    TFirebirdCharset Charset;
    TServerWatch& Watch;
};

/// The library's description of a statement's parameters or columns, with room for one value of each.
class TValueBuffer {
public:
    using TDescribe = decltype(&isc_dsql_describe);

    TValueBuffer(isc_stmt_handle* statement, TDescribe describe, TServerWatch& watch);
    Q_DISABLE_COPY_MOVE(TValueBuffer)

    XSQLDA* Descriptor() { return reinterpret_cast<XSQLDA*>(FDescriptor.data()); }
    int Count() { return Descriptor()->sqld; }

protected:
    XSQLVAR& Variable(int index) { return *(Descriptor()->sqlvar + index); }
    /// Makes `bytes` the storage of a variable that is not NULL.
    void Store(int index, QByteArray bytes);

private:
    void Reserve(short count);

    std::vector<char> FDescriptor;
    std::vector<QByteArray> FValues;
    std::vector<ISC_SHORT> FNullFlags;
};

/// Hands each parameter over in the type that it has here; the server converts it to the column's.
class TInputBuffer : public TValueBuffer {
public:
    TInputBuffer(isc_stmt_handle* statement, TServerWatch& watch);

    void Bind(int index, const QVariant& value, const TStatementContext& context);

private:
    template <typename TValue>
    void BindFixed(int index, short type, const TValue& value, short scale = 0);
    void BindBytes(int index, const QByteArray& bytes, short charset, const TStatementContext& context);

    std::vector<XSQLVAR> FDeclared;
};

/// Receives one row at a time and appends it to a result.
class TOutputBuffer : public TValueBuffer {
public:
    TOutputBuffer(isc_stmt_handle* statement, TServerWatch& watch);

    QList<TFirebirdColumn> Columns();
    void AppendTo(TFirebirdRows& rows, const TStatementContext& context);
};
