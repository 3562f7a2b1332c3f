#include "platform/firebird/Rows.h"

#include "platform/firebird/ClientLibrary.h"

#include <QLocale>

#include <bit>
#include <chrono>
#include <cmath>
#include <optional>
#include <utility>

namespace {

constexpr int CurrencyDecimals = 4;

qint64 PowerOfTen(int exponent)
{
    Assert(exponent >= 0 && exponent <= 18, "A 64-bit number has at most 18 decimals");
    qint64 power = 1;
    while (exponent-- > 0)
        power *= 10;
    return power;
}

std::optional<qint64> Rescale(qint64 value, int fromDecimals, int toDecimals)
{
    if (toDecimals >= fromDecimals) {
        qint64 product = 0;
        if (__builtin_mul_overflow(value, PowerOfTen(toDecimals - fromDecimals), &product))
            return std::nullopt;
        return product;
    }
    return DivideHalfToEven(value, PowerOfTen(fromDecimals - toDecimals));
}

std::optional<qint64> Scale(double value, int decimals)
{
    const double scaled = std::nearbyint(value * static_cast<double>(PowerOfTen(decimals)));
    return std::abs(scaled) < 0x1p63 ? std::optional(static_cast<qint64>(scaled)) : std::nullopt;
}

QString ExactText(qint64 value, int decimals)
{
    QString digits = QString::number(value);
    if (decimals == 0)
        return digits;
    digits = digits.remove('-').rightJustified(decimals + 1, '0');
    digits.insert(digits.size() - decimals, '.');
    return value < 0 ? '-' + digits : digits;
}

} // namespace

QString TFirebirdField::AsString() const
{
    if (IsNull())
        return {};
    switch (FColumn.Type) {
    case TFirebirdType::Exact: return ExactText(FCell.Value, FColumn.Decimals);
    case TFirebirdType::Float: return QString::number(AsFloat(), 'g', QLocale::FloatingPointShortest);
    case TFirebirdType::Date: return AsDate().toString(Qt::ISODate);
    case TFirebirdType::Time: return AsDateTime().time().toString(Qt::ISODate);
    case TFirebirdType::Timestamp: return AsDateTime().toString(u"yyyy-MM-dd hh:mm:ss");
    case TFirebirdType::Text:
    case TFirebirdType::Bytes: break;
    }
    return DecodeText(Bytes(), FRows.FCharset);
}

QByteArray TFirebirdField::AsBytes() const
{
    if (FColumn.Type != TFirebirdType::Text && FColumn.Type != TFirebirdType::Bytes)
        return AsString().toLatin1();
    return IsNull() ? QByteArray() : Bytes().toByteArray();
}

qint64 TFirebirdField::AsScaled(int decimals) const
{
    if (IsNull())
        return 0;
    std::optional<qint64> scaled;
    bool wholeText = false;
    if (FColumn.Type == TFirebirdType::Exact)
        scaled = Rescale(FCell.Value, FColumn.Decimals, decimals);
    else if (const qint64 whole = AsBytes().toLongLong(&wholeText); wholeText)
        scaled = Rescale(whole, 0, decimals);
    else
        scaled = Scale(AsFloat(), decimals);
    if (!scaled)
        RaiseNotA("64-bit number");
    return *scaled;
}

int TFirebirdField::AsInteger() const
{
    const qint64 value = AsInt64();
    if (!std::in_range<int>(value))
        RaiseNotA("32-bit number");
    return static_cast<int>(value);
}

Currency TFirebirdField::AsCurrency() const
{
    return Currency::FromScaled(AsScaled(CurrencyDecimals));
}

double TFirebirdField::AsFloat() const
{
    if (IsNull())
        return 0;
    if (FColumn.Type == TFirebirdType::Exact)
        return static_cast<double>(FCell.Value) / static_cast<double>(PowerOfTen(FColumn.Decimals));
    if (FColumn.Type == TFirebirdType::Float)
        return std::bit_cast<double>(FCell.Value);
    bool valid = false;
    const double value = AsBytes().toDouble(&valid);
    if (!valid)
        RaiseNotA("number");
    return value;
}

QDate TFirebirdField::AsDate() const
{
    if (IsNull())
        return {};
    const auto days = std::chrono::floor<std::chrono::days>(std::chrono::milliseconds(Milliseconds()));
    return FirebirdEpoch.addDays(days.count());
}

QDateTime TFirebirdField::AsDateTime() const
{
    return IsNull() ? QDateTime() : FirebirdEpoch.startOfDay(Qt::UTC).addMSecs(Milliseconds());
}

qint64 TFirebirdField::Milliseconds() const
{
    if (FColumn.Type != TFirebirdType::Date && FColumn.Type != TFirebirdType::Time &&
        FColumn.Type != TFirebirdType::Timestamp)
        RaiseNotA("date");
    return FCell.Value;
}

QByteArrayView TFirebirdField::Bytes() const
{
    return {FRows.FBytes.data() + FCell.Value, FCell.Size};
}

void TFirebirdField::RaiseNotA(const QString& wanted) const
{
    throw EFirebirdError(QString("The value '%1' of field %2 is not a %3").arg(AsString(), FColumn.Name, wanted));
}

TFirebirdField TFirebirdRow::operator[](const QString& name) const
{
    return Field(FRows->ColumnIndex(name));
}

TFirebirdField TFirebirdRow::Field(qsizetype column) const
{
    const qsizetype width = FRows->FColumns.size();
    if (column < 0 || column >= width)
        throw EFirebirdError(QString("The result has no field number %1").arg(column));
    return {*FRows, FRows->FColumns[column], FRows->FCells[static_cast<size_t>(FIndex * width + column)]};
}

TFirebirdRows::TFirebirdRows(QList<TFirebirdColumn> columns, TFirebirdCharset charset)
    : FColumns(std::move(columns)), FCharset(charset)
{
    // Backwards, so that the first of two columns with one name is found.
    for (qsizetype index = FColumns.size() - 1; index >= 0; --index)
        FColumnIndexes.insert(FColumns[index].Name.toUpper(), index);
}

qsizetype TFirebirdRows::ColumnIndex(const QString& name) const
{
    const auto found = FColumnIndexes.constFind(name.toUpper());
    if (found == FColumnIndexes.cend())
        throw EFirebirdError(QString("Field '%1' not found").arg(name));
    return *found;
}

TFirebirdRow TFirebirdRows::Row(qint64 index) const
{
    if (index < 0 || index >= GetRecordCount())
        throw EFirebirdError(QString("The result has no row number %1").arg(index));
    return {*this, index};
}
