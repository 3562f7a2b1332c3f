#include "lumbra/sqlite/statements/SQLHandle.h"

#include "lumbra/core/values/DataConversion.h"
#include "lumbra/sqlite/Database.h"
#include "platform/rtl/Localize.h"
#include "platform/rtl/Variants.h"

namespace {

/// SQLite refuses a value of the greatest size, as it should a larger one.
int SizeOf(const QByteArray& bytes)
{
    return int(std::min<qsizetype>(bytes.size(), INT_MAX));
}

} // namespace

TSQLHandle::TSQLHandle(TDLSQLiteDatabase& database, TStatementList statements)
    : FDatabase(&database), FItems(std::move(statements))
{
    FItems.removeIf([](QStringView piece) { return !HoldsStatement(piece); });
    database.FSQLHandles.append(this);
}

TSQLHandle::~TSQLHandle()
{
    Finalize();
    if (FDatabase)
        FDatabase->FSQLHandles.removeOne(this);
}

TDLSQLiteDatabase& TSQLHandle::Database() const
{
    // Closing the connection finalizes its statements.
    if (!Prepared())
        throw ESQLiteException(Localize("Database not connected."));
    return *FDatabase;
}

void TSQLHandle::DropNextStatement()
{
    if (FLeftOver.isEmpty())
        ++FNext;
    FLeftOver.clear();
}

bool TSQLHandle::Step()
{
    return Database().Step(*this);
}

void TSQLHandle::Reset() noexcept
{
    // The result only repeats that of the last step.
    if (Prepared())
        FDriver->sqlite3_reset(FStatement);
    FInUtf16File.reset();
    FLastSteppedRecNo = 0;
}

void TSQLHandle::Finalize() noexcept
{
    if (Prepared())
        FDatabase->FinalizeWhenIdle(std::exchange(FStatement, nullptr));
    FLastSteppedRecNo = 0;
}

int TSQLHandle::ParameterCount() const
{
    return Prepared() ? FDriver->sqlite3_bind_parameter_count(FStatement) : 0;
}

QStringList TSQLHandle::ParameterNames() const
{
    QStringList names;
    for (int index = 1; index <= ParameterCount(); ++index)
        names.append(QString::fromUtf8(FDriver->sqlite3_bind_parameter_name(FStatement, index)));
    return names;
}

int TSQLHandle::ParameterIndex(const QString& name, int position) const
{
    constexpr int OutOfRange = -1;
    if (name.isEmpty() || name == u"?")
        return position;
    if (name.front() == u'?')
        return VarToInt(name.sliced(1));
    if (!QStringView(u"$:@").contains(name.front()))
        return OutOfRange;
    return FDriver->sqlite3_bind_parameter_index(FStatement, name.toUtf8().constData());
}

void TSQLHandle::Bind(int index, const QVariant& value)
{
    TDLSQLiteDatabase& database = Database();
    database.CheckError(BindValue(index, value), CurrentStatement());
}

int TSQLHandle::BindValue(int index, const QVariant& value)
{
    // constData is never null, which SQLite would take for NULL.
    switch (StorageClassOf(value)) {
    case TStorageClass::Integer: return FDriver->sqlite3_bind_int64(FStatement, index, VarToInt64(value));
    case TStorageClass::Float: return FDriver->sqlite3_bind_double(FStatement, index, VarToDouble(value));
    case TStorageClass::Text: return BindText(index, value);
    case TStorageClass::Blob: {
        const QByteArray bytes = value.toByteArray();
        return FDriver->sqlite3_bind_blob(FStatement, index, bytes.constData(), SizeOf(bytes), SQLITE_TRANSIENT);
    }
    case TStorageClass::Null: break;
    }
    return FDriver->sqlite3_bind_null(FStatement, index);
}

int TSQLHandle::BindText(int index, const QVariant& text)
{
    // On its way through UTF-8, half a surrogate pair or U+FFFF would become a replacement character.
    const QString units = text.toString();
    if (std::ranges::any_of(units, [](QChar unit) { return unit.isSurrogate() || unit.isNonCharacter(); }) &&
        InUtf16File()) {
        // SQLite drops one leading mark, which must not be the text's own.
        const QByteArray marked = StringToBytes(QChar(QChar::ByteOrderMark) + units);
        return FDriver->sqlite3_bind_text16(FStatement, index, marked.constData(), SizeOf(marked), SQLITE_TRANSIENT);
    }
    const QByteArray bytes = TextToBytes(text);
    return FDriver->sqlite3_bind_text(FStatement, index, bytes.constData(), SizeOf(bytes), SQLITE_TRANSIENT);
}

