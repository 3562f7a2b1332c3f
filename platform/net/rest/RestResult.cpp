#include "platform/net/rest/RestResult.h"

#include "platform/rtl/DateTime.h"
#include "platform/rtl/Exceptions.h"
#include "platform/rtl/RapidJson.h"

#include <rapidjson/writer.h>

namespace {

using enum TRestColumn::TType;

/// The numbers with which the convention describes a column.
struct TWireType {
    int Type;
    int SubType;
    int Scale;
    int Size;
    int Precision;
};

TWireType WireType(const TRestColumn& column)
{
    switch (column.Type) {
    case SmallInt: return {5, 0, 0, 2, 2};
    case Integer: return {6, 0, 0, 4, 4};
    case BigInt: return {18, 0, 0, 8, 8};
    case Double: return {7, 0, 0, 8, 8};
    case Decimal: return {8, 0, 65536 - column.Size, 34, 18};
    case Char: return {1, 31, 0, column.Size + 1, column.Size};
    case VarChar: return {1, 0, 0, column.Size + 1, column.Size};
    }
    FailAssertion("A column of an unknown type");
}

QByteArray WithoutTrailingZeros(QByteArray number)
{
    while (number.contains('.') && (number.endsWith('0') || number.endsWith('.')))
        number.chop(1);
    return number;
}

} // namespace

class TRestResult::TWriter : private rapidjson::StringBuffer, public rapidjson::Writer<rapidjson::StringBuffer> {
public:
    explicit TWriter(const char* onlyKey) : Writer(static_cast<rapidjson::StringBuffer&>(*this))
    {
        StartObject();
        Key(onlyKey);
    }

    QByteArray Finish()
    {
        EndObject();
        return {GetString(), qsizetype(GetSize())};
    }

    void Text(const QString& text)
    {
        const QByteArray utf8 = text.toUtf8();
        String(utf8.constData(), rapidjson::SizeType(utf8.size()));
    }

    void Description(const TRestColumn& column, int position)
    {
        const TWireType wire = WireType(column);
        StartArray();
        Text(column.Name);
        for (const int number : {wire.Type, position, wire.SubType, wire.Scale, wire.Size, wire.Precision})
            Int(number);
        Int(0);      // child position
        Bool(true);  // nullable
        Bool(false); // hidden
        Int(0);      // parameter direction
        Bool(false); // value parameter
        Bool(false); // literal
        EndArray();
    }

    void Value(const TRestColumn& column, const std::optional<QString>& value)
    {
        if (!value) {
            Null();
        } else if (column.Type == Char || column.Type == VarChar) {
            Text(column.Type == Char && value->size() < column.Size ? value->leftJustified(column.Size) : *value);
        } else {
            const QByteArray digits =
                column.Type == Decimal ? WithoutTrailingZeros(value->toLatin1()) : value->toLatin1();
            RawValue(digits.constData(), size_t(digits.size()), rapidjson::kNumberType);
        }
    }
};

TRestResult::TRestResult() : FJson(std::make_unique<TWriter>("result"))
{
    FJson->StartArray();
}

TRestResult::~TRestResult() = default;

void TRestResult::AddText(const QString& text)
{
    FJson->Text(text);
}

void TRestResult::AddInteger(qint64 number)
{
    FJson->Int64(number);
}

void TRestResult::AddDateTime(const QDateTime& moment)
{
    AddText(FormatDateTime("yyyy-mm-dd hh:nn:ss.zzz", ToDateTime(moment)));
}

void TRestResult::AddNull()
{
    FJson->Null();
}

void TRestResult::AddTable(const TRestTable& table)
{
    FJson->StartObject();
    FJson->Key("table");
    FJson->StartArray();
    for (int position = 0; position < table.Columns.size(); ++position)
        FJson->Description(table.Columns[position], position);
    FJson->EndArray();
    for (qsizetype position = 0; position < table.Columns.size(); ++position) {
        const TRestColumn& column = table.Columns[position];
        FJson->Text(column.Name);
        FJson->StartArray();
        for (qint64 row = 0; row < table.RowCount; ++row)
            FJson->Value(column, table.Value(row, position));
        FJson->EndArray();
    }
    FJson->EndObject();
}

QByteArray TRestResult::Finish()
{
    FJson->EndArray();
    return FJson->Finish();
}

QByteArray TRestResult::Error(const QString& message)
{
    TWriter json("error");
    json.Text(message);
    return json.Finish();
}
