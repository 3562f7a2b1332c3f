#include "erp/tools/common/ToolForm.h"

#include "platform/firebird/ServerWatch.h"
#include "platform/rtl/Exceptions.h"
#include "platform/rtl/MainThread.h"

#include <QAbstractItemView>
#include <QEventLoop>
#include <QGuiApplication>
#include <QKeyEvent>
#include <QPlainTextEdit>
#include <QPointer>
#include <QProgressBar>
#include <QPushButton>
#include <QScopeGuard>

#include <thread>

TToolForm::TToolForm(const QString& caption, QWidget* owner) : TForm(owner), FProgress(new QProgressBar(this))
{
    SetCaption(caption);
    QSizePolicy keepsItsRoom = FProgress->sizePolicy();
    keepsItsRoom.setRetainSizeWhenHidden(true);
    FProgress->setSizePolicy(keepsItsRoom);
    FProgress->setTextVisible(false);
    FProgress->hide();
}

TToolForm::~TToolForm()
{
    MainThread::Withdraw(this);
}

QWidget* TToolForm::ProgressBar() const
{
    return FProgress;
}

void TToolForm::RunOnWorker(const THandler& work, TClosing closing)
{
    Assert(!FBusy, "A window has one worker at a time");
    const QPointer<QWidget> focused = focusWidget();
    FClosing = closing;
    FCancelled = false;
    SetBusy(true);
    // A Firebird call cannot be cancelled, and one to a machine that is switched off would hold the window for minutes.
    SetFirebirdPatience({.AtTheEnd = {}, .IsEnding = [this] { return IsCancelled(); }});
    const auto restorePatience = qScopeGuard([] { SetFirebirdPatience({}); });

    QEventLoop waiting;
    std::exception_ptr failure;
    std::jthread worker([&] {
        try {
            work();
        } catch (...) {
            failure = std::current_exception();
        }
        MainThread::Post([&waiting] { waiting.exit(1); }, this);
    });
    // The loop also ends when the program does, which waits for work that must not be cut off.
    if (waiting.exec() != 1 && closing == TClosing::Cancels)
        FCancelled = true;
    worker.join();
    MainThread::ProcessPending(this);

    SetBusy(false);
    if (focused)
        focused->setFocus();
    if (FCancelled)
        MainThread::Post([this] { Close(); }, this);
    if (failure && FCancelled)
        throw EAbort();
    if (failure)
        std::rethrow_exception(failure);
}

void TToolForm::SetBusy(bool busy)
{
    FBusy = busy;
    for (QWidget* control : std::as_const(FControls))
        control->setEnabled(!busy);
    FProgress->setRange(0, 0);
    FProgress->setVisible(busy);
}

void TToolForm::Later(THandler command)
{
    const auto whenIdle = [this, command = std::move(command)] {
        if (!FBusy && isVisible())
            command();
    };
    MainThread::Post(whenIdle, this);
}

TTransferOptions TToolForm::Cancellable(TTransferOptions transfer) const
{
    transfer.IsCancelled = [this] { return IsCancelled(); };
    return transfer;
}

void TToolForm::ShowProgress(qint64 done, qint64 total)
{
    const auto show = [this, done, total] {
        constexpr int steps = 1000;
        FProgress->setRange(0, steps);
        FProgress->setValue(static_cast<int>(done * steps / std::max<qint64>(total, 1)));
    };
    MainThread::Post(show, this);
}

void TToolForm::AppendLine(QPlainTextEdit& box, const QString& line)
{
    MainThread::Post([&box, line] { box.appendPlainText(line); }, this);
}

bool TToolForm::CloseQuery()
{
    if (FBusy && FClosing == TClosing::Cancels)
        FCancelled = true;
    return !FBusy && TForm::CloseQuery();
}

void TToolForm::keyPressEvent(QKeyEvent* event)
{
    const bool enter = event->key() == Qt::Key_Return || event->key() == Qt::Key_Enter;
    const bool hasItsOwnUse =
        qobject_cast<QPushButton*>(focusWidget()) || qobject_cast<QAbstractItemView*>(focusWidget());
    if (enter && FEnterMovesOn && !hasItsOwnUse)
        focusNextChild();
    else
        TForm::keyPressEvent(event);
}

void TToolForm::hideEvent(QHideEvent* event)
{
    TForm::hideEvent(event);
    // When a dialog closes right after its last message, the window manager may still be handing the keyboard from the
    // message to the dialog, and then gives it to nobody.
    if (!event->spontaneous() && parentWidget() && QGuiApplication::applicationState() == Qt::ApplicationActive)
        parentWidget()->activateWindow();
}
