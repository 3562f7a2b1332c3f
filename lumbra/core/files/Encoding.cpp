#include "lumbra/core/files/Encoding.h"

#include "platform/rtl/Exceptions.h"

#include <QStringDecoder>
#include <QStringEncoder>

namespace {

constexpr auto WholeText = QStringConverter::Flag::Stateless;

std::unique_ptr<TEncodingDetector> RegisteredDetector;

const TEncodingDetector& CurrentDetector()
{
    static const TEncodingDetector base;
    return RegisteredDetector ? *RegisteredDetector : base;
}

} // namespace

TEncoding TEncoding::UTF8()
{
    return TEncoding("UTF-8").WithMark();
}

TEncoding TEncoding::UTF16LE()
{
    return TEncoding("UTF-16LE").WithMark();
}

TEncoding TEncoding::UTF16BE()
{
    return TEncoding("UTF-16BE").WithMark();
}

TEncoding TEncoding::Windows1252()
{
    return TEncoding("windows-1252");
}

std::optional<TEncoding> TEncoding::FromName(const QByteArray& name)
{
    if (const auto builtIn = QStringConverter::encodingForName(name.constData()))
        return TEncoding(QStringConverter::nameForEncoding(*builtIn));
    if (name.isEmpty() || !QStringDecoder(name.constData()).isValid())
        return std::nullopt;
    return TEncoding(name);
}

TEncoding TEncoding::WithMark() const
{
    TEncoding result = *this;
    result.FHasMark = IsUnicode();
    return result;
}

TEncoding TEncoding::WithoutMark() const
{
    return TEncoding(FName);
}

QByteArray TEncoding::GetPreamble() const
{
    return FHasMark ? GetBytes(u"\uFEFF") : QByteArray();
}

QByteArray TEncoding::GetBytes(QStringView text) const
{
    QStringEncoder encoder(FName.constData(), WholeText);
    return encoder.encode(text);
}

QString TEncoding::GetString(QByteArrayView bytes) const
{
    QStringDecoder decoder(FName.constData(), WholeText | QStringConverter::Flag::ConvertInitialBom);
    return decoder.decode(bytes);
}

TEncoding TEncodingDetector::GetBytesEncoding(QByteArrayView) const
{
    return TEncoding::UTF8();
}

TEncoding TEncodingDetector::GetStreamEncoding(QIODevice&) const
{
    return TEncoding::UTF8();
}

TEncoding TEncodingDetector::GetFileEncoding(const QString&) const
{
    return TEncoding::UTF8();
}

void RegisterEncodingDetector(std::unique_ptr<TEncodingDetector> detector)
{
    if (RegisteredDetector)
        throw Exception("Encoding detector already assigned");
    RegisteredDetector = std::move(detector);
}

void UnregisterEncodingDetector()
{
    RegisteredDetector.reset();
}

TEncoding DetectBytesEncoding(QByteArrayView bytes)
{
    return CurrentDetector().GetBytesEncoding(bytes);
}

TEncoding DetectFileEncoding(const QString& fileName)
{
    return CurrentDetector().GetFileEncoding(fileName);
}
