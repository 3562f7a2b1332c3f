#include "erp/tools/setwell/stations/StationFields.h"

#include "platform/rtl/Guard.h"

#include <QCheckBox>
#include <QComboBox>
#include <QScopedValueRollback>
#include <QWheelEvent>

namespace {

/// The wheel changes it only while it is open: over a closed list, it is turned to scroll something else.
class TChoiceList : public QComboBox {
public:
    // The wheel would also bring the focus, and the next arrow key change the list.
    TChoiceList() { setFocusPolicy(Qt::StrongFocus); }

protected:
    void wheelEvent(QWheelEvent* event) override { event->ignore(); }
};

/// Digits that are selected are about to be typed anew, also after a dialog has changed another field.
void ShowDigits(QLineEdit& field, const QString& text)
{
    const bool selected = field.hasSelectedText();
    field.setText(text);
    if (selected)
        field.selectAll();
}

} // namespace

template <class TControl, class TSignal>
TControl* TStationFields::Bind(TControl* control, TSignal changed, THandler show, THandler take)
{
    FShowers << std::move(show);
    ConnectGuarded(control, changed, control, [this, take] {
        if (FShowing)
            return;
        take();
        OnChanged();
    });
    return control;
}

void TStationFields::Show(const TModelEstacao& estacao)
{
    const QScopedValueRollback showing(FShowing, true);
    FEstacao = estacao;
    for (const THandler& show : std::as_const(FShowers))
        show();
}

TEditField* TStationFields::Contract()
{
    auto* field = (new TEditField)->WithWidth(9);
    field->setInputMask("9999/9999; ");
    return Bind(
        field, &QLineEdit::textChanged, [=, this] { ShowDigits(*field, FEstacao.Contrato); },
        [=, this] { FEstacao.Contrato = field->text().remove('/'); });
}

TEditField* TStationFields::Text(QString TModelEstacao::*member)
{
    auto* field = new TEditField;
    return Bind(
        field, &QLineEdit::textChanged, [=, this] { field->setText(FEstacao.*member); },
        // A copied path often brings the line's end along, which nobody would see in the name of another folder.
        [=, this] { FEstacao.*member = field->text().trimmed(); });
}

TEditField* TStationFields::Number(int TModelEstacao::*member, int digits, int whenEmpty)
{
    auto* field = (new TEditField)->ForDigits(digits);
    return Bind(
        field, &QLineEdit::textChanged, [=, this] { ShowDigits(*field, QString::number(FEstacao.*member)); },
        [=, this] { FEstacao.*member = field->text().isEmpty() ? whenEmpty : field->text().toInt(); });
}

QCheckBox* TStationFields::Flag(const QString& caption, QString TModelEstacao::*member, const QString& on,
                                const QString& off)
{
    auto* box = new QCheckBox(caption);
    return Bind(
        box, &QCheckBox::toggled, [=, this] { box->setChecked(FEstacao.*member == on); },
        [=, this] { FEstacao.*member = box->isChecked() ? on : off; });
}

QComboBox* TStationFields::Choice(int TModelEstacao::*member, const QList<std::pair<QString, int>>& choices)
{
    auto* list = new TChoiceList;
    for (const auto& [caption, value] : choices)
        list->addItem(caption, value);
    const auto show = [=, this] {
        // A stored value that is not on offer shows as the placeholder.
        list->setPlaceholderText(QString::number(FEstacao.*member));
        list->setCurrentIndex(list->findData(FEstacao.*member));
    };
    return Bind(list, &QComboBox::currentIndexChanged, show,
                [=, this] { FEstacao.*member = list->currentData().toInt(); });
}
