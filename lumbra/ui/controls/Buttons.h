#pragma once

#include "platform/ui/Button.h"

#include <QCheckBox>
#include <QRadioButton>

/// The program's push button. With AutoWidth it asks its layout for GetOptimalWidth, and takes it where there
/// is no layout, whatever becomes of its caption or font.
class TZentButton : public TButton {
    Q_OBJECT
    Q_PROPERTY(bool AutoWidth READ GetAutoWidth WRITE SetAutoWidth)
public:
    explicit TZentButton(QWidget* parent = nullptr) : TButton(parent) {}
    /// A command button: it has AutoWidth.
    explicit TZentButton(const QString& caption, TModalResult result = mrNone, QWidget* parent = nullptr);

    bool GetAutoWidth() const { return FAutoWidth; }
    void SetAutoWidth(bool value);
    /// Room for the caption, and no less than the guide's command button.
    int GetOptimalWidth() const;
    void AdjustWidth();
    void SetCaption(const QString& value) override;

    QSize sizeHint() const override;
    QSize minimumSizeHint() const override { return sizeHint(); }

protected:
    void changeEvent(QEvent* event) override;

private:
    bool FAutoWidth = false;
};

/// OnClick is raised by every change of Checked, also by one from code.
class TZentCheckBox : public TControl<QCheckBox> {
    Q_OBJECT
    PUBLISHED_CONTROL
    Q_PROPERTY(QString Caption READ text WRITE setText)
    Q_PROPERTY(bool Checked READ isChecked WRITE setChecked)
    Q_PROPERTY(TNotifyEvent OnClick MEMBER OnClick)
public:
    explicit TZentCheckBox(const QString& caption = {}, QWidget* parent = nullptr);

    TNotifyEvent OnClick;
};

/// Excludes the others of its parent. OnClick is raised when it becomes checked, also from code.
class TZentRadioButton : public TControl<QRadioButton> {
    Q_OBJECT
    PUBLISHED_CONTROL
    Q_PROPERTY(QString Caption READ text WRITE setText)
    Q_PROPERTY(bool Checked READ isChecked WRITE setChecked)
    Q_PROPERTY(TNotifyEvent OnClick MEMBER OnClick)
public:
    explicit TZentRadioButton(const QString& caption = {}, QWidget* parent = nullptr);

    TNotifyEvent OnClick;
};
