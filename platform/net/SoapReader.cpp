#include "platform/net/SoapReader.h"

TSoapReader::TSoapReader(const QByteArray& message)
{
    const TXmlElement envelope = ParseXml(message, "Envelope");
    const TXmlElement& body = envelope["Body"];
    if (body.Children.isEmpty())
        throw ESoapError("The reply is not a SOAP message");
    FContent = body.Children.first();
    IndexIds(body);
}

void TSoapReader::IndexIds(const TXmlElement& element)
{
    if (const QString id = element.Attribute(u"id"); !id.isEmpty())
        FElementsById.insert('#' + id, element);
    for (const TXmlElement& child : element.Children)
        IndexIds(child);
}

const TXmlElement* TSoapReader::Resolve(const TXmlElement* element) const
{
    if (!element)
        return nullptr;
    if (const QString reference = element->Attribute(u"href"); !reference.isEmpty()) {
        const auto target = FElementsById.constFind(reference);
        if (target == FElementsById.cend())
            throw ESoapError(QString("The element \"%1\" refers to the missing %2").arg(element->Name, reference));
        element = &*target;
    }
    const QString nil = element->Attribute(u"nil");
    return nil == u"true" || nil == u"1" ? nullptr : element;
}
