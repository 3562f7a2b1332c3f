#pragma once

#include "platform/ui/Control.h"

#include <QAction>
#include <QPointer>
#include <QPushButton>

/// A push button on a TForm. A click raises OnClick and then gives the form the button's ModalResult,
/// unless the handler failed. Enter presses the form's default button and Esc its cancel button.
class TButton : public TControl<QPushButton> {
    Q_OBJECT
    PUBLISHED_CONTROL
    Q_PROPERTY(QString Caption READ GetCaption WRITE SetCaption)
    Q_PROPERTY(bool Default READ GetDefault WRITE SetDefault)
    Q_PROPERTY(bool Cancel READ GetCancel WRITE SetCancel)
    Q_PROPERTY(ControlTypes::TModalResult ModalResult READ GetModalResult WRITE SetModalResult)
    Q_PROPERTY(TNotifyEvent OnClick MEMBER OnClick)
public:
    explicit TButton(QWidget* parent = nullptr);

    TNotifyEvent OnClick;

    QString GetCaption() const { return text(); }
    virtual void SetCaption(const QString& value) { setText(value); }
    bool GetDefault() const { return FDefault; }
    void SetDefault(bool value);
    bool GetCancel() const { return FCancel; }
    void SetCancel(bool value) { FCancel = value; }
    TModalResult GetModalResult() const { return FModalResult; }
    void SetModalResult(TModalResult value) { FModalResult = value; }
    /// The button shows the command's caption, picture and hint, is enabled and visible with it, and runs it.
    void SetAction(QAction& action);

private:
    void Clicked();
    void FollowAction();

    QPointer<QAction> FAction;
    bool FDefault = false;
    bool FCancel = false;
    TModalResult FModalResult = mrNone;
};
