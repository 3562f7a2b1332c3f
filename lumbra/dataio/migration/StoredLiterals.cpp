#include "lumbra/dataio/migration/StoredLiterals.h"

#include "lumbra/core/SQLLiterals.h"
#include "lumbra/core/files/Encoding.h"
#include "lumbra/sqlite/statements/SQLHandle.h"

#include <charconv>
#include <string_view>

namespace {

void AppendInteger(QByteArray& sql, qint64 value)
{
    char digits[24];
    sql.append(digits, std::to_chars(std::begin(digits), std::end(digits), value).ptr - digits);
}

void AppendFloat(QByteArray& sql, double value)
{
    const QByteArray literal = FloatToSQLLiteral(value).toLatin1();
    sql += literal;
    // In a column without type, "5" would be an integer.
    if (std::string_view(literal.constData()).find_first_of(".eE") == std::string_view::npos)
        sql += ".0";
}

void AppendBlob(QByteArray& sql, QByteArrayView bytes)
{
    constexpr char Digits[] = "0123456789ABCDEF";
    sql += "x'";
    const qsizetype start = sql.size();
    sql.resize(start + 2 * bytes.size());
    char* digit = sql.data() + start;
    for (const uchar byte : bytes) {
        *digit++ = Digits[byte >> 4];
        *digit++ = Digits[byte & 0xF];
    }
    sql += '\'';
}

void AppendQuoted(QByteArray& sql, QByteArrayView text)
{
    sql += '\'';
    for (qsizetype quote; (quote = text.indexOf('\'')) >= 0; text = text.sliced(quote + 1))
        sql.append(text.first(quote + 1)).append('\'');
    sql.append(text).append('\'');
}

/// A NUL would end the statement. No end of the marker is also its beginning, so it cannot arise by chance either.
void AppendTextWithNuls(QByteArray& sql, QByteArray text)
{
    QByteArray marker = "~";
    for (int number = 1; text.contains(marker); ++number)
        marker = '<' + QByteArray::number(number) + '>';
    sql += "replace(";
    AppendQuoted(sql, text.replace('\0', marker));
    sql += ",'" + marker + "',char(0))";
}

void AppendBytesAsText(QByteArray& sql, QByteArrayView bytes)
{
    sql += "cast(";
    AppendBlob(sql, bytes);
    sql += " as text)";
}

void AppendText(QByteArray& sql, QByteArrayView text)
{
    if (!text.isValidUtf8())
        AppendBytesAsText(sql, text);
    else if (text.contains('\0'))
        AppendTextWithNuls(sql, text.toByteArray());
    else
        AppendQuoted(sql, text);
}

/// Half a surrogate pair has no form in UTF-8.
void AppendWideText(QByteArray& sql, const QString& text, const TEncoding& fileEncoding)
{
    if (text.isValidUtf16())
        AppendText(sql, text.toUtf8());
    else
        AppendBytesAsText(sql, fileEncoding.GetBytes(text));
}

} // namespace

void AppendRowLiterals(QByteArray& sql, const TSQLHandle& row, const TEncoding& fileEncoding)
{
    for (int column = 0, count = row.ColumnCount(); column < count; ++column) {
        if (column > 0)
            sql.append(", ", 2);
        switch (row.StorageClass(column)) {
        case TStorageClass::Null: sql.append("null", 4); break;
        case TStorageClass::Integer: AppendInteger(sql, row.ColumnInteger(column)); break;
        case TStorageClass::Float: AppendFloat(sql, row.ColumnFloat(column)); break;
        case TStorageClass::Blob: AppendBlob(sql, row.ColumnBlob(column)); break;
        case TStorageClass::Text:
            if (row.InUtf16File())
                AppendWideText(sql, row.ColumnValue(column).toString(), fileEncoding);
            else
                AppendText(sql, row.ColumnUtf8(column));
        }
    }
}
