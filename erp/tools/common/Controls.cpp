#include "erp/tools/common/Controls.h"

#include "erp/tools/common/Dialogs.h"
#include "platform/rtl/Guard.h"
#include "platform/rtl/MainThread.h"
#include "platform/ui/Pictures.h"

#include <QBoxLayout>
#include <QFocusEvent>
#include <QFontDatabase>
#include <QGroupBox>
#include <QLabel>
#include <QMenu>
#include <QPlainTextEdit>
#include <QPushButton>
#include <QRegularExpressionValidator>
#include <QToolButton>

namespace {

/// Turns the items of one line into widgets, and gives each label's caption to the control after it.
class TLineBuilder {
public:
    /// Null for a stretch.
    QWidget* WidgetFor(const TLayoutItem& item)
    {
        QLabel* label = std::exchange(FLabel, nullptr);
        if (const auto* caption = std::get_if<const char*>(&item))
            return FLabel = new QLabel(*caption);
        if (const auto* layout = std::get_if<QLayout*>(&item))
            return Named(Panel(*layout), label);
        if (const auto* widget = std::get_if<QWidget*>(&item))
            return Named(*widget, label);
        return nullptr;
    }

private:
    static QWidget* Named(QWidget* control, const QLabel* label)
    {
        if (label && control->objectName().isEmpty()) {
            control->setObjectName(label->text());
            control->setAccessibleName(label->text());
        }
        return control;
    }

    QLabel* FLabel = nullptr;
};

QBoxLayout* Box(QBoxLayout::Direction direction, std::initializer_list<TLayoutItem> items)
{
    auto* box = new QBoxLayout(direction);
    TLineBuilder line;
    for (const TLayoutItem& item : items) {
        if (QWidget* widget = line.WidgetFor(item))
            box->addWidget(widget);
        else
            box->addStretch(1);
    }
    return box;
}

QAbstractButton* Wired(QAbstractButton* button, THandler onClick)
{
    ConnectGuarded(button, &QAbstractButton::clicked, button, std::move(onClick));
    return button;
}

/// Another window or a menu only borrows the focus.
bool IsBorrowing(const QFocusEvent& event)
{
    return event.reason() == Qt::ActiveWindowFocusReason || event.reason() == Qt::PopupFocusReason ||
           event.reason() == Qt::MenuBarFocusReason;
}

} // namespace

QBoxLayout* Row(std::initializer_list<TLayoutItem> items)
{
    return Box(QBoxLayout::LeftToRight, items);
}

QBoxLayout* Column(std::initializer_list<TLayoutItem> items)
{
    return Box(QBoxLayout::TopToBottom, items);
}

QLayout* Table(std::initializer_list<std::initializer_list<TLayoutItem>> lines)
{
    auto* table = new QGridLayout;
    for (int row = 0; const auto& items : lines) {
        TLineBuilder line;
        for (int column = 0; const TLayoutItem& item : items) {
            if (QWidget* widget = line.WidgetFor(item))
                table->addWidget(widget, row, column);
            else
                table->setColumnStretch(column, 1);
            ++column;
        }
        ++row;
    }
    return table;
}

QWidget* Group(const QString& title, QLayout* content)
{
    auto* group = new QGroupBox(title);
    group->setLayout(content);
    return group;
}

void SetTabOrder(std::initializer_list<QWidget*> controls)
{
    for (auto next = controls.begin() + 1; next < controls.end(); ++next)
        QWidget::setTabOrder(*(next - 1), *next);
}

QWidget* Panel(QLayout* content)
{
    content->setContentsMargins({});
    return Page(content);
}

QWidget* Page(QLayout* content)
{
    auto* page = new QWidget;
    page->setLayout(content);
    return page;
}

QAbstractButton* NewButton(const QString& caption, THandler onClick)
{
    auto* button = new QPushButton(caption);
    button->setAutoDefault(false);
    return Wired(button, std::move(onClick));
}

QAbstractButton* NewBrowseButton(const QString& name, THandler onClick)
{
    QAbstractButton* button = NewPictureButton({}, name, std::move(onClick));
    button->setText("...");
    return button;
}

QAbstractButton* NewPictureButton(const QString& picture, const QString& hint, THandler onClick)
{
    auto* button = new QToolButton;
    button->setIcon(FindPicture(picture));
    button->setToolTip(hint);
    button->setAccessibleName(hint);
    button->setObjectName(hint);
    return Wired(button, std::move(onClick));
}

void AddCommand(QMenu& menu, const QString& caption, THandler onTriggered)
{
    ConnectGuarded(menu.addAction(caption), &QAction::triggered, &menu, std::move(onTriggered));
}

QPlainTextEdit* NewOutputBox()
{
    auto* box = new QPlainTextEdit;
    box->setReadOnly(true);
    box->setFont(QFontDatabase::systemFont(QFontDatabase::FixedFont));
    return box;
}

bool TakeFocus(QAbstractButton& button)
{
    button.setFocus();
    return button.window()->focusWidget() == &button;
}

TEditField* TEditField::ForDigits(int count)
{
    setValidator(new QRegularExpressionValidator(QRegularExpression(QString("[0-9]{0,%1}").arg(count)), this));
    return WithWidth(count);
}

TEditField* TEditField::WithWidth(int characters)
{
    constexpr int forFrameAndCursor = 3;
    setFixedWidth(fontMetrics().horizontalAdvance('0') * (characters + forFrameAndCursor));
    return this;
}

void TEditField::focusInEvent(QFocusEvent* event)
{
    QLineEdit::focusInEvent(event);
    if (IsBorrowing(*event))
        return;
    FSelectsAtClick = minimumWidth() == maximumWidth();
    // Behind a full mask or number Qt drops each key, and in front of it the old digits would stay.
    if (FSelectsAtClick)
        selectAll();
}

void TEditField::mouseReleaseEvent(QMouseEvent* event)
{
    QLineEdit::mouseReleaseEvent(event);
    const bool selectsAtClick = std::exchange(FSelectsAtClick, false) && !hasSelectedText();
    if (std::exchange(FWasDoubleClicked, false) || selectsAtClick)
        selectAll();
}

void TEditField::mouseDoubleClickEvent(QMouseEvent* event)
{
    QLineEdit::mouseDoubleClickEvent(event);
    // Qt selects one part of the mask, and drops what doesn't fit between there and the end.
    FWasDoubleClicked = !inputMask().isEmpty();
    if (FWasDoubleClicked)
        selectAll();
}

void TEditField::focusOutEvent(QFocusEvent* event)
{
    QLineEdit::focusOutEvent(event);
    if (!OnExit || IsBorrowing(*event) || !isEnabled() || !isVisible())
        return;
    Guard([this] {
        const QString complaint = OnExit();
        if (complaint.isEmpty())
            return;
        setFocus();
        MainThread::Post([complaint] { Inform(complaint); });
    });
}
