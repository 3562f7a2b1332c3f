#include "lumbra/core/values/StringBuilder.h"

#include "platform/rtl/Text.h"

#include <QLocale>

#include <algorithm>

namespace {

/// An argument together with the name that a refusal calls it by.
struct TArgument {
    const char* Name;
    qsizetype Value;
};

void CheckNotNegative(TArgument argument)
{
    if (argument.Value < 0)
        throw ERangeError(Format("Parameter %s cannot be a negative value", argument.Name));
}

void CheckPosition(qsizetype index, qsizetype last)
{
    CheckNotNegative({"Index", index});
    if (index > last)
        throw ERangeError(Format("List index out of bounds (%d)", index));
}

void CheckRange(TArgument start, TArgument count, qsizetype size)
{
    CheckNotNegative(start);
    CheckNotNegative(count);
    if (count.Value > size - start.Value)
        throw ERangeError(
            Format("Input buffer exceeded for %s = %d, %s = %d", start.Name, start.Value, count.Name, count.Value));
}

QString CheckedSlice(const QString& text, qsizetype startIndex, TArgument count)
{
    if (count.Value == 0)
        return {};
    CheckRange({"StartIndex", startIndex}, count, text.size());
    return text.sliced(startIndex, count.Value);
}

QString WithLocalPoint(QString number)
{
    return number.replace(u'.', QLocale().decimalPoint());
}

} // namespace

TStringBuilder::TStringBuilder(qsizetype capacity, qsizetype maxCapacity) : FMaxCapacity(maxCapacity)
{
    SetCapacity(capacity);
}

TStringBuilder::TStringBuilder(const QString& value, qsizetype capacity) : TStringBuilder(capacity)
{
    Append(value);
}

TStringBuilder::TStringBuilder(const QString& value, qsizetype startIndex, qsizetype length, qsizetype capacity)
    : TStringBuilder(value.mid(startIndex, length), capacity)
{}

TStringBuilder& TStringBuilder::Append(QChar value, qsizetype repeatCount)
{
    return Insert(GetLength(), value, repeatCount);
}

TStringBuilder& TStringBuilder::Append(const QString& value, qsizetype startIndex, qsizetype count)
{
    return Append(CheckedSlice(value, startIndex, {"Count", count}));
}

TStringBuilder& TStringBuilder::AppendLine(const QString& value)
{
    return Append(value).Append(CrLf);
}

TStringBuilder& TStringBuilder::Insert(qsizetype index, const QString& value, qsizetype repeatCount)
{
    CheckNotNegative({"Count", repeatCount});
    return repeatCount == 0 ? *this : InsertText(index, value.repeated(repeatCount));
}

TStringBuilder& TStringBuilder::Insert(qsizetype index, const QString& value, qsizetype startIndex, qsizetype count)
{
    return count == 0 ? *this : InsertText(index, CheckedSlice(value, startIndex, {"CharCount", count}));
}

TStringBuilder& TStringBuilder::Remove(qsizetype startIndex, qsizetype remLength)
{
    if (remLength == 0)
        return *this;
    CheckRange({"StartIndex", startIndex}, {"RemLength", remLength}, GetLength());
    FData.remove(startIndex, remLength);
    if (GetLength() <= FCapacity / 4)
        SetCapacity(FCapacity / 2);
    return *this;
}

TStringBuilder& TStringBuilder::Replace(const QString& oldValue, const QString& newValue)
{
    return Replace(oldValue, newValue, 0, GetLength());
}

TStringBuilder& TStringBuilder::Replace(const QString& oldValue, const QString& newValue, qsizetype startIndex,
                                        qsizetype count)
{
    QString range = CheckedSlice(FData, startIndex, {"Count", count});
    if (range.isEmpty() || oldValue.isEmpty())
        return *this;
    range.replace(oldValue, newValue);
    GrowTo(GetLength() - count + range.size());
    FData.replace(startIndex, count, range);
    return *this;
}

void TStringBuilder::Clear()
{
    FData.clear();
    SetCapacity(std::min(DefaultCapacity, FMaxCapacity));
}

QString TStringBuilder::ToString(qsizetype startIndex, qsizetype strLength) const
{
    return CheckedSlice(FData, startIndex, {"StrLength", strLength});
}

void TStringBuilder::CopyTo(qsizetype sourceIndex, std::span<QChar> destination, qsizetype destinationIndex,
                            qsizetype count) const
{
    if (count == 0)
        return;
    CheckRange({"DestinationIndex", destinationIndex}, {"Count", count}, std::ssize(destination));
    CheckRange({"Index", sourceIndex}, {"Count", count}, GetLength());
    std::copy_n(FData.begin() + sourceIndex, count, destination.begin() + destinationIndex);
}

bool TStringBuilder::Equals(const TStringBuilder& other) const
{
    return FMaxCapacity == other.FMaxCapacity && FData == other.FData;
}

QChar TStringBuilder::GetChars(qsizetype index) const
{
    CheckPosition(index, GetLength() - 1);
    return FData[index];
}

void TStringBuilder::SetChars(qsizetype index, QChar value)
{
    CheckPosition(index, GetLength() - 1);
    FData[index] = value;
}

void TStringBuilder::SetLength(qsizetype value)
{
    CheckNotNegative({"Value", value});
    GrowTo(value);
    FData.resize(value, QChar());
}

void TStringBuilder::SetCapacity(qsizetype value)
{
    if (value < GetLength() || value > FMaxCapacity)
        throw ERangeError(Format("List capacity out of bounds (%d)", value));
    if (value < FCapacity)
        FData.squeeze();
    FData.reserve(value);
    FCapacity = value;
}

qsizetype TStringBuilder::EnsureCapacity(qsizetype capacity)
{
    CheckPosition(capacity, FMaxCapacity);
    if (capacity > FCapacity)
        SetCapacity(capacity);
    return FCapacity;
}

QString TStringBuilder::TextOf(double value)
{
    return WithLocalPoint(FloatToStr(value));
}

QString TStringBuilder::TextOf(Currency value)
{
    return WithLocalPoint(value.ToString());
}

TStringBuilder& TStringBuilder::InsertText(qsizetype index, const QString& text)
{
    CheckPosition(index, GetLength());
    GrowTo(GetLength() + text.size());
    FData.insert(index, text);
    return *this;
}

void TStringBuilder::GrowTo(qsizetype length)
{
    if (length <= FCapacity)
        return;
    const qsizetype doubled = 2 * (2 * FCapacity < length ? length : FCapacity);
    // Never less than the length, so that a text beyond the limit is refused.
    SetCapacity(std::max(length, std::min(doubled, FMaxCapacity)));
}
