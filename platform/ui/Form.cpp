#include "platform/ui/Form.h"

#include "platform/rtl/Guard.h"
#include "platform/ui/Button.h"
#include "platform/ui/Modal.h"
#include "platform/ui/Placement.h"

#include <QApplication>
#include <QCloseEvent>
#include <QLayout>
#include <QScopeGuard>
#include <QScreen>
#include <QShortcut>

namespace {

QPointer<TForm> CurrentMainForm;

/// Enter presses the focused button before the default one, and the look must not promise anything else.
void MoveDefaultLook(const TForm& form, const QWidget* focused)
{
    const bool buttonHasFocus = qobject_cast<const QPushButton*>(focused) != nullptr;
    for (TButton* button : form.findChildren<TButton*>()) {
        if (button->window() == &form)
            button->setDefault(buttonHasFocus ? button == focused : button->GetDefault());
    }
}

} // namespace

TForm::TForm(QWidget* owner) : TControl(owner)
{
    SetFrame(TFormFrame::Sizeable);
    setAttribute(Qt::WA_QuitOnClose, false);
    connect(qApp, &QApplication::focusChanged, this, [this](QWidget*, const QWidget* focused) {
        if (Of(focused) == this)
            MoveDefaultLook(*this, focused);
    });
}

TForm* TForm::MainForm()
{
    return CurrentMainForm;
}

QWidget* TForm::ActiveWindow()
{
    for (QWidget* window :
         {QApplication::activeModalWidget(), QApplication::activeWindow(), static_cast<QWidget*>(MainForm())}) {
        if (window && window->isVisible())
            return window;
    }
    return nullptr;
}

TForm* TForm::Of(const QWidget* control)
{
    return control ? qobject_cast<TForm*>(control->window()) : nullptr;
}

void TForm::MakeMainForm()
{
    CurrentMainForm = this;
    setWindowFlags(Qt::Window);
    setAttribute(Qt::WA_QuitOnClose);
}

void TForm::SetFrame(TFormFrame frame)
{
    Qt::WindowFlags flags = Qt::Dialog | Qt::CustomizeWindowHint | Qt::WindowTitleHint | Qt::WindowSystemMenuHint |
                            Qt::WindowCloseButtonHint;
    if (frame == TFormFrame::Sizeable)
        flags |= Qt::WindowMaximizeButtonHint;
    else if (frame == TFormFrame::None)
        flags = Qt::Dialog | Qt::FramelessWindowHint;
    setWindowFlags(flags | (windowFlags() & Qt::WindowStaysOnTopHint));
}

TModalResult TForm::ShowModal()
{
    const QPointer<TForm> self = this;
    FModalResult = mrNone;
    FShownModally = true;
    const auto leave = qScopeGuard([&] {
        if (self)
            FShownModally = false;
    });
    RunModal(*this);
    return self && FModalResult != mrNone ? FModalResult : mrCancel;
}

void TForm::SetModalResult(TModalResult value)
{
    if (FShownModally && value != mrNone && !FClosing)
        TryClose(value);
    else
        FModalResult = value;
}

void TForm::Close()
{
    TryClose(mrCancel);
}

bool TForm::TryClose(TModalResult result)
{
    // A handler that closes the form again gets what it wants from the call that is under way.
    if (FClosing)
        return false;
    const QPointer<TForm> self = this;
    bool closed = false;
    FClosing = true;
    FModalResult = result;
    const auto leave = qScopeGuard([&] {
        if (!self)
            return;
        FClosing = false;
        if (!closed)
            FModalResult = mrNone;
    });
    if (!CloseQuery())
        return false;
    if (self)
        DoClose();
    closed = true;
    if (self)
        QDialog::done(FModalResult);
    return true;
}

bool TForm::CloseQuery()
{
    bool canClose = true;
    OnCloseQuery(this, canClose);
    return canClose;
}

void TForm::BringToFront()
{
    setWindowState(windowState() & ~Qt::WindowMinimized);
    raise();
    activateWindow();
}

void TForm::AddShortcut(const QKeySequence& key, std::function<void()> handler)
{
    ConnectGuarded(new QShortcut(key, this), &QShortcut::activated, this, std::move(handler));
}

void TForm::setVisible(bool visible)
{
    if (visible && !std::exchange(FPlaced, true))
        Guard([this] { Place(); });
    QDialog::setVisible(visible);
}

void TForm::Place()
{
    ensurePolished();
    if (layout())
        layout()->activate();
    if (!testAttribute(Qt::WA_Resized))
        adjustSize();
    if (FPosition == TFormPosition::Designed)
        return;
    const QWidget* other = WindowToCenterOn();
    const QWidget* neighbour = other ? other : ActiveWindow();
    const QScreen& monitor = *(neighbour ? neighbour : this)->screen();
    QRect place = rect();
    place.moveCenter(other ? other->geometry().center() : monitor.availableGeometry().center());
    setGeometry(MovedInto(place, UsableArea(monitor)));
}

const QWidget* TForm::WindowToCenterOn() const
{
    const QWidget* other = nullptr;
    if (FPosition == TFormPosition::MainFormCenter)
        other = MainForm();
    else if (FPosition == TFormPosition::OwnerFormCenter && this != MainForm())
        other = parentWidget() ? parentWidget()->window() : ActiveWindow();
    return other && other != this && other->isVisible() ? other : nullptr;
}

void TForm::done(int code)
{
    Guard([&] { TryClose(code == QDialog::Rejected ? mrCancel : static_cast<TModalResult>(code)); });
}

void TForm::closeEvent(QCloseEvent* event)
{
    // Quitting closes all windows once more; one that is hidden has had its turn.
    event->setAccepted(!isVisible() || GuardOr(false, [this] { return TryClose(mrCancel); }));
}

void TForm::keyPressEvent(QKeyEvent* event)
{
    const bool plain = !(event->modifiers() & ~Qt::KeypadModifier);
    QPushButton* button = plain ? ButtonFor(event->key()) : nullptr;
    if (!button)
        event->ignore();
    else
        button->click();
}

QPushButton* TForm::ButtonFor(int key) const
{
    const bool enter = key == Qt::Key_Return || key == Qt::Key_Enter;
    if (!enter && key != Qt::Key_Escape)
        return nullptr;
    // Who has moved the focus to "No" doesn't mean the default "Yes".
    if (auto* focused = qobject_cast<QPushButton*>(focusWidget()); focused && enter)
        return focused;
    for (TButton* button : findChildren<TButton*>()) {
        const bool usable = button->window() == this && button->isVisibleTo(this) && button->isEnabled();
        if (usable && (enter ? button->GetDefault() : button->GetCancel()))
            return button;
    }
    return nullptr;
}

void TForm::resizeEvent(QResizeEvent* event)
{
    QDialog::resizeEvent(event);
    Guard([this] { OnResize(this); });
}

void TForm::showEvent(QShowEvent* event)
{
    QDialog::showEvent(event);
    // The desktop sends one too when a minimized window comes back.
    if (!event->spontaneous())
        Guard([this] { DoShow(); });
}
