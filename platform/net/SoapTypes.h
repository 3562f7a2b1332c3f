#pragma once

#include "platform/net/Http.h"

#include <QDateTime>
#include <QStringList>

#include <optional>
#include <tuple>

// What a SOAP message can carry: texts, numbers, truth values, dates and bytes; records of them; a QList as an
// array, whose items are named after their type; and std::optional for a member that is sent only once assigned.

/// A message that does not have the form that was agreed.
class ESoapError : public ENetError {
public:
    using ENetError::ENetError;
};

/// The service refused the call. The message is the fault's own text.
class ESoapFault : public ESoapError {
public:
    using ESoapError::ESoapError;
};

/// A date and time that travels as a nil element while it is invalid.
struct TNillableDateTime : QDateTime {
    TNillableDateTime() = default;
    TNillableDateTime(const QDateTime& value) : QDateTime(value) {}
};

/// The same for a date.
struct TNillableDate : QDate {
    TNillableDate() = default;
    TNillableDate(QDate value) : QDate(value) {}
};

/// An xs:decimal, kept as its digits so that money is never rounded on the way.
struct TXSDecimal {
    QString DecimalString = "0";

    bool operator==(const TXSDecimal&) const = default;
};

/// The descriptor of a record, written inside its struct: the name of the type on the wire, then the members in the
/// order in which they travel, each under its own name.
#define SOAP_RECORD(Name, ...)                                                                                         \
    static constexpr const char* SoapName = #Name;                                                                     \
    static constexpr const char* SoapMemberNames = #__VA_ARGS__;                                                       \
    auto SoapMembers()                                                                                                 \
    {                                                                                                                  \
        return std::tie(__VA_ARGS__);                                                                                  \
    }                                                                                                                  \
    auto SoapMembers() const                                                                                           \
    {                                                                                                                  \
        return std::tie(__VA_ARGS__);                                                                                  \
    }

template <class T>
concept SoapRecord = requires
{
    T::SoapMemberNames;
};

/// A record with a member `QString Unreadable` outlives values that do not fit their types, and with it all that
/// came in the same message. Such a value stays as a new record has it, and the first failure's text is kept.
template <class T>
concept KeepsItsFailure = SoapRecord<T> && requires(T record)
{
    record.Unreadable;
};

/// For whoever needs the whole record: raises the failure that it has kept.
template <KeepsItsFailure T>
void RequireReadable(const T& record)
{
    if (!record.Unreadable.isEmpty())
        throw ESoapError(record.Unreadable);
}

/// Calls visit(name, member) for each member of a record, in order.
template <SoapRecord TRecord, class TVisitor>
void ForEachMember(TRecord& record, TVisitor&& visit)
{
    static const QStringList Names = QString(TRecord::SoapMemberNames).remove(' ').split(',');
    auto name = Names.cbegin();
    std::apply([&](auto&... member) { (visit(*name++, member), ...); }, record.SoapMembers());
}

/// The XML Schema name and the text form of a type that has no members. Reading gives nothing for a malformed text.
template <class T>
struct TXmlScalar;

#define DECLARE_XML_SCALAR(Type, SchemaName)                                                                           \
    template <>                                                                                                        \
    struct TXmlScalar<Type> {                                                                                          \
        static constexpr const char* Name = SchemaName;                                                                \
        static QString Write(const Type& value);                                                                       \
        static std::optional<Type> Read(const QString& text);                                                          \
    }

DECLARE_XML_SCALAR(QString, "string");
DECLARE_XML_SCALAR(qint16, "short");
DECLARE_XML_SCALAR(int, "int");
DECLARE_XML_SCALAR(qint64, "long");
DECLARE_XML_SCALAR(double, "double");
DECLARE_XML_SCALAR(TXSDecimal, "decimal");
DECLARE_XML_SCALAR(bool, "boolean");
DECLARE_XML_SCALAR(QDate, "date");
DECLARE_XML_SCALAR(QDateTime, "dateTime");
DECLARE_XML_SCALAR(QByteArray, "base64Binary");

#undef DECLARE_XML_SCALAR

template <>
struct TXmlScalar<TNillableDateTime> : TXmlScalar<QDateTime> {};
template <>
struct TXmlScalar<TNillableDate> : TXmlScalar<QDate> {};

template <class T>
concept XmlScalar = requires
{
    TXmlScalar<T>::Name;
};
