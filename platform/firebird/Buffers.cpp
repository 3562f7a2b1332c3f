#include "platform/firebird/Buffers.h"

#include <QScopeGuard>

#include <bit>
#include <cstring>
#include <limits>

namespace {

constexpr short NullableBit = 1;
constexpr short OctetsCharset = 1;
constexpr short Utf8Charset = 4;
constexpr short ConnectionCharset = 127;
constexpr short CurrencyScale = -4;
constexpr short UsualColumnCount = 32;
constexpr qsizetype LongestText = std::numeric_limits<short>::max() - 2;
constexpr qint64 MillisecondsPerDay = 86'400'000;

int TypeOf(const XSQLVAR& variable)
{
    return variable.sqltype & ~NullableBit;
}

bool HoldsOctets(const XSQLVAR& variable)
{
    return (variable.sqlsubtype & 0xFF) == OctetsCharset;
}

template <typename TValue>
TValue Load(const XSQLVAR& variable)
{
    TValue value;
    std::memcpy(&value, variable.sqldata, sizeof value);
    return value;
}

ISC_TIMESTAMP ToTimestamp(QDate date, QTime time)
{
    return {static_cast<ISC_DATE>(FirebirdEpoch.daysTo(date)),
            static_cast<ISC_TIME>(time.msecsSinceStartOfDay() * FirebirdTicksPerMillisecond)};
}

qint64 ToMilliseconds(ISC_TIMESTAMP value)
{
    return value.timestamp_date * MillisecondsPerDay + value.timestamp_time / FirebirdTicksPerMillisecond;
}

QByteArrayView FixedText(const XSQLVAR& variable)
{
    QByteArrayView text(variable.sqldata, variable.sqllen);
    while (!HoldsOctets(variable) && text.endsWith(' '))
        text.chop(1);
    return text;
}

ISC_QUAD WriteBlob(const QByteArray& bytes, const TStatementContext& context)
{
    TStatus status(context.Watch);
    ISC_QUAD id = {};
    isc_blob_handle blob = 0;
    const auto cancel = qScopeGuard([&] { isc_cancel_blob(TStatus(context.Watch), &blob); });
    isc_create_blob(status, context.Database, context.Transaction, &blob, &id);
    for (qsizetype done = 0; done < bytes.size() && !status.Failed(); done += LongestText) {
        const auto size = static_cast<unsigned short>(std::min(LongestText, bytes.size() - done));
        isc_put_segment(status, &blob, size, bytes.constData() + done);
    }
    if (!status.Failed())
        isc_close_blob(status, &blob);
    status.Check("write a blob");
    return id;
}

QByteArray ReadBlob(ISC_QUAD id, const TStatementContext& context)
{
    TStatus status(context.Watch);
    isc_blob_handle blob = 0;
    isc_open_blob(status, context.Database, context.Transaction, &blob, &id);
    status.Check("open a blob");
    const auto close = qScopeGuard([&] { isc_close_blob(TStatus(context.Watch), &blob); });

    QByteArray bytes;
    char segment[LongestText];
    for (;;) {
        unsigned short size = 0;
        const ISC_STATUS outcome = isc_get_segment(status, &blob, &size, sizeof segment, segment);
        if (outcome == isc_segstr_eof)
            return bytes;
        if (outcome != isc_segment)
            status.Check("read a blob");
        bytes.append(segment, size);
    }
}

TFirebirdType ColumnType(const XSQLVAR& variable)
{
    switch (TypeOf(variable)) {
    case SQL_BOOLEAN:
    case SQL_SHORT:
    case SQL_LONG:
    case SQL_INT64: return TFirebirdType::Exact;
    case SQL_FLOAT:
    case SQL_DOUBLE: return TFirebirdType::Float;
    case SQL_TEXT:
    case SQL_VARYING: return HoldsOctets(variable) ? TFirebirdType::Bytes : TFirebirdType::Text;
    case SQL_BLOB: return variable.sqlsubtype == isc_blob_text ? TFirebirdType::Text : TFirebirdType::Bytes;
    case SQL_TYPE_DATE: return TFirebirdType::Date;
    case SQL_TYPE_TIME: return TFirebirdType::Time;
    case SQL_TIMESTAMP: return TFirebirdType::Timestamp;
    default: throw EFirebirdError(QString("Field %1 has a type that cannot be read").arg(variable.aliasname));
    }
}

TFirebirdDeclared DeclaredType(const XSQLVAR& variable)
{
    switch (TypeOf(variable)) {
    case SQL_SHORT: return TFirebirdDeclared::SmallInt;
    case SQL_LONG: return TFirebirdDeclared::Integer;
    case SQL_INT64: return TFirebirdDeclared::BigInt;
    case SQL_TEXT: return TFirebirdDeclared::Char;
    case SQL_VARYING: return TFirebirdDeclared::VarChar;
    default: return TFirebirdDeclared::Other;
    }
}

int DeclaredLength(const XSQLVAR& variable)
{
    if (TypeOf(variable) != SQL_TEXT && TypeOf(variable) != SQL_VARYING)
        return 0;
    const int bytesPerCharacter = (variable.sqlsubtype & 0xFF) == Utf8Charset ? 4 : 1;
    return variable.sqllen / bytesPerCharacter;
}

} // namespace

