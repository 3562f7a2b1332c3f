#include "erp/foundation/webservice/RecordJson.h"

#include "platform/rtl/RapidJson.h"

#include <rapidjson/writer.h>

struct TRecordJsonWriter::TOutput {
    rapidjson::StringBuffer Buffer;
    rapidjson::Writer<rapidjson::StringBuffer, rapidjson::UTF16<char16_t>, rapidjson::ASCII<>> Json{Buffer};
};

TRecordJsonWriter::TRecordJsonWriter(TOptionalMembers optional)
    : FOptional(optional), FOutput(std::make_unique<TOutput>())
{}

TRecordJsonWriter::~TRecordJsonWriter() = default;

QByteArray TRecordJsonWriter::Text() const
{
    return {FOutput->Buffer.GetString(), static_cast<qsizetype>(FOutput->Buffer.GetSize())};
}

void TRecordJsonWriter::Write(const QString& text)
{
    if (!FOutput->Json.String(reinterpret_cast<const char16_t*>(text.utf16()),
                              static_cast<rapidjson::SizeType>(text.size())))
        throw EConvertError("A text with half a character cannot be written as JSON");
}

void TRecordJsonWriter::Write(int number)
{
    FOutput->Json.Int(number);
}

void TRecordJsonWriter::Write(double number)
{
    if (!FOutput->Json.Double(number))
        throw EConvertError("A number that is not finite cannot be written as JSON");
}

void TRecordJsonWriter::Write(const QDateTime& moment)
{
    if (moment.isValid())
        Write(moment.toUTC().toString(Qt::ISODateWithMs));
    else
        FOutput->Json.Null();
}

void TRecordJsonWriter::WriteSpecified(const QString& name, bool specified)
{
    if (!specified) {
        Write(name);
        FOutput->Json.Null();
    }
    Write(name + "_Specified");
    FOutput->Json.Bool(specified);
}

void TRecordJsonWriter::StartArray()
{
    FOutput->Json.StartArray();
}

void TRecordJsonWriter::EndArray()
{
    FOutput->Json.EndArray();
}

void TRecordJsonWriter::StartObject()
{
    FOutput->Json.StartObject();
}

void TRecordJsonWriter::EndObject()
{
    FOutput->Json.EndObject();
}