void TSQLHandle::BindValues(const QVariantList& values)
{
    for (int index = 0; index < values.size(); ++index)
        Bind(index + 1, values[index]);
}

void TSQLHandle::BindRow(const TSQLHandle& row)
{
    TDLSQLiteDatabase& database = Database();
    for (int column = 0, count = row.ColumnCount(); column < count; ++column) {
        if (const int result = BindColumn(row, column); result != SQLITE_OK)
            database.CheckError(result, CurrentStatement());
    }
}

int TSQLHandle::BindColumn(const TSQLHandle& row, int column)
{
    const int index = column + 1;
    // A null pointer would be taken for NULL.
    const auto dataOf = [](QByteArrayView bytes) { return bytes.isEmpty() ? "" : bytes.data(); };
    switch (row.StorageClass(column)) {
    case TStorageClass::Integer: return FDriver->sqlite3_bind_int64(FStatement, index, row.ColumnInteger(column));
    case TStorageClass::Float: return FDriver->sqlite3_bind_double(FStatement, index, row.ColumnFloat(column));
    case TStorageClass::Text: {
        if (row.InUtf16File())
            return BindText(index, row.ColumnValue(column));
        const QByteArrayView text = row.ColumnUtf8(column);
        return FDriver->sqlite3_bind_text(FStatement, index, dataOf(text), int(text.size()), SQLITE_STATIC);
    }
    case TStorageClass::Blob: {
        const QByteArrayView blob = row.ColumnBlob(column);
        return FDriver->sqlite3_bind_blob(FStatement, index, dataOf(blob), int(blob.size()), SQLITE_STATIC);
    }
    case TStorageClass::Null: break;
    }
    return FDriver->sqlite3_bind_null(FStatement, index);
}

void TSQLHandle::ClearBindings() noexcept
{
    for (int index = ParameterCount(); index > 0; --index)
        FDriver->sqlite3_bind_null(FStatement, index);
}

int TSQLHandle::ColumnCount() const
{
    return Prepared() ? FDriver->sqlite3_column_count(FStatement) : 0;
}

QStringList TSQLHandle::ColumnNames() const
{
    QStringList names;
    for (int column = 0, count = ColumnCount(); column < count; ++column)
        names.append(QString::fromUtf8(FDriver->sqlite3_column_name(FStatement, column)));
    return names;
}

QString TSQLHandle::DeclaredType(int column) const
{
    return QString::fromUtf8(FDriver->sqlite3_column_decltype(FStatement, column));
}

TStorageClass TSQLHandle::StorageClass(int column) const
{
    return TStorageClass(FDriver->sqlite3_column_type(FStatement, column));
}

QVariant TSQLHandle::ColumnValue(int column) const
{
    switch (StorageClass(column)) {
    case TStorageClass::Integer: return ColumnInteger(column);
    case TStorageClass::Float: return ColumnFloat(column);
    case TStorageClass::Text:
        return InUtf16File() ? QVariant(BytesToString(ColumnUtf16(column))) : TextFromBytes(ColumnUtf8(column));
    case TStorageClass::Blob: return ColumnBlob(column).toByteArray();
    case TStorageClass::Null: break;
    }
    return {};
}

QVariantList TSQLHandle::RowValues(int firstColumn) const
{
    QVariantList values;
    for (int column = firstColumn, count = ColumnCount(); column < count; ++column)
        values.append(ColumnValue(column));
    return values;
}

QString TSQLHandle::ColumnText(int column) const
{
    return DecodeText(ColumnUtf8(column));
}

bool TSQLHandle::InUtf16File() const
{
    if (!FInUtf16File)
        FInUtf16File = Database().GetEncoding() != TEncoding::UTF8();
    return *FInUtf16File;
}

QByteArrayView TSQLHandle::ColumnUtf8(int column) const
{
    const auto* data = reinterpret_cast<const char*>(FDriver->sqlite3_column_text(FStatement, column));
    return {data, data ? FDriver->sqlite3_column_bytes(FStatement, column) : 0};
}

QByteArrayView TSQLHandle::ColumnBlob(int column) const
{
    const auto* data = static_cast<const char*>(FDriver->sqlite3_column_blob(FStatement, column));
    return {data, data ? FDriver->sqlite3_column_bytes(FStatement, column) : 0};
}

QByteArrayView TSQLHandle::ColumnUtf16(int column) const
{
    // The size first: asking for it could convert the text again in a big-endian database.
    const int size = FDriver->sqlite3_column_bytes16(FStatement, column);
    const auto* data = static_cast<const char*>(FDriver->sqlite3_column_text16(FStatement, column));
    return {data, data ? size : 0};
}
