#include "lumbra/ui/controls/Buttons.h"

#include "lumbra/ui/controls/UxGuide.h"
#include "platform/rtl/Guard.h"

#include <QEvent>

TZentButton::TZentButton(const QString& caption, TModalResult result, QWidget* parent) : TButton(parent)
{
    setText(caption);
    SetModalResult(result);
    SetAutoWidth(true);
}

void TZentButton::SetAutoWidth(bool value)
{
    FAutoWidth = value;
    updateGeometry();
    if (value)
        AdjustWidth();
}

int TZentButton::GetOptimalWidth() const
{
    constexpr int MarginLetters = 3;
    constexpr int FramePixels = 16;
    const QString caption = text().isEmpty() ? " " : StripAccelerators(text());
    const QFontMetrics metrics = fontMetrics();
    return std::max(metrics.horizontalAdvance(caption) + MarginLetters * metrics.horizontalAdvance(u'R') + FramePixels,
                    GetUxGuide().GetCommandButtonWidth());
}

void TZentButton::AdjustWidth()
{
    resize(GetOptimalWidth(), height());
}

void TZentButton::SetCaption(const QString& value)
{
    setText(value);
    if (FAutoWidth)
        AdjustWidth();
}

QSize TZentButton::sizeHint() const
{
    const QSize hint = TButton::sizeHint();
    return FAutoWidth ? hint.expandedTo({GetOptimalWidth(), GetUxGuide().GetCommandButtonHeight()}) : hint;
}

void TZentButton::changeEvent(QEvent* event)
{
    TButton::changeEvent(event);
    if (FAutoWidth && event->type() == QEvent::FontChange)
        AdjustWidth();
}

TZentCheckBox::TZentCheckBox(const QString& caption, QWidget* parent) : TControl(caption, parent)
{
    ConnectGuarded(this, &QCheckBox::toggled, this, [this] { OnClick(this); });
}

TZentRadioButton::TZentRadioButton(const QString& caption, QWidget* parent) : TControl(caption, parent)
{
    ConnectGuarded(this, &QRadioButton::toggled, this, [this](bool checked) {
        if (checked)
            OnClick(this);
    });
}
