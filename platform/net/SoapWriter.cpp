#include "platform/net/SoapWriter.h"

namespace {

constexpr const char* EnvelopeStart = R"(<?xml version="1.0" encoding="utf-8"?>)"
                                      R"(<soap:Envelope xmlns:soap="http://schemas.xmlsoap.org/soap/envelope/")"
                                      R"( xmlns:xsd="http://www.w3.org/2001/XMLSchema")"
                                      R"( xmlns:xsi="http://www.w3.org/2001/XMLSchema-instance"><soap:Body>)";
constexpr const char* EnvelopeEnd = "</soap:Body></soap:Envelope>";
constexpr const char* EncodingAttributes = R"( xmlns:enc="http://schemas.xmlsoap.org/soap/encoding/")"
                                           R"( soap:encodingStyle="http://schemas.xmlsoap.org/soap/encoding/")";

} // namespace

TSoapWriter::TSoapWriter(TSoapStyle style, const QString& targetNamespace, const QString& element)
    : FStyle(style), FElement(element), FMessage(EnvelopeStart)
{
    if (FStyle == TSoapStyle::RpcEncoded) {
        FElement.prepend("tns:");
        FMessage += '<' + FElement.toUtf8() + EncodingAttributes + " xmlns:tns=\"";
    } else {
        FMessage += '<' + FElement.toUtf8() + " xmlns=\"";
    }
    AppendEscaped(targetNamespace);
    FMessage += "\">";
}

void TSoapWriter::Write(const QString& name, const TNillableDateTime& value)
{
    value.isValid() ? Write<QDateTime>(name, value) : WriteNil(name);
}

void TSoapWriter::Write(const QString& name, const TNillableDate& value)
{
    value.isValid() ? Write<QDate>(name, value) : WriteNil(name);
}

void TSoapWriter::WriteNil(const QString& name)
{
    FMessage += '<' + name.toUtf8() + R"( xsi:nil="true"/>)";
}

QByteArray TSoapWriter::Finish()
{
    Close(FElement);
    FMessage += EnvelopeEnd;
    return std::move(FMessage);
}

void TSoapWriter::Open(const QString& name, TType type)
{
    FMessage.append('<').append(name.toUtf8());
    if (FStyle == TSoapStyle::RpcEncoded)
        FMessage.append(" xsi:type=\"").append(type.Prefix).append(':').append(type.Name).append('"');
    FMessage.append('>');
}

QString TSoapWriter::OpenArray(const QString& name, TType itemType, qsizetype count)
{
    if (FStyle == TSoapStyle::DocumentLiteral) {
        Open(name, itemType);
        return itemType.Name;
    }
    FMessage += QString(R"(<%1 xsi:type="enc:Array" enc:arrayType="%2:%3[%4]">)")
                    .arg(name, itemType.Prefix, itemType.Name, QString::number(count))
                    .toUtf8();
    return "item";
}

void TSoapWriter::Close(const QString& name)
{
    FMessage.append("</").append(name.toUtf8()).append('>');
}

// Not QXmlStreamWriter: it lets a reader turn CR LF into LF, and breaks the message off at a control character.
void TSoapWriter::AppendEscaped(const QString& text)
{
    const QByteArray bytes = text.toUtf8();
    for (const char byte : bytes) {
        switch (byte) {
        case '<': FMessage += "&lt;"; break;
        case '>': FMessage += "&gt;"; break;
        case '&': FMessage += "&amp;"; break;
        case '"': FMessage += "&quot;"; break;
        case '\r': FMessage += "&#13;"; break;
        case '\n':
        case '\t': FMessage += byte; break;
        // XML has no way to write the other control characters.
        default: FMessage += static_cast<uchar>(byte) < ' ' ? '?' : byte; break;
        }
    }
}
