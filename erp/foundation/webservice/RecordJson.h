#pragma once

#include "platform/net/SoapTypes.h"

#include <memory>

enum class TOptionalMembers {
    /// One that was never assigned is left out.
    Plain,
    /// Each is followed by "<name>_Specified", which is false after the null of one that was never assigned.
    WithSpecified
};

/// Writes the central service's records as one line of JSON, for the bundles that travel zipped. Each member
/// stands under its own name. The text is pure ASCII, with "\u" escapes, so that it reads the same in any code
/// page. A value that JSON cannot hold raises EConvertError.
class TRecordJsonWriter {
public:
    explicit TRecordJsonWriter(TOptionalMembers optional = TOptionalMembers::Plain);
    ~TRecordJsonWriter();

    QByteArray Text() const;

    void Write(const QString& text);
    void Write(int number);
    void Write(double number);
    /// ISO 8601 in UTC; null when it is not valid.
    void Write(const QDateTime& moment);

    template <class TItem>
    void Write(const QList<TItem>& items)
    {
        StartArray();
        for (const TItem& item : items)
            Write(item);
        EndArray();
    }

    template <SoapRecord TRecord>
    void Write(const TRecord& record)
    {
        StartObject();
        ForEachMember(record, [this](const QString& name, const auto& value) { this->WriteMember(name, value); });
        EndObject();
    }

private:
    struct TOutput;

    template <class TValue>
    void WriteMember(const QString& name, const TValue& value)
    {
        Write(name);
        Write(value);
    }

    template <class TValue>
    void WriteMember(const QString& name, const std::optional<TValue>& value)
    {
        if (value)
            WriteMember(name, *value);
        if (FOptional == TOptionalMembers::WithSpecified)
            WriteSpecified(name, value.has_value());
    }

    void WriteSpecified(const QString& name, bool specified);
    void StartArray();
    void EndArray();
    void StartObject();
    void EndObject();

    const TOptionalMembers FOptional;
    std::unique_ptr<TOutput> FOutput;
};

template <SoapRecord TRecord>
QByteArray RecordToJson(const TRecord& record, TOptionalMembers optional = TOptionalMembers::Plain)
{
    TRecordJsonWriter writer(optional);
    writer.Write(record);
    return writer.Text();
}
