#include "lumbra/ui/grid/cells/CellEditors.h"

#include "lumbra/core/dataset/DateTimeFields.h"
#include "lumbra/sqlite/Storage.h"
#include "lumbra/ui/grid/cells/Calculator.h"
#include "platform/rtl/Guard.h"
#include "platform/ui/Pictures.h"

#include <QAction>
#include <QBoxLayout>
#include <QCalendarWidget>
#include <QComboBox>
#include <QKeyEvent>
#include <QLineEdit>
#include <QRegularExpression>
#include <QScreen>
#include <QTextCharFormat>

namespace {

constexpr int AnyLength = std::numeric_limits<int>::max();

/// One line of text, into which a calendar or a calculator may write.
class TTextCellEditor : public QLineEdit, public ICellEditor {
public:
    TTextCellEditor(TEditorKind kind, QWidget* parent) : QLineEdit(parent), FKind(kind)
    {
        setFrame(false);
        setMaxLength(AnyLength);
        ConnectGuarded(this, &QLineEdit::textEdited, this, [this] { OnEdited(); });
        if (FKind == TEditorKind::Calculator || HasCalendar()) {
            QAction* action = addAction(FindPicture(HasCalendar() ? "pngCalendar" : "pngCalculator"), TrailingPosition);
            ConnectGuarded(action, &QAction::triggered, this, [this] { DropDown(); });
        }
    }

    QWidget& GetWidget() override { return *this; }
    QString GetText() const override { return text(); }

    void SetText(const QString& text) override
    {
        setText(text);
        selectAll();
    }

    void DropDown() override
    {
        if (HasCalendar()) {
            ShowBelow(CreateCalendar());
        } else if (FKind == TEditorKind::Calculator) {
            auto* calculator = new TCalculator(text(), this);
            ConnectGuarded(calculator, &TCalculator::Calculated, this, [this](const QString& number) { Pick(number); });
            ShowBelow(calculator);
        }
    }

protected:
    /// Many keypads have a point where the user's language writes a comma, and would take the point for that of the
    /// thousands.
    void keyPressEvent(QKeyEvent* event) override
    {
        const bool isSeparator = event->text() == "." || event->text() == ",";
        if (!HoldsNumber() || !isSeparator || !event->modifiers().testFlag(Qt::KeypadModifier))
            return QLineEdit::keyPressEvent(event);
        QKeyEvent typed(QEvent::KeyPress, event->key(), Qt::NoModifier, QLocale().decimalPoint());
        QLineEdit::keyPressEvent(&typed);
    }

    /// For Qt, the digits on one side of the decimal sign are a word, and the others would stay beside the new number.
    void mouseDoubleClickEvent(QMouseEvent* event) override
    {
        QLineEdit::mouseDoubleClickEvent(event);
        FWasDoubleClicked = HoldsNumber();
        if (FWasDoubleClicked)
            selectAll();
    }

    void mouseReleaseEvent(QMouseEvent* event) override
    {
        QLineEdit::mouseReleaseEvent(event);
        if (std::exchange(FWasDoubleClicked, false))
            selectAll();
    }

private:
    bool HoldsNumber() const { return FKind == TEditorKind::Number || FKind == TEditorKind::Calculator; }
    bool HasCalendar() const { return FKind == TEditorKind::Date || FKind == TEditorKind::DateTime; }