TValueBuffer::TValueBuffer(isc_stmt_handle* statement, TDescribe describe, TServerWatch& watch)
{
    for (short count = UsualColumnCount;; count = Descriptor()->sqld) {
        Reserve(count);
        TStatus status(watch);
        describe(status, statement, SQLDA_VERSION1, Descriptor());
        status.Check("describe a statement");
        if (Count() <= count)
            return;
    }
}

void TValueBuffer::Reserve(short count)
{
    FDescriptor.assign(XSQLDA_LENGTH(count), 0);
    Descriptor()->version = SQLDA_VERSION1;
    Descriptor()->sqln = count;
    FValues.resize(count);
    FNullFlags.resize(count);
}

void TValueBuffer::Store(int index, QByteArray bytes)
{
    FValues[index] = std::move(bytes);
    FNullFlags[index] = 0;
    XSQLVAR& variable = Variable(index);
    variable.sqltype |= NullableBit;
    variable.sqldata = FValues[index].data();
    variable.sqlind = &FNullFlags[index];
}

TInputBuffer::TInputBuffer(isc_stmt_handle* statement, TServerWatch& watch)
    : TValueBuffer(statement, isc_dsql_describe_bind, watch)
{
    for (int index = 0; index < Count(); ++index)
        FDeclared.push_back(Variable(index));
}

void TInputBuffer::Bind(int index, const QVariant& value, const TStatementContext& context)
{
    const auto bindNull = [&] {
        Variable(index) = FDeclared[index];
        Store(index, QByteArray(Variable(index).sqllen + sizeof(ISC_USHORT), '\0'));
        *Variable(index).sqlind = -1;
    };
    const auto bindMoment = [&](QDate date, QTime time) {
        date.isValid() ? BindFixed(index, SQL_TIMESTAMP, ToTimestamp(date, time)) : bindNull();
    };

    if (value.metaType() == QMetaType::fromType<Currency>())
        return BindFixed(index, SQL_INT64, value.value<Currency>().Scaled(), CurrencyScale);
    switch (value.typeId()) {
    case QMetaType::UnknownType: return bindNull();
    case QMetaType::Bool: return BindFixed(index, SQL_BOOLEAN, static_cast<FB_BOOLEAN>(value.toBool()));
    case QMetaType::Short:
    case QMetaType::Int:
    case QMetaType::UInt:
    case QMetaType::Long:
    case QMetaType::LongLong: return BindFixed(index, SQL_INT64, value.toLongLong());
    case QMetaType::Double: return BindFixed(index, SQL_DOUBLE, value.toDouble());
    case QMetaType::QDate: return bindMoment(value.toDate(), QTime(0, 0));
    case QMetaType::QDateTime: return bindMoment(value.toDateTime().date(), value.toDateTime().time());
    case QMetaType::QTime:
        return BindFixed(index, SQL_TYPE_TIME, ToTimestamp(FirebirdEpoch, value.toTime()).timestamp_time);
    case QMetaType::QChar:
    case QMetaType::QString:
        return BindBytes(index, EncodeText(value.toString(), context.Charset), ConnectionCharset, context);
    case QMetaType::QByteArray: return BindBytes(index, value.toByteArray(), OctetsCharset, context);
    default: throw EFirebirdError(QString("A value of type %1 cannot be a parameter").arg(value.typeName()));
    }
}

