#include "lumbra/shell/tools/repair/RawFile.h"

#include <QFile>
#include <QScopeGuard>

namespace {

constexpr int InstructionsPerProgress = 10'000;

} // namespace

QByteArray QuoteRawName(QByteArray name)
{
    return '"' + name.replace('"', "\"\"") + '"';
}

TRawFile::TRawFile(const QString& fileName, const TRawFileOptions& options)
    : FOptions(options),
      FConnection(*options.Driver, {fileName, SQLITE_OPEN_READWRITE, options.Key, options.GenericCollations})
{
    Driver().sqlite3_busy_timeout(Handle(), BusyTimeoutMs);
    const auto report = [](void* self) noexcept {
        static_cast<TRawFile*>(self)->FOptions.OnProgress();
        return 0;
    };
    if (options.OnProgress)
        Driver().sqlite3_progress_handler(Handle(), InstructionsPerProgress, report, this);
    LoadExtensions();
}

void TRawFile::LoadExtensions()
{
    Driver().sqlite3_enable_load_extension(Handle(), 1);
    const auto forbid = qScopeGuard([this] { Driver().sqlite3_enable_load_extension(Handle(), 0); });
    for (const TExtensionFile& extension : std::as_const(FOptions.Extensions)) {
        const QByteArray entryPoint = extension.EntryPoint.toUtf8();
        char* message = nullptr;
        const int result =
            Driver().sqlite3_load_extension(Handle(), QFile::encodeName(extension.FileName).constData(),
                                            entryPoint.isEmpty() ? nullptr : entryPoint.constData(), &message);
        Driver().sqlite3drv_check_error_msg(Handle(), result, message);
    }
}

void TRawFile::Execute(const QByteArray& sql)
{
    TRawStatement(*this, sql).Run();
}

QList<QByteArrayList> TRawFile::Query(const QByteArray& sql)
{
    TRawStatement query(*this, sql);
    QList<QByteArrayList> rows;
    int result = SQLITE_OK;
    while ((result = query.Step()) == SQLITE_ROW)
        rows.append(query.Texts());
    Check(result);
    return rows;
}

QString TRawFile::LastError() const
{
    return QString::fromUtf8(Driver().sqlite3_errmsg(Handle()));
}

void TRawFile::Check(int resultCode) const
{
    if (resultCode != SQLITE_OK && resultCode != SQLITE_DONE)
        Driver().sqlite3drv_check_error_msg(Handle(), resultCode);
}

TRawStatement::TRawStatement(TRawFile& file, const QByteArray& sql)
    : FFile(file), FDriver(file.Driver()), FStatement(nullptr, FDriver.sqlite3_finalize)
{
    sqlite3_stmt* statement = nullptr;
    file.Check(FDriver.sqlite3_prepare_v2(file.Handle(), sql.constData(), -1, &statement, nullptr));
    FStatement.reset(statement);
}

void TRawStatement::Run()
{
    const auto reset = qScopeGuard([this] { Reset(); });
    int result = SQLITE_ROW;
    while (result == SQLITE_ROW)
        result = Step();
    FFile.Check(result);
}

void TRawStatement::Bind(int index, const QByteArray& text)
{
    FFile.Check(
        FDriver.sqlite3_bind_text(FStatement.get(), index, text.constData(), int(text.size()), SQLITE_TRANSIENT));
}

int TRawStatement::BindRow(const TRawStatement& row, int firstColumn, bool isUtf16)
{
    sqlite3_stmt* const from = row.FStatement.get();
    sqlite3_stmt* const to = FStatement.get();
    const int count = FDriver.sqlite3_bind_parameter_count(to);
    int result = SQLITE_OK;
    for (int index = 1, column = firstColumn; index <= count && result == SQLITE_OK; ++index, ++column) {
        const int type = FDriver.sqlite3_column_type(from, column);
        if (type == SQLITE_INTEGER) {
            result = FDriver.sqlite3_bind_int64(to, index, FDriver.sqlite3_column_int64(from, column));
        } else if (type == SQLITE_FLOAT) {
            result = FDriver.sqlite3_bind_double(to, index, FDriver.sqlite3_column_double(from, column));
        } else if (type == SQLITE_NULL) {
            result = FDriver.sqlite3_bind_null(to, index);
        } else if (type == SQLITE_TEXT && isUtf16) {
            result = BindUtf16(index, from, column);
        } else {
            const auto* stored = static_cast<const char*>(FDriver.sqlite3_column_blob(from, column));
            const int size = FDriver.sqlite3_column_bytes(from, column);
            // An empty value has no address, and would be bound as Null.
            const char* bytes = size > 0 ? stored : "";
            result = type == SQLITE_TEXT ? FDriver.sqlite3_bind_text(to, index, bytes, size, SQLITE_STATIC)
                                         : FDriver.sqlite3_bind_blob(to, index, bytes, size, SQLITE_STATIC);
        }
    }
    return result;
}

int TRawStatement::BindUtf16(int index, sqlite3_stmt* row, int column)
{
    // SQLite drops one leading mark, which must not be the text's own.
    constexpr char16_t Mark = QChar::ByteOrderMark;
    QByteArray marked(reinterpret_cast<const char*>(&Mark), sizeof Mark);
    const auto* units = static_cast<const char*>(FDriver.sqlite3_column_text16(row, column));
    marked.append(units, FDriver.sqlite3_column_bytes16(row, column));
    return FDriver.sqlite3_bind_text16(FStatement.get(), index, marked.constData(), int(marked.size()),
                                       SQLITE_TRANSIENT);
}

QByteArrayList TRawStatement::Texts() const
{
    QByteArrayList texts;
    for (int column = 0; column < FDriver.sqlite3_column_count(FStatement.get()); ++column) {
        const auto* text = reinterpret_cast<const char*>(FDriver.sqlite3_column_text(FStatement.get(), column));
        texts.append(QByteArray(text, FDriver.sqlite3_column_bytes(FStatement.get(), column)));
    }
    return texts;
}
