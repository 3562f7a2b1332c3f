#include "lumbra/ui/controls/Int64Edit.h"

#include "platform/rtl/Guard.h"
#include "platform/rtl/Text.h"

#include <QLineEdit>

TZentInt64Edit::TZentInt64Edit(QWidget* parent) : TControl(parent)
{
    setValue(0);
    ConnectGuarded(this, &QAbstractSpinBox::editingFinished, this, [this] { interpretText(); });
}

void TZentInt64Edit::setValue(qint64 value)
{
    value = std::clamp(value, FMinimum, FMaximum);
    lineEdit()->setText(QString::number(value));
    if (std::exchange(FValue, value) != value)
        OnChange(this);
}

void TZentInt64Edit::setRange(qint64 minimum, qint64 maximum)
{
    FMinimum = minimum;
    FMaximum = std::max(minimum, maximum);
    setValue(FValue);
}

void TZentInt64Edit::interpretText()
{
    const std::optional<qint64> typed = TryStrToInt64(text());
    setValue(typed && *typed >= FMinimum && *typed <= FMaximum ? *typed : FValue);
}

void TZentInt64Edit::stepBy(int steps)
{
    Guard([&] {
        interpretText();
        qint64 sum = 0;
        if (qAddOverflow(FValue, qint64{steps}, &sum))
            sum = steps < 0 ? FMinimum : FMaximum;
        setValue(sum);
    });
}

QValidator::State TZentInt64Edit::validate(QString& text, int&) const
{
    if (text.isEmpty() || text == "-")
        return QValidator::Intermediate;
    return TryStrToInt64(text) ? QValidator::Acceptable : QValidator::Invalid;
}

QAbstractSpinBox::StepEnabled TZentInt64Edit::stepEnabled() const
{
    StepEnabled enabled;
    enabled.setFlag(StepUpEnabled, !isReadOnly() && FValue < FMaximum);
    enabled.setFlag(StepDownEnabled, !isReadOnly() && FValue > FMinimum);
    return enabled;
}
