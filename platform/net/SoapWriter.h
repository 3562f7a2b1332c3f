#pragma once

#include "platform/net/SoapTypes.h"

#include <QByteArray>

enum class TSoapStyle {
    /// Every element lies in the service's namespace, and the schema tells its type.
    DocumentLiteral,
    /// Only the operation lies in the service's namespace; every value and array names its own type.
    RpcEncoded,
};

/// Writes one SOAP 1.1 message in UTF-8: the envelope, in its body one element, and in that the values given.
class TSoapWriter {
public:
    TSoapWriter(TSoapStyle style, const QString& targetNamespace, const QString& element);

    template <XmlScalar T>
    void Write(const QString& name, const T& value)
    {
        Open(name, TypeOf<T>());
        AppendEscaped(TXmlScalar<T>::Write(value));
        Close(name);
    }

    template <SoapRecord T>
    void Write(const QString& name, const T& record)
    {
        Open(name, TypeOf<T>());
        ForEachMember(record, [&](const QString& memberName, const auto& member) { Write(memberName, member); });
        Close(name);
    }

    template <class T>
    void Write(const QString& name, const QList<T>& items)
    {
        const QString itemName = OpenArray(name, TypeOf<T>(), items.size());
        for (const T& item : items)
            Write(itemName, item);
        Close(name);
    }

    template <class T>
    void Write(const QString& name, const std::optional<T>& value)
    {
        if (value)
            Write(name, *value);
    }

    void Write(const QString& name, const TNillableDateTime& value);
    void Write(const QString& name, const TNillableDate& value);

    /// Closes the envelope; nothing can be written afterwards.
    QByteArray Finish();

private:
    struct TType {
        const char* Prefix;
        const char* Name;
    };

    template <class T>
    static constexpr TType TypeOf()
    {
        if constexpr (SoapRecord<T>)
            return {"tns", T::SoapName};
        else
            return {"xsd", TXmlScalar<T>::Name};
    }

    void Open(const QString& name, TType type);
    /// Gives the name of the array's items.
    QString OpenArray(const QString& name, TType itemType, qsizetype count);
    void Close(const QString& name);
    void WriteNil(const QString& name);
    void AppendEscaped(const QString& text);

    TSoapStyle FStyle;
    QString FElement;
    QByteArray FMessage;
};
