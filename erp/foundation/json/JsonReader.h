#pragma once

#include "erp/foundation/json/JsonMessage.h"
#include "platform/rtl/Currency.h"
#include "platform/rtl/Exceptions.h"
#include "platform/rtl/JSON.h"

#include <QDateTime>

enum class TJsonKeyCase { Exact, Any };

struct TJsonOptions {
    TJsonKeyCase Keys = TJsonKeyCase::Exact;
    TJSONSyntax Syntax = TJSONSyntax::Strict;
};

/// Fills messages from parsed JSON. Peers are loose about kinds: a number may come as a text and a text as a number,
/// and null, an empty text or a value of another kind leaves a member as it is. Only a number that cannot be read
/// raises EConvertError, because it is an id, a quantity or an amount. Of two equal keys the last one counts.
class TJsonReader {
public:
    explicit TJsonReader(const TJsonOptions& options = {}) : FOptions(options) {}

    // Each answers whether the value was one for the member.

    bool Read(const TJSONValue& value, QString& text) const;
    bool Read(const TJSONValue& value, int& number) const;
    bool Read(const TJSONValue& value, qint64& number) const;
    bool Read(const TJSONValue& value, double& number) const;
    bool Read(const TJSONValue& value, Currency& amount) const;
    bool Read(const TJSONValue& value, bool& truth) const;
    /// See ReadISO8601.
    bool Read(const TJSONValue& value, QDateTime& moment) const;

    template <class T>
    bool Read(const TJSONValue& value, std::optional<T>& member) const
    {
        T read{};
        if (!Read(value, read))
            return false;
        member = std::move(read);
        return true;
    }

    template <class T>
    bool Read(const TJSONValue& value, TLenient<T>& member) const
    {
        try {
            return Read(value, member.Value);
        } catch (const EConvertError&) {
            return false;
        }
    }

    template <class TItem>
    bool Read(const TJSONValue& value, QList<TItem>& items) const
    {
        if (!value.IsArray())
            return false;
        items.clear();
        items.reserve(value.Size());
        for (const TJSONValue& element : value.GetArray())
            Read(element, items.emplace_back());
        return true;
    }

    template <JsonMessage TMessage>
    bool Read(const TJSONValue& value, TMessage& message) const
    {
        if (!value.IsObject())
            return false;
        ForEachKey(message, [&](const QByteArray& key, auto& member) { this->ReadMember(value, key, member); });
        return true;
    }

    /// As Read, but a bare array fills a message's list property "Items".
    template <class TMessage>
    bool ReadRoot(const TJSONValue& value, TMessage& message) const
    {
        bool read = Read(value, message);
        if constexpr (JsonMessage<TMessage>)
            ForEachKey(message, [&](const QByteArray&, auto& member) { read |= this->ReadItems(value, member); });
        return read;
    }

private:
    template <class T>
    void ReadMember(const TJSONValue& object, const QByteArray& key, T& member) const
    {
        try {
            if (const TJSONValue* value = FindLast(object, key))
                Read(*value, member);
        } catch (const EConvertError& failure) {
            throw EConvertError(QString::fromLatin1(key) + ": " + failure.Message());
        }
    }

    template <class TItem, TJsonKey ArrayKey>
    void ReadMember(const TJSONValue& object, const QByteArray& key, TListProperty<TItem, ArrayKey>& items) const
    {
        ReadMember<QList<TItem>>(object, key, items);
        if (items.isEmpty())
            ReadMember<QList<TItem>>(object, ArrayKey.Text, items);
    }

    template <class T>
    bool ReadItems(const TJSONValue&, T&) const
    {
        return false;
    }

    template <class TItem, TJsonKey ArrayKey>
    bool ReadItems(const TJSONValue& value, TListProperty<TItem, ArrayKey>& items) const
    {
        return qstrcmp(ArrayKey.Text, "Items") == 0 && Read(value, items);
    }

    const TJSONValue* FindLast(const TJSONValue& object, QByteArrayView key) const;

    TJsonOptions FOptions;
};

/// A date, with or without a time, in UTC: a moment with a zone is converted, one without is taken as written.
/// Invalid when the text is unreadable.
QDateTime ReadISO8601(const QString& text);
