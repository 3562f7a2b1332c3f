#include "platform/net/XmlTree.h"

#include "platform/net/Http.h"

#include <QXmlStreamReader>

namespace {

constexpr qsizetype MaxDepth = 100;

void CloseElement(QList<TXmlElement>& open)
{
    TXmlElement element = open.takeLast();
    if (!element.Children.isEmpty())
        element.Text.clear();
    open.last().Children.append(std::move(element));
}

} // namespace

const TXmlElement* TXmlElement::Find(QAnyStringView name) const
{
    for (const TXmlElement& child : Children)
        if (child.Name == name)
            return &child;
    return nullptr;
}

const TXmlElement& TXmlElement::operator[](QAnyStringView name) const
{
    static const TXmlElement None;
    const TXmlElement* child = Find(name);
    return child ? *child : None;
}

QString TXmlElement::Attribute(QAnyStringView name) const
{
    for (const QXmlStreamAttribute& attribute : Attributes)
        if (attribute.name() == name)
            return attribute.value().toString();
    return {};
}

TXmlElement ParseXml(const QByteArray& document, const QString& rootName)
{
    QXmlStreamReader reader(document);
    // The first entry stands for the document itself.
    QList<TXmlElement> open(1);
    while (!reader.atEnd()) {
        switch (reader.readNext()) {
        case QXmlStreamReader::StartElement:
            open.append({.Name = reader.name().toString(), .Attributes = reader.attributes()});
            if (open.size() > MaxDepth)
                reader.raiseError("Elements are nested too deeply.");
            break;
        case QXmlStreamReader::EndElement: CloseElement(open); break;
        case QXmlStreamReader::Characters: open.last().Text += reader.text(); break;
        case QXmlStreamReader::DTD: reader.raiseError("A DTD is not allowed."); break;
        default: break;
        }
    }
    if (reader.hasError())
        throw ENetError("The reply is not valid XML: " + reader.errorString());
    if (const TXmlElement* root = open.first().Find(rootName))
        return *root;
    throw ENetError(QString("The reply is not the expected \"%1\"").arg(rootName));
}
