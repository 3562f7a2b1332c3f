#pragma once

#include "lumbra/ui/controls/Lists.h"
#include "platform/ui/Color.h"

/// A list of the colours of the look and of all named ones.
/// Its first entry opens the colour dialog, and stands for any colour that has no name.
class TZentColorBox : public TZentCustomComboBox {
    Q_OBJECT
    Q_PROPERTY(TColor Selected READ GetSelected WRITE SetSelected)
public:
    explicit TZentColorBox(QWidget* parent = nullptr);

    TColor GetSelected() const { return FSelected; }
    /// A change raises OnChange.
    void SetSelected(TColor value);

private:
    QIcon SwatchOf(TColor color) const;
    void Chosen(int index);

    TColor FSelected = clBlack;
};
