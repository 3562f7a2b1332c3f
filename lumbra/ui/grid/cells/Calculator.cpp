#include "lumbra/ui/grid/cells/Calculator.h"

#include "platform/rtl/Guard.h"
#include "platform/rtl/Localize.h"
#include "platform/rtl/Text.h"

#include <QGridLayout>
#include <QKeyEvent>
#include <QLabel>
#include <QLocale>
#include <QToolButton>

#include <cmath>

namespace {

constexpr QStringView Keys = u"789/C456*←123-±0.=+";
constexpr int KeysPerRow = 5;

QString WithUserSeparator(QString number)
{
    return number.replace(u'.', QLocale().decimalPoint());
}

} // namespace

TCalculator::TCalculator(const QString& number, QWidget* parent)
    : QFrame(parent, Qt::Popup), FDisplay(new QLabel(number, this)),
      FEntry(QString(number).replace(QLocale().decimalPoint(), "."))
{
    setFrameShape(Box);
    FDisplay->setTextFormat(Qt::PlainText);
    FDisplay->setAlignment(Qt::AlignRight);
    auto* layout = new QGridLayout(this);
    layout->setSpacing(2);
    layout->addWidget(FDisplay, 0, 0, 1, KeysPerRow);
    for (int index = 0; index < Keys.size(); ++index) {
        auto* button = new QToolButton(this);
        button->setText(WithUserSeparator(Keys[index]));
        button->setFocusPolicy(Qt::NoFocus);
        button->setMinimumSize(QSize(2, 2) * fontMetrics().height());
        ConnectGuarded(button, &QToolButton::clicked, this, [this, index] { Press(Keys[index]); });
        layout->addWidget(button, 1 + index / KeysPerRow, index % KeysPerRow);
    }
}

void TCalculator::Press(QChar key)
{
    if (key != u'=' && !QStringView(u"+-*/").contains(key)) {
        Type(key);
    } else if (!Calculate()) {
        Type(u'C');
        return FDisplay->setText(Localize("Error"));
    } else if (key == u'=') {
        Q_EMIT Calculated(WithUserSeparator(FEntry));
        close();
    } else {
        FOperator = key;
    }
    FDisplay->setText(WithUserSeparator(FEntry));
}

void TCalculator::Type(QChar key)
{
    if (key == u'C') {
        FEntry.clear();
        FOperator = {};
    } else if (key == u'±') {
        FEntry = FEntry.startsWith(u'-') ? FEntry.sliced(1) : u'-' + FEntry;
    } else if (key == u'←') {
        FEntry.chop(1);
    } else if (FEntryIsNew) {
        FEntry = key == u'.' ? QString("0.") : QString(key);
    } else if (key != u'.' || !FEntry.contains(key)) {
        FEntry += key;
    }
    FEntryIsNew = false;
}

/// An entry that no operator has touched stays as typed: a double has fewer digits than a large integer.
bool TCalculator::Calculate()
{
    constexpr int ExactDigits = 15;
    const double entry = TryStrToFloat(FEntry).value_or(0);
    const char16_t operation = std::exchange(FOperator, {}).unicode();
    if (std::exchange(FEntryIsNew, true) || operation == 0) {
        FOperand = entry;
        return true;
    }
    switch (operation) {
    case u'+': FOperand += entry; break;
    case u'-': FOperand -= entry; break;
    case u'*': FOperand *= entry; break;
    default: FOperand = entry == 0 ? NAN : FOperand / entry;
    }
    FEntry = QString::number(FOperand, 'g', ExactDigits);
    return std::isfinite(FOperand);
}

void TCalculator::keyPressEvent(QKeyEvent* event)
{
    const QString typed = event->text().toUpper().replace(u',', u'.').replace(u'\r', u'=').replace(u'\b', u'←');
    if (typed.size() == 1 && Keys.contains(typed.front()))
        Guard([&] { Press(typed.front()); });
    else
        QFrame::keyPressEvent(event);
}
