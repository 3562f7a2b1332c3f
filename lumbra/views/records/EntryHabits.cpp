#include "lumbra/views/records/EntryHabits.h"

#include <QPlainTextEdit>

void TEntryHabits::Click(QWidget& field)
{
    FHasBeenHome |= &field == FHomeField;
    if (!FHasTyped)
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
    QWidget* first = FHasTyped ? FFirstField : focused;
    if (first && !(FHasTyped && FHasBeenHome))
        FHomeField = first;
    FFirstField = nullptr;
    FHasTyped = FHasBeenHome = false;
    return FHomeField;
}
