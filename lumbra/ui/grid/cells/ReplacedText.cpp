#include "lumbra/ui/grid/cells/ReplacedText.h"

#include "lumbra/ui/forms/MessageDlg.h"
#include "platform/rtl/Localize.h"

#include <QKeyEvent>
#include <QLineEdit>

void TReplacedText::Watch(const QLineEdit& editor, const QEvent& event, bool isOpen)
{
    const bool isWord = event.type() == QEvent::InputMethod;
    if (editor.text().isEmpty() || editor.selectedText() != editor.text() ||
        (event.type() != QEvent::KeyPress && !isWord))
        return;
    const auto* key = isWord ? nullptr : static_cast<const QKeyEvent*>(&event);
    if (isWord || (!key->text().isEmpty() && key->text().front().isPrint()))
        FWay = TWay::TypedOver;
    // Behind a click a spreadsheet takes the last character away, and the next one takes its place.
    else if (key->key() == Qt::Key_Backspace || key->key() == Qt::Key_Delete)
        FWay = isOpen ? TWay::Emptied : TWay::Changed;
}

QString TReplacedText::Ask(const QString& former, const QString& typed, bool isAmongNotes)
{
    constexpr qsizetype Shown = 60;
    const TWay way = std::exchange(FWay, TWay::Changed);
    if (former.isEmpty() || typed.isEmpty())
        return typed;
    if (way == TWay::Emptied)
        return IsMeant(former, typed) ? typed : former;
    if (way == TWay::Changed || !isAmongNotes || FReplacesNotes || typed.contains(former, Qt::CaseInsensitive))
        return typed;
    const QString question = Localize("Should \"%s\" be added to \"%s\"?", typed.left(Shown), former) + "\n\n" +
                             Localize("\"No\" replaces the text that was there.");
    const TModalResult answer =
        CreateMessageDialog(question, mtConfirmation, mbYes | mbNo | mbCancel, mbNone)->ShowModal();
    FReplacesNotes = answer == mrNo;
    if (answer == mrYes)
        return former + (former.back().isPunct() ? " " : ", ") + typed;
    return answer == mrNo ? typed : former;
}

bool TReplacedText::IsMeant(const QString& former, const QString& typed)
{
    if (!FEmptiesCells && typed.size() < former.size())
        FEmptiesCells = ConfirmLoss(Localize("Replace \"%s\" by \"%s\"?", former, typed));
    return FEmptiesCells || typed.size() >= former.size();
}
