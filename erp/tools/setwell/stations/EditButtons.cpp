#include "erp/tools/setwell/stations/EditButtons.h"

#include <QAbstractButton>

namespace {

/// The key under which "Cancela" is kept; none presses it.
constexpr Qt::Key NoKey = Qt::Key_unknown;

} // namespace

TEditButtons::TEditButtons(QBoxLayout::Direction direction, const TCommands& commands)
{
    const THandler saveUnlessAFieldObjects = [this, save = commands.Save] {
        if (TakeFocus(*FButtons[Qt::Key_F8]))
            save();
    };
    const std::tuple<Qt::Key, const char*, THandler> buttons[] = {{Qt::Key_F2, "F2-Inclui", commands.Insert},
                                                                  {Qt::Key_F3, "F3-Altera", commands.Edit},
                                                                  {Qt::Key_F4, "F4-Exclui", commands.Delete},
                                                                  {Qt::Key_F8, "F8-Grava", saveUnlessAFieldObjects},
                                                                  {NoKey, "Cancela", commands.Cancel}};
    auto* box = new QBoxLayout(direction, this);
    box->setContentsMargins({});
    for (const auto& [key, caption, handler] : buttons) {
        if (handler)
            box->addWidget(FButtons[key] = NewButton(caption, handler));
    }
    box->addStretch();
    // A click on it must not ask a field with a wrong value for the focus.
    FButtons[NoKey]->setFocusPolicy(Qt::TabFocus);
}

void TEditButtons::Allow(const TAllowed& allowed)
{
    for (const auto& [key, button] : FButtons.asKeyValueRange()) {
        const bool endsEditing = key == Qt::Key_F8 || key == NoKey;
        button->setEnabled(endsEditing         ? allowed.SaveAndCancel
                           : key == Qt::Key_F2 ? allowed.Insert
                                               : allowed.EditAndDelete);
    }
}

bool TEditButtons::Press(Qt::Key key)
{
    QAbstractButton* button = FButtons.value(key);
    if (!button || !button->isEnabled() || !button->isVisible())
        return false;
    button->click();
    return true;
}
