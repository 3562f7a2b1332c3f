#include "platform/firebird/Query.h"

#include "platform/firebird/Buffers.h"

#include <QRegularExpression>
#include <QScopeGuard>

namespace {

constexpr ISC_STATUS NoMoreRows = 100;

const QVariant* FindParam(const TFirebirdParams& params, QStringView name)
{
    for (const auto& [paramName, value] : params) {
        if (name.compare(paramName, Qt::CaseInsensitive) == 0)
            return &value;
    }
    return nullptr;
}

/// Turns each `:NAME` that has a value into "?" and lists the names in their order.
QString NumberParams(const QString& sql, const TFirebirdParams& params, QStringList& names)
{
    // Texts, quoted names and comments are matched only to be stepped over.
    static const QRegularExpression token(R"('[^']*+'|"[^"]*+"|--[^\n]*+|/\*.*?\*/|:([A-Za-z_][\w$]*+))",
                                          QRegularExpression::DotMatchesEverythingOption);
    QString numbered;
    qsizetype copied = 0;
    for (const QRegularExpressionMatch& match : token.globalMatch(sql)) {
        if (!match.hasCaptured(1) || !FindParam(params, match.capturedView(1)))
            continue;
        numbered += sql.sliced(copied, match.capturedStart() - copied) + '?';
        copied = match.capturedEnd();
        names << match.captured(1);
    }
    return numbered + sql.sliced(copied);
}

/// Owns the server's side of a statement.
struct TStatementHandle {
    TStatementHandle(const QByteArray& sql, const TStatementContext& context) : Watch(context.Watch)
    {
        TStatus status(Watch);
        isc_dsql_allocate_statement(status, context.Database, &Value);
        if (!status.Failed())
            isc_dsql_prepare(status, context.Transaction, &Value, 0, sql.constData(), SQL_DIALECT_V6, nullptr);
        if (status.Failed())
            Free();
        status.Check("prepare a statement");
    }
    ~TStatementHandle() { Free(); }
    Q_DISABLE_COPY_MOVE(TStatementHandle)

    void Free() { isc_dsql_free_statement(TStatus(Watch), &Value, DSQL_drop); }

    TServerWatch& Watch;
    isc_stmt_handle Value = 0;
};

} // namespace

class TFirebirdQuery::TStatement {
public:
    TStatement(const QString& sql, const TFirebirdParams& params, const TStatementContext& context)
        : FContext(context), FHandle(EncodeText(NumberParams(sql, params, FParamNames), context.Charset), context),
          FInput(&FHandle.Value, context.Watch), FOutput(&FHandle.Value, context.Watch)
    {
        if (FInput.Count() != FParamNames.size())
            throw EFirebirdError("Cannot prepare a statement: one of its parameters has no value");
        const qint64 type = TInfoReader(Info(isc_info_sql_stmt_type)).Number();
        FHasCursor = type == isc_info_sql_stmt_select || type == isc_info_sql_stmt_select_for_upd;
    }

    TFirebirdRows Run(const TFirebirdParams& params)
    {
        Bind(params);
        TFirebirdRows rows(FOutput.Columns(), FContext.Charset);
        const bool returnsOneRow = !FHasCursor && FOutput.Count() > 0;
        TStatus status(FContext.Watch);
        isc_dsql_execute2(status, FContext.Transaction, &FHandle.Value, SQLDA_VERSION1, FInput.Descriptor(),
                          returnsOneRow ? FOutput.Descriptor() : nullptr);
        status.Check("execute a statement");
        if (returnsOneRow)
            FOutput.AppendTo(rows, FContext);
        if (FHasCursor)
            FetchAll(rows);
        return rows;
    }

    qint64 RowsAffected()
    {
        const QByteArray reply = Info(isc_info_sql_records);
        if (reply.isEmpty())
            return 0;
        TInfoReader counts(TInfoReader(reply).Value());
        qint64 total = 0;
        for (int tag = counts.Tag(); tag != isc_info_end; tag = counts.Tag()) {
            const qint64 count = counts.Number();
            total += tag == isc_info_req_select_count ? 0 : count;
        }
        return total;
    }

private:
    void Bind(const TFirebirdParams& params)
    {
        for (int index = 0; index < FInput.Count(); ++index) {
            const QVariant* value = FindParam(params, FParamNames[index]);
            if (!value)
                throw EFirebirdError("Parameter '" + FParamNames[index] + "' has no value");
            FInput.Bind(index, *value, FContext);
        }
    }

    void FetchAll(TFirebirdRows& rows)
    {
        const auto close =
            qScopeGuard([&] { isc_dsql_free_statement(TStatus(FContext.Watch), &FHandle.Value, DSQL_close); });
        TStatus status(FContext.Watch);
        ISC_STATUS outcome = 0;
        while ((outcome = isc_dsql_fetch(status, &FHandle.Value, SQLDA_VERSION1, FOutput.Descriptor())) == 0)
            FOutput.AppendTo(rows, FContext);
        if (outcome != NoMoreRows)
            status.Check("fetch a row");
    }

    /// What follows the tag in the reply; empty when the statement has no such item.
    QByteArray Info(char item)
    {
        char reply[64] = {};
        TStatus status(FContext.Watch);
        isc_dsql_sql_info(status, &FHandle.Value, 1, &item, sizeof reply, reply);
        status.Check("ask about a statement");
        return reply[0] == item ? QByteArray(reply + 1, sizeof reply - 1) : QByteArray();
    }

    TStatementContext FContext;
    QStringList FParamNames;
    TStatementHandle FHandle;
    TInputBuffer FInput;
    TOutputBuffer FOutput;
    bool FHasCursor = false;
};

TFirebirdQuery::TFirebirdQuery(TFirebirdConnection& connection, QString sql)
    : FConnection(connection), FSql(std::move(sql))
{}

TFirebirdQuery::~TFirebirdQuery() = default;

TFirebirdRows TFirebirdQuery::Open(const TFirebirdParams& params)
{
    TFirebirdRows rows;
    const auto run = [&] {
        const TStatementContext context{&FConnection.FDatabase, &FConnection.FTransaction, FConnection.FCharset,
                                        FConnection.FWatch};
        if (!FStatement)
            FStatement = std::make_unique<TStatement>(FSql, params, context);
        rows = FStatement->Run(params);
    };
    FConnection.InTransaction() ? run() : FConnection.RunInTransaction(run);
    return rows;
}

qint64 TFirebirdQuery::ExecSQL(const TFirebirdParams& params)
{
    Open(params);
    return FStatement->RowsAffected();
}
