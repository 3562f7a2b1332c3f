#include "erp/foundation/json/JsonWriter.h"

#include "platform/rtl/DateTime.h"
#include "platform/rtl/Exceptions.h"
#include "platform/rtl/Text.h"

#include <cmath>
#include <cstdio>

void TJsonWriter::Write(const QString& text)
{
    const QByteArray utf8 = text.toUtf8();
    FJson.String(utf8.constData(), rapidjson::SizeType(utf8.size()));
}

void TJsonWriter::Write(double number)
{
    if (!std::isfinite(number))
        throw EConvertError("A number that is not finite cannot be written as JSON");
    WriteNumber(FloatToStr(number));
}

void TJsonWriter::Write(const QDateTime& moment)
{
    const QDate date = moment.isValid() ? moment.date() : ToQDate(0);
    const QTime time = moment.isValid() ? moment.time() : QTime(0, 0);
    char text[96];
    const int size = std::snprintf(text, sizeof text, "%04d-%02d-%02dT%02d:%02d:%02d.%03dZ", date.year(), date.month(),
                                   date.day(), time.hour(), time.minute(), time.second(), time.msec());
    FJson.String(text, rapidjson::SizeType(size));
}

void TJsonWriter::WriteNumber(const QString& digits)
{
    const QByteArray ascii = digits.toLatin1();
    FJson.RawValue(ascii.constData(), size_t(ascii.size()), rapidjson::kNumberType);
}
