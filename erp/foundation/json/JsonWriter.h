#pragma once

#include "erp/foundation/json/JsonMessage.h"
#include "platform/rtl/Currency.h"
#include "platform/rtl/RapidJson.h"

#include <QDateTime>

#include <rapidjson/writer.h>

/// Writes messages as compact JSON in UTF-8, with every key but that of an optional member without a value.
/// Numbers have no needless decimals; one that is not finite raises EConvertError.
class TJsonWriter {
public:
    QByteArray Text() const { return {FBuffer.GetString(), qsizetype(FBuffer.GetSize())}; }

    void Write(const QString& text);
    void Write(int number) { FJson.Int(number); }
    void Write(qint64 number) { FJson.Int64(number); }
    void Write(double number);
    void Write(Currency amount) { WriteNumber(amount.ToString()); }
    void Write(bool truth) { FJson.Bool(truth); }
    /// What the clock showed, followed by "Z" and never converted; an invalid one is day 0, 1899-12-30.
    void Write(const QDateTime& moment);

    // For a message whose keys are data and not the members of a struct.

    void StartObject() { FJson.StartObject(); }
    void EndObject() { FJson.EndObject(); }
    void StartArray() { FJson.StartArray(); }
    void EndArray() { FJson.EndArray(); }
    void Key(QByteArrayView key) { FJson.Key(key.data(), rapidjson::SizeType(key.size())); }

    template <class TItem>
    void Write(const QList<TItem>& items)
    {
        FJson.StartArray();
        for (const TItem& item : items)
            Write(item);
        FJson.EndArray();
    }

    template <JsonMessage TMessage>
    void Write(const TMessage& message)
    {
        FJson.StartObject();
        ForEachKey(message, [this](const QByteArray& key, const auto& member) { this->WriteMember(key, member); });
        FJson.EndObject();
    }

private:
    template <class T>
    void WriteMember(QByteArrayView key, const T& member)
    {
        Key(key);
        Write(member);
    }

    template <class T>
    void WriteMember(QByteArrayView key, const std::optional<T>& member)
    {
        if (member)
            WriteMember(key, *member);
    }

    template <class TItem, TJsonKey ArrayKey>
    void WriteMember(QByteArrayView key, const TListProperty<TItem, ArrayKey>& items)
    {
        WriteMember(ArrayKey.Text, QList<TItem>());
        WriteMember<QList<TItem>>(key, items);
    }

    void WriteNumber(const QString& digits);

    rapidjson::StringBuffer FBuffer;
    rapidjson::Writer<rapidjson::StringBuffer> FJson{FBuffer};
};
