#pragma once

#include "platform/net/SoapTypes.h"
#include "platform/net/XmlTree.h"

#include <QHash>

/// Reads one SOAP 1.1 message of either style, following "href" references. A member that is missing or nil stays
/// as a new record has it, and elements that a record does not know are passed over, so that peers may grow.
/// A message that is no envelope, or a value that does not fit its type, raises ESoapError (see KeepsItsFailure).
class TSoapReader {
public:
    explicit TSoapReader(const QByteArray& message);

    /// The first element of the body: the call, the response or a fault.
    const TXmlElement& Content() const { return FContent; }

    template <class T>
    void Read(const TXmlElement* element, T& value) const
    {
        if (const TXmlElement* resolved = Resolve(element))
            ReadContent(*resolved, value);
    }

private:
    template <XmlScalar T>
    void ReadContent(const TXmlElement& element, T& value) const
    {
        // Some peers send an empty element for a number or a date that they do not have.
        if (element.Text.isEmpty())
            return;
        auto read = TXmlScalar<T>::Read(element.Text);
        if (!read)
            throw ESoapError(QString("The element \"%1\" holds no valid %2").arg(element.Name, TXmlScalar<T>::Name));
        value = std::move(*read);
    }

    template <SoapRecord T>
    void ReadContent(const TXmlElement& element, T& record) const
    {
        ForEachMember(record,
                      [&](const QString& name, auto& member) { ReadMember(element.Find(name), record, member); });
    }

    template <SoapRecord TRecord, class T>
    void ReadMember(const TXmlElement* element, TRecord& record, T& member) const
    {
        if constexpr (KeepsItsFailure<TRecord>) {
            try {
                Read(element, member);
            } catch (const ESoapError& failure) {
                if (record.Unreadable.isEmpty())
                    record.Unreadable = failure.Message();
            }
        } else {
            Read(element, member);
        }
    }

    template <class T>
    void ReadContent(const TXmlElement& element, QList<T>& items) const
    {
        items.reserve(element.Children.size());
        for (const TXmlElement& child : element.Children)
            Read(&child, items.emplaceBack());
    }

    template <class T>
    void ReadContent(const TXmlElement& element, std::optional<T>& value) const
    {
        ReadContent(element, value.emplace());
    }

    /// The element that holds the value; null when there is none.
    const TXmlElement* Resolve(const TXmlElement* element) const;
    void IndexIds(const TXmlElement& element);

    TXmlElement FContent;
    QHash<QString, TXmlElement> FElementsById;
};
