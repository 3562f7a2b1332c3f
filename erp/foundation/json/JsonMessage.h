#pragma once

#include <QByteArrayList>

#include <algorithm>
#include <tuple>

/// Written inside a message's struct: its members in the order in which they travel, each under its own name.
#define JSON_MESSAGE(...)                                                                                              \
    static constexpr const char* JsonKeys = #__VA_ARGS__;                                                              \
    auto JsonMembers()                                                                                                 \
    {                                                                                                                  \
        return std::tie(__VA_ARGS__);                                                                                  \
    }                                                                                                                  \
    auto JsonMembers() const                                                                                           \
    {                                                                                                                  \
        return std::tie(__VA_ARGS__);                                                                                  \
    }

template <class T>
concept JsonMessage = requires
{
    T::JsonKeys;
};

/// Calls visit(key, member) for each member of a message, in order. The key is a QByteArray.
template <JsonMessage TMessage, class TVisitor>
void ForEachKey(TMessage& message, TVisitor&& visit)
{
    static const QByteArrayList Keys = QByteArray(TMessage::JsonKeys).replace(" ", "").split(',');
    auto key = Keys.cbegin();
    std::apply([&](auto&... member) { (visit(*key++, member), ...); }, message.JsonMembers());
}

/// A text as the argument of a template.
template <size_t Size>
struct TJsonKey {
    constexpr TJsonKey(const char (&text)[Size]) { std::copy_n(text, Size, Text); }

    char Text[Size];
};

/// A list that the maker's own services expect twice: empty under `ArrayKey`, then with its items under the member's
/// name. `TListProperty<TCheque, "CHEQUE"> cheque` gives "CHEQUE":[],"cheque":[…]. It is read from either key.
template <class TItem, TJsonKey ArrayKey>
struct TListProperty : QList<TItem> {
    using QList<TItem>::QList;
    using QList<TItem>::operator=;
};

/// A number that does not fail its message when it is unreadable, but stays 0.
template <class T>
struct TLenient {
    T Value = {};

    operator T() const { return Value; }
};
