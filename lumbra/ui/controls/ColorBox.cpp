#include "lumbra/ui/controls/ColorBox.h"

#include "platform/rtl/Guard.h"
#include "platform/rtl/Localize.h"
#include "platform/ui/Modal.h"

#include <QColorDialog>

namespace {

constexpr int CustomIndex = 0;

} // namespace

TZentColorBox::TZentColorBox(QWidget* parent) : TZentCustomComboBox(parent)
{
    // OnChange is for the colour: it must not follow the text, which changes before the dialog has been answered.
    disconnect(this, &QComboBox::currentTextChanged, this, nullptr);
    SetStyle(csDropDownList);

    const auto add = [this](const QString& name, TColor color) { addItem(SwatchOf(color), name, color.Value); };
    addItem(Localize("Custom..."));
    add(Localize("None"), clNone);
    add(Localize("Window"), clWindow);
    add(Localize("Window text"), clWindowText);
    add(Localize("Highlight"), clHighlight);
    add(Localize("Highlighted text"), clHighlightText);
    add(Localize("Button face"), clBtnFace);
    add(Localize("Button shadow"), clBtnShadow);
    add(Localize("Button text"), clBtnText);
    add(Localize("Disabled text"), clGrayText);
    for (const QString& name : QColor::colorNames()) {
        if (const QColor color(name); color.alpha() > 0)
            add(name, FromQColor(color));
    }
    SetSelected(FSelected);
    ConnectGuarded(this, &QComboBox::activated, this, [this](int index) { Chosen(index); });
}

QIcon TZentColorBox::SwatchOf(TColor color) const
{
    QPixmap swatch(iconSize());
    swatch.fill(color == clNone ? QColor(Qt::transparent) : ToQColor(color));
    return swatch;
}

void TZentColorBox::SetSelected(TColor value)
{
    // Some colours have two names, and the arrow keys must get past the second.
    if (currentData() != value.Value)
        setCurrentIndex(std::max(findData(value.Value), CustomIndex));
    setItemIcon(CustomIndex, SwatchOf(currentIndex() == CustomIndex ? value : clNone));
    if (std::exchange(FSelected, value) != value)
        OnChange(this);
}

void TZentColorBox::Chosen(int index)
{
    if (index != CustomIndex)
        return SetSelected(TColor(itemData(index).toInt()));
    const QPointer self(this);
    QColorDialog dialog(ToQColor(FSelected));
    dialog.setAttribute(Qt::WA_QuitOnClose, false);
    const bool accepted = RunModal(dialog) == QDialog::Accepted;
    if (self)
        SetSelected(accepted ? FromQColor(dialog.selectedColor()) : FSelected);
}