template <typename TValue>
void TInputBuffer::BindFixed(int index, short type, const TValue& value, short scale)
{
    XSQLVAR& variable = Variable(index);
    variable.sqltype = type;
    variable.sqlsubtype = 0;
    variable.sqlscale = scale;
    variable.sqllen = sizeof value;
    Store(index, QByteArray(reinterpret_cast<const char*>(&value), sizeof value));
}

void TInputBuffer::BindBytes(int index, const QByteArray& bytes, short charset, const TStatementContext& context)
{
    const XSQLVAR& declared = FDeclared[index];
    if (TypeOf(declared) == SQL_BLOB) {
        const ISC_QUAD id = WriteBlob(bytes, context);
        Variable(index) = declared;
        return Store(index, QByteArray(reinterpret_cast<const char*>(&id), sizeof id));
    }
    if (bytes.size() > LongestText)
        throw EFirebirdError(QString("A parameter of %1 bytes fits only into a blob").arg(bytes.size()));
    XSQLVAR& variable = Variable(index);
    variable.sqltype = SQL_TEXT;
    variable.sqlsubtype = charset;
    variable.sqlscale = 0;
    variable.sqllen = static_cast<short>(bytes.size());
    Store(index, bytes);
}

TOutputBuffer::TOutputBuffer(isc_stmt_handle* statement, TServerWatch& watch)
    : TValueBuffer(statement, isc_dsql_describe, watch)
{
    for (int index = 0; index < Count(); ++index)
        Store(index, QByteArray(Variable(index).sqllen + sizeof(ISC_USHORT), '\0'));
}

QList<TFirebirdColumn> TOutputBuffer::Columns()
{
    QList<TFirebirdColumn> columns;
    for (int index = 0; index < Count(); ++index) {
        const XSQLVAR& variable = Variable(index);
        const TFirebirdType type = ColumnType(variable);
        columns.append({QString::fromUtf8(variable.aliasname, variable.aliasname_length), type,
                        type == TFirebirdType::Exact ? -variable.sqlscale : 0, DeclaredType(variable),
                        DeclaredLength(variable)});
    }
    return columns;
}

void TOutputBuffer::AppendTo(TFirebirdRows& rows, const TStatementContext& context)
{
    for (int index = 0, count = Count(); index < count; ++index) {
        const XSQLVAR& variable = Variable(index);
        if (*variable.sqlind < 0) {
            rows.AddNull();
            continue;
        }
        switch (TypeOf(variable)) {
        case SQL_BOOLEAN: rows.AddNumber(Load<FB_BOOLEAN>(variable)); break;
        case SQL_SHORT: rows.AddNumber(Load<qint16>(variable)); break;
        case SQL_LONG: rows.AddNumber(Load<qint32>(variable)); break;
        case SQL_INT64: rows.AddNumber(Load<qint64>(variable)); break;
        case SQL_FLOAT: rows.AddNumber(std::bit_cast<qint64>(static_cast<double>(Load<float>(variable)))); break;
        case SQL_DOUBLE: rows.AddNumber(std::bit_cast<qint64>(Load<double>(variable))); break;
        case SQL_TYPE_DATE: rows.AddNumber(ToMilliseconds({Load<ISC_DATE>(variable), 0})); break;
        case SQL_TYPE_TIME: rows.AddNumber(ToMilliseconds({0, Load<ISC_TIME>(variable)})); break;
        case SQL_TIMESTAMP: rows.AddNumber(ToMilliseconds(Load<ISC_TIMESTAMP>(variable))); break;
        case SQL_TEXT: rows.AddBytes(FixedText(variable)); break;
        case SQL_VARYING: rows.AddBytes({variable.sqldata + sizeof(ISC_USHORT), Load<ISC_USHORT>(variable)}); break;
        case SQL_BLOB: rows.AddBytes(ReadBlob(Load<ISC_QUAD>(variable), context)); break;
        }
    }
}
