#pragma once

#include "erp/tools/common/Controls.h"
#include "platform/net/Transfer.h"
#include "platform/ui/Form.h"

#include <atomic>

class QProgressBar;

/// A window of the tools, which can wait for slow work without freezing. The work runs on a thread of its own and
/// opens its own connections; meanwhile the window shows progress and its controls are off.
/// Main thread only, but for the members that say otherwise.
class TToolForm : public TForm {
public:
    ~TToolForm() override;

    bool IsBusy() const { return FBusy; }

protected:
    /// What closing the window does to work that is under way.
    enum class TClosing { Cancels, IsRefused };

    TToolForm(const QString& caption, QWidget* owner);

    /// The window puts the bar where it wants it.
    QWidget* ProgressBar() const;
    void SwitchOffWhileBusy(std::initializer_list<QWidget*> controls) { FControls += controls; }
    /// Enter in a field then acts as Tab.
    void MoveOnWithEnter() { FEnterMovesOn = true; }

    /// Returns when the work has ended, and raises its failure: EAbort when it failed because it was cancelled.
    void RunOnWorker(const THandler& work, TClosing closing = TClosing::Cancels);
    /// Runs a command when Qt's current call has returned, unless the window is busy or gone by then.
    void Later(THandler command);

    /// These are for the worker's thread.
    bool IsCancelled() const { return FCancelled; }
    TTransferOptions Cancellable(TTransferOptions transfer) const;
    void ShowProgress(qint64 done, qint64 total);
    void AppendLine(QPlainTextEdit& box, const QString& line);

    bool CloseQuery() override;
    void keyPressEvent(QKeyEvent* event) override;
    void hideEvent(QHideEvent* event) override;

private:
    void SetBusy(bool busy);

    QProgressBar* FProgress;
    QList<QWidget*> FControls;
    TClosing FClosing = TClosing::Cancels;
    std::atomic<bool> FCancelled = false;
    bool FBusy = false;
    bool FEnterMovesOn = false;
};
