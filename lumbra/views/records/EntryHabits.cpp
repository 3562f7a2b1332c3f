#include "lumbra/views/records/EntryHabits.h"

#include "lumbra/views/records/DBEditors.h"

#include <QPlainTextEdit>

void TEntryHabits::BeginForm()
{
    FHomeField = FFirstField = nullptr;
    FHasTyped = FHasBeenHome = FAddsText = FTabEndsRecord = false;
}

void TEntryHabits::BeginRecord()
{
    if (FWay != TWay::Enter)
        FWay = TWay::Unknown;
}

void TEntryHabits::GoOnByEnter()
{
    const bool isSecond = FWay == TWay::OneEnter || FWay == TWay::Enter;
    FWay = isSecond ? TWay::Enter : TWay::OneEnter;
}

void TEntryHabits::Click(QWidget& field, bool isStoredNote)
{
    FHasBeenHome |= &field == FHomeField;
    if (!FHasTyped)
        FFirstField = &field;
    if (FWay != TWay::Enter || isStoredNote)
        FWay = TWay::Mouse;
}

void TEntryHabits::Type(QWidget& field)
{
    FHasBeenHome |= &field == FHomeField;
    if (std::exchange(FHasTyped, true))
        return;
    FFirstField = &field;
    if (const auto* memo = qobject_cast<QPlainTextEdit*>(&field); memo && !memo->document()->isEmpty())
        FAddsText = !memo->textCursor().hasSelection();
}

bool TEntryHabits::DoesEnterLeadOn(const TZentDBRichEdit& text, bool endsNewRecord) const
{
    if (!text.TakesLines())
        return true;
    if (text.HasSetCursor())
        return false;
    if (text.HasValue())
        return true;
    switch (FWay) {
    case TWay::Mouse: return !text.HasTypedText();
    // As in a spreadsheet, it ends a new row, unless Tab does. Without a first line nobody means a second one.
    case TWay::Tab:
        return endsNewRecord && (!text.HasTypedText() || (!FTabEndsRecord && text.GetKind() != TTextKind::Lines));
    default: return true;
    }
}

QWidget* TEntryHabits::BeginNextRecord()
{
    if (QWidget* first = std::exchange(FFirstField, nullptr); first && !FHasBeenHome)
        FHomeField = first;
    FHasTyped = FHasBeenHome = false;
    return FHomeField;
}
