#pragma once

#include "platform/rtl/Method.h"
#include "platform/ui/Control.h"

#include <QAbstractSpinBox>

/// A spin edit for 64-bit integers, with the member names of Qt's own, so that templates can take either.
/// What is typed counts when the edit ends; a text that is no number within the limits is put back.
class TZentInt64Edit : public TControl<QAbstractSpinBox> {
    Q_OBJECT
    PUBLISHED_CONTROL
    Q_PROPERTY(qint64 Value READ value WRITE setValue)
    Q_PROPERTY(TNotifyEvent OnChange MEMBER OnChange)
public:
    explicit TZentInt64Edit(QWidget* parent = nullptr);

    /// Raised by every change, also by one from code.
    TNotifyEvent OnChange;

    qint64 value() const { return FValue; }
    void setValue(qint64 value);
    qint64 minimum() const { return FMinimum; }
    qint64 maximum() const { return FMaximum; }
    void setRange(qint64 minimum, qint64 maximum);
    void interpretText();

    void stepBy(int steps) override;
    QValidator::State validate(QString& text, int& position) const override;

protected:
    StepEnabled stepEnabled() const override;

private:
    qint64 FValue = 0;
    qint64 FMinimum = std::numeric_limits<qint64>::min();
    qint64 FMaximum = std::numeric_limits<qint64>::max();
};