    QWidget* CreateCalendar()
    {
        auto* popup = new QFrame(this, Qt::Popup);
        popup->setFrameShape(QFrame::Box);
        auto* calendar = new QCalendarWidget(popup);
        // The default one may have the numbers of a neighbouring language.
        calendar->setLocale(QLocale::system());
        (new QVBoxLayout(popup))->addWidget(calendar);
        popup->layout()->setContentsMargins({});
        popup->setFocusProxy(calendar);
        // Qt's red for weekends cannot be read on dark colours.
        for (const Qt::DayOfWeek day : {Qt::Saturday, Qt::Sunday})
            calendar->setWeekdayTextFormat(day, {});
        const TFieldType type = FKind == TEditorKind::Date ? ftDate : ftDateTime;
        const std::optional<TDateTime> moment = TryEnteredMoment(type, text(), StorageOptions().NumTimeType);
        if (moment)
            calendar->setSelectedDate(ToQDate(*moment));
        const auto pick = [this, popup, time = ToQTime(moment.value_or(TDateTime()))](QDate date) {
            popup->close();
            // To other programs, 08:15, 08:15:00 and 08:15:00.000 are three times.
            static const QRegularExpression isoDate(R"(^\d{4}-\d\d-\d\d(?!\d))");
            const qsizetype dateEnd = isoDate.match(text()).capturedEnd();
            const QString former = dateEnd > 0 ? text().sliced(dateEnd) : time.toString(" HH:mm:ss");
            Pick(DateToISOStr(ToDateTime(date)) + (FKind == TEditorKind::Date ? QString() : former));
        };
        ConnectGuarded(calendar, &QCalendarWidget::clicked, this, pick);
        ConnectGuarded(calendar, &QCalendarWidget::activated, this, pick);
        return popup;
    }

    void ShowBelow(QWidget* popup)
    {
        popup->setAttribute(Qt::WA_DeleteOnClose);
        const QRect desktop = screen()->availableGeometry();
        QRect place(mapToGlobal(QPoint(0, height())), popup->sizeHint());
        if (place.bottom() > desktop.bottom())
            place.moveBottom(mapToGlobal(QPoint()).y());
        place.moveRight(std::min(place.right(), desktop.right()));
        popup->setGeometry(place);
        popup->show();
        popup->setFocus();
    }

    void Pick(const QString& value)
    {
        SetText(value);
        OnPicked();
    }

    TEditorKind FKind;
    /// Until the button is released: a hand that trembles meanwhile selects less.
    bool FWasDoubleClicked = false;
};

/// A list to pick from, and for an editable one any other text too.
class TListCellEditor : public QComboBox, public ICellEditor {
public:
    TListCellEditor(const TColumnProperties& properties, QWidget* parent)
        : QComboBox(parent), FItems(properties.Items), FOnInitPopup(properties.OnInitPopup)
    {
        setMaxVisibleItems(properties.DropDownRows);
        setInsertPolicy(NoInsert);
        setEditable(properties.Kind == TEditorKind::EditableList);
        if (isEditable()) {
            setCompleter(nullptr);
            lineEdit()->setMaxLength(AnyLength);
            ConnectGuarded(lineEdit(), &QLineEdit::textEdited, this, [this] { OnEdited(); });
        }
        ConnectGuarded(this, &QComboBox::activated, this, [this] { OnPicked(); });
    }

    QWidget& GetWidget() override { return *this; }
    QString GetText() const override { return currentText(); }

    void SetText(const QString& text) override
    {
        clear();
        addItems(FItems);
        // A fixed list can show only what it holds, and the cell's value must not turn into another.
        if (!isEditable() && !FItems.contains(text))
            insertItem(0, text);
        setCurrentIndex(findText(text));
        if (isEditable()) {
            setEditText(text);
            lineEdit()->selectAll();
        }
    }

    void DropDown() override { showPopup(); }

    void showPopup() override
    {
        Guard([this] { FOnInitPopup(FItems); });
        SetText(GetText());
        QComboBox::showPopup();
    }

private:
    QStringList FItems;
    TMethodOf<QStringList&> FOnInitPopup;
};

} // namespace

ICellEditor* CreateCellEditor(const TColumnProperties& properties, QWidget* parent)
{
    if (properties.Kind == TEditorKind::FixedList || properties.Kind == TEditorKind::EditableList)
        return new TListCellEditor(properties, parent);
    return new TTextCellEditor(properties.Kind, parent);
}
