#include "lumbra/ui/controls/Labels.h"

#include "platform/rtl/Guard.h"

TZentLabel::TZentLabel(const QString& caption, QWidget* parent) : TControl(parent)
{
    setTextFormat(Qt::PlainText);
    setText(caption);
}

TAlignment TZentLabel::GetAlignment() const
{
    if (alignment().testFlag(Qt::AlignHCenter))
        return taCenter;
    return alignment().testFlag(Qt::AlignRight) ? taRightJustify : taLeftJustify;
}

void TZentLabel::SetAlignment(TAlignment value)
{
    const auto side = value == taCenter ? Qt::AlignHCenter : value == taRightJustify ? Qt::AlignRight : Qt::AlignLeft;
    setAlignment((alignment() & Qt::AlignVertical_Mask) | side);
}

TTextLayout TZentLabel::GetLayout() const
{
    if (alignment().testFlag(Qt::AlignTop))
        return tlTop;
    return alignment().testFlag(Qt::AlignBottom) ? tlBottom : tlCenter;
}

void TZentLabel::SetLayout(TTextLayout value)
{
    const auto side = value == tlTop ? Qt::AlignTop : value == tlBottom ? Qt::AlignBottom : Qt::AlignVCenter;
    setAlignment((alignment() & Qt::AlignHorizontal_Mask) | side);
}

void TZentLabel::resizeEvent(QResizeEvent* event)
{
    QLabel::resizeEvent(event);
    Guard([this] { OnResize(this); });
}

void CenterLabelOnEdit(QWidget& label, const QWidget* edit)
{
    if (edit)
        label.move(label.x(), edit->y() + (edit->height() - label.height()) / 2);
}

TZentLabel* TZentStatusBar::AddPanel()
{
    auto* panel = new TZentLabel({}, this);
    panel->setSizePolicy(QSizePolicy::Ignored, QSizePolicy::Preferred);
    panel->setIndent(fontMetrics().averageCharWidth() / 2);
    addWidget(panel, 1);
    FPanels.append(panel);
    return panel;
}

void TZentStatusBar::SetSimplePanel(bool)
{
    if (FPanels.isEmpty())
        AddPanel();
    while (FPanels.size() > 1) {
        removeWidget(FPanels.last());
        delete FPanels.takeLast();
    }
}

QString TZentStatusBar::GetSimpleText() const
{
    return GetSimplePanel() ? FPanels.first()->text() : QString();
}

void TZentStatusBar::SetSimpleText(const QString& value)
{
    if (GetSimplePanel())
        FPanels.first()->setText(value);
}

void TZentStatusBar::SetParentFont(bool value)
{
    QFont own = font();
    own.setResolveMask(QFont::AllPropertiesResolved);
    setFont(value ? QFont() : own);
}
