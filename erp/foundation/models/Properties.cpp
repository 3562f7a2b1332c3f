#include "erp/foundation/models/Properties.h"

#include "platform/rtl/DateTime.h"
#include "platform/rtl/Format.h"
#include "platform/rtl/Text.h"

namespace {

using TRule = TColumnProperty::TRule;

/// For the rules that ask whether a value is above or below 0.
double Magnitude(const TSlotValue& value)
{
    if (const auto* moment = std::get_if<QDateTime>(&value))
        return ToDateTime(*moment);
    if (const auto* amount = std::get_if<Currency>(&value))
        return amount->ToDouble();
    return std::get<int>(value);
}

TSlotValue TextValue(QString text, TRule rule)
{
    // The client library takes a NUL for the end of the statement.
    text.remove(QChar(0));
    if (rule == TRule::UpperCased)
        text = CorrigeAcentoUpper(text);
    return text.isEmpty() ? TSlotValue() : text;
}

TSlotValue ValueByRule(TSlotValue value, TRule rule)
{
    if (auto* text = std::get_if<QString>(&value))
        return TextValue(std::move(*text), rule);
    switch (rule) {
    case TRule::IfPositive: return Magnitude(value) > 0 ? value : TSlotValue();
    case TRule::IfNotZero: return Magnitude(value) != 0 ? value : TSlotValue();
    case TRule::IfNotNegative: return Magnitude(value) >= 0 ? value : TSlotValue();
    case TRule::GeneratedKey: return Magnitude(value) > 0 ? value : TMarker::GenId;
    case TRule::CountedKey: return Magnitude(value) > 0 ? value : TMarker::MaxCodigo;
    default: return value;
    }
}

} // namespace

TColumnProperty::TColumnProperty(TControleMovto& model, QByteArray column, TRule rule)
    : FModel(model), FSlot(model.FSlots.size())
{
    model.FSlots.push_back({std::move(column), rule});
}

void TColumnProperty::Store(TSlotValue value)
{
    TControleMovto::TSlot& slot = FModel.FSlots[FSlot];
    slot.Value = ValueByRule(std::move(value), slot.Rule);
}

void TSequenceProperty::operator=(int value)
{
    if (value > 0)
        return Store(value);
    QStringList terms;
    for (const TProperty<int>* column : FScope)
        terms << Format("%s = %d", column->Column(), column->Get());
    try {
        Store(NextValue(" where " + terms.join(" and ")));
    } catch (const Exception& failure) {
        throw Exception("Erro no campo " + Column() + ' ' + failure.Message(), failure.Inner());
    }
}

void TJoinedProperty::operator=(const QString& value)
{
    QStringList parts;
    for (const TProperty<QString>* part : FParts)
        parts << part->Get();
    Store(value.isEmpty() ? Trim(parts.join(' ')) : value);
}

QString SizeColumn(const QString& prefix, int position)
{
    if (position < 1 || position > SizeCount)
        throw Exception(Format("Posição de tamanho inválida: %d", position));
    return prefix + QChar('0' + position / 10) + QChar('0' + position % 10);
}
