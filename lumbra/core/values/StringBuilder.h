#pragma once

#include "platform/rtl/Currency.h"
#include "platform/rtl/Exceptions.h"
#include "platform/rtl/Format.h"

#include <QString>

#include <concepts>
#include <limits>
#include <span>

class ERangeError : public Exception {
public:
    using Exception::Exception;
};

/// Assembles a long text in place, with checked ranges and an upper limit on its size.
/// Positions are 0-based UTF-16 units. A range outside the text raises ERangeError; a count of 0
/// does nothing.
class TStringBuilder {
public:
    static constexpr qsizetype DefaultCapacity = 16;
    static constexpr qsizetype DefaultMaxCapacity = std::numeric_limits<qint32>::max();

    explicit TStringBuilder(qsizetype capacity = DefaultCapacity, qsizetype maxCapacity = DefaultMaxCapacity);
    explicit TStringBuilder(const QString& value, qsizetype capacity = DefaultCapacity);
    TStringBuilder(const QString& value, qsizetype startIndex, qsizetype length, qsizetype capacity);

    /// Takes texts, characters, Booleans and numbers; fractions are written in the user's locale.
    template <class T>
    TStringBuilder& Append(const T& value)
    {
        return InsertText(GetLength(), TextOf(value));
    }
    TStringBuilder& Append(QChar value, qsizetype repeatCount);
    TStringBuilder& Append(const QString& value, qsizetype startIndex, qsizetype count);
    template <class... Args>
    TStringBuilder& AppendFormat(const QString& format, const Args&... args)
    {
        return Append(Format(format, args...));
    }
    /// Ends the line with CR LF.
    TStringBuilder& AppendLine(const QString& value = {});

    template <class T>
    TStringBuilder& Insert(qsizetype index, const T& value)
    {
        return InsertText(index, TextOf(value));
    }
    TStringBuilder& Insert(qsizetype index, const QString& value, qsizetype repeatCount);
    TStringBuilder& Insert(qsizetype index, const QString& value, qsizetype startIndex, qsizetype count);

    TStringBuilder& Remove(qsizetype startIndex, qsizetype remLength);
    /// Inserted text is not searched again.
    TStringBuilder& Replace(const QString& oldValue, const QString& newValue);
    TStringBuilder& Replace(const QString& oldValue, const QString& newValue, qsizetype startIndex, qsizetype count);
    void Clear();

    QString ToString() const { return FData; }
    QString ToString(qsizetype startIndex, qsizetype strLength) const;
    void CopyTo(qsizetype sourceIndex, std::span<QChar> destination, qsizetype destinationIndex, qsizetype count) const;
    bool Equals(const TStringBuilder& other) const;

    QChar GetChars(qsizetype index) const;
    void SetChars(qsizetype index, QChar value);
    qsizetype GetLength() const { return FData.size(); }
    /// Growing fills with NUL characters.
    void SetLength(qsizetype value);
    qsizetype GetCapacity() const { return FCapacity; }
    void SetCapacity(qsizetype value);
    qsizetype EnsureCapacity(qsizetype capacity);
    qsizetype GetMaxCapacity() const { return FMaxCapacity; }

private:
    static QString TextOf(const QString& value) { return value; }
    static QString TextOf(QStringView value) { return value.toString(); }
    static QString TextOf(const char* value) { return QString::fromUtf8(value); }
    static QString TextOf(QChar value) { return value; }
    static QString TextOf(char value) { return QChar::fromLatin1(value); }
    static QString TextOf(char16_t value) { return QChar(value); }
    static QString TextOf(bool value) { return value ? "True" : "False"; }
    static QString TextOf(std::integral auto value) { return QString::number(value); }
    static QString TextOf(double value);
    static QString TextOf(Currency value);
    static QString TextOf(const TStringBuilder& value) { return value.FData; }

    TStringBuilder& InsertText(qsizetype index, const QString& text);
    void GrowTo(qsizetype length);

    QString FData;
    qsizetype FCapacity = 0;
    qsizetype FMaxCapacity = DefaultMaxCapacity;
};
