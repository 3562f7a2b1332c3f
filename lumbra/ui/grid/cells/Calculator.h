#pragma once

#include <QFrame>

class QLabel;

/// A pocket calculator that drops down from a number's editor and works from left to right.
/// "=" or Enter hands its result over and closes it; Esc only closes it.
class TCalculator : public QFrame {
    Q_OBJECT
public:
    TCalculator(const QString& number, QWidget* parent);

    /// A digit, ".", one of "+-*/", "=", "C" to clear, "±", or "←" to take a digit back.
    void Press(QChar key);

Q_SIGNALS:
    void Calculated(const QString& number);

protected:
    void keyPressEvent(QKeyEvent* event) override;

private:
    void Type(QChar key);
    bool Calculate();

    QLabel* FDisplay;
    /// With a "." whatever the locale.
    QString FEntry;
    double FOperand = 0;
    QChar FOperator;
    bool FEntryIsNew = true;
};
