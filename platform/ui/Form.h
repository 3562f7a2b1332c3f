#pragma once

#include "platform/ui/Control.h"

#include <QDialog>

#include <functional>

using TCloseQueryEvent = TMethodOf<QObject*, bool&>;

enum class TFormFrame {
    /// Can be sized and maximized.
    Sizeable,
    /// Has nothing but a close box.
    Dialog,
    None
};

/// Where a form appears when it is first shown.
enum class TFormPosition { Designed, OwnerFormCenter, MainFormCenter, ScreenCenter };

/// Every window of the programs, the main window too. Its owner, if it has one, frees it; closing only hides it.
/// Unlike in a plain QDialog, Esc and Enter do nothing but press the cancel and the default TButton.
/// A failure of OnCloseQuery or OnClose keeps the form open.
class TForm : public TControl<QDialog> {
    Q_OBJECT
    PUBLISHED_CONTROL
    Q_PROPERTY(QString Caption READ GetCaption WRITE SetCaption)
    Q_PROPERTY(TNotifyEvent OnShow MEMBER OnShow)
    Q_PROPERTY(TNotifyEvent OnResize MEMBER OnResize)
    Q_PROPERTY(TCloseQueryEvent OnCloseQuery MEMBER OnCloseQuery)
    Q_PROPERTY(TNotifyEvent OnClose MEMBER OnClose)
public:
    explicit TForm(QWidget* owner = nullptr);

    /// Null before MakeMainForm and after that form's end.
    static TForm* MainForm();
    /// The window that the user works in, or would if the program were in front; null when none is shown.
    static QWidget* ActiveWindow();
    /// Null for a control that lies on no form.
    static TForm* Of(const QWidget* control);

    TNotifyEvent OnShow;
    TNotifyEvent OnResize;
    TCloseQueryEvent OnCloseQuery;
    TNotifyEvent OnClose;

    /// It can be minimized, and closing it ends the event loop.
    void MakeMainForm();
    /// Set frame and position before the form is shown.
    void SetFrame(TFormFrame frame);
    void SetPosition(TFormPosition value) { FPosition = value; }

    QString GetCaption() const { return windowTitle(); }
    void SetCaption(const QString& value) { setWindowTitle(value); }

    /// The close box answers mrCancel.
    TModalResult ShowModal();
    TModalResult GetModalResult() const { return FModalResult; }
    /// Closes a modal form, unless CloseQuery refuses, which puts the result back to mrNone.
    void SetModalResult(TModalResult value);
    Q_INVOKABLE void Close();

    /// Shows the form as it was before it was minimized, and asks the desktop to put it in front.
    void BringToFront();
    /// The key works wherever the focus is on this form.
    void AddShortcut(const QKeySequence& key, std::function<void()> handler);

    void setVisible(bool visible) override;
    void done(int code) override;

protected:
    virtual bool CloseQuery();
    virtual void DoClose() { OnClose(this); }
    virtual void DoShow() { OnShow(this); }
    /// Gives the form its size and place, just before it is first shown.
    virtual void Place();

    void closeEvent(QCloseEvent* event) override;
    void keyPressEvent(QKeyEvent* event) override;
    void resizeEvent(QResizeEvent* event) override;
    void showEvent(QShowEvent* event) override;

private:
    bool TryClose(TModalResult result);
    QPushButton* ButtonFor(int key) const;
    const QWidget* WindowToCenterOn() const;

    TFormPosition FPosition = TFormPosition::OwnerFormCenter;
    TModalResult FModalResult = mrNone;
    bool FShownModally = false;
    bool FClosing = false;
    bool FPlaced = false;
};
