#include "lumbra/views/records/EntryHabits.h"

#include <QPlainTextEdit>

void TEntryHabits::Click(QWidget& field)
{
    FHasBeenHome |= &field == FHomeField;
    FFirstField = &field;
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

QWidget* TEntryHabits::BeginNextRecord(QWidget* focused)
{
    if (!FHasTyped && !FIsHomeTyped)
        FHomeField = focused;
    else if (FFirstField && !FHasBeenHome)
        FHomeField = FFirstField;
    FFirstField = nullptr;
    FIsHomeTyped |= FHasTyped;
    FHasTyped = FHasBeenHome = false;
    return FHomeField;
}
