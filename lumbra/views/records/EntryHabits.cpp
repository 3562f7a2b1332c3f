#include "lumbra/views/records/EntryHabits.h"

#include <QPlainTextEdit>

void TEntryHabits::Click(QWidget& field)
{
    FHasBeenHome |= &field == FHomeField;
    FClickedField = &field;
    if (!FHasTyped)
        FFirstField = &field;
}

void TEntryHabits::Type(QWidget& field)
{
    FHasBeenHome |= &field == FHomeField;
    const bool isClicked = std::exchange(FClickedField, nullptr) == &field;
    const bool beginsAnew = isClicked && !FHasBeenHome && &field != FFirstField;
    if (std::exchange(FHasTyped, true) && !beginsAnew)
        return;
    FFirstField = &field;
    if (const auto* memo = qobject_cast<QPlainTextEdit*>(&field); memo && !memo->document()->isEmpty())
        FAddsText = !memo->textCursor().hasSelection();
}

QWidget* TEntryHabits::BeginNextRecord(qint64 record, QWidget* focused)
{
    if (!FHasTyped && !FIsHomeTyped)
        FHomeField = focused;
    else if (FFirstField && !FHasBeenHome)
        FHomeField = FFirstField;
    FFirstField = FClickedField = nullptr;
    FIsHomeTyped |= FHasTyped;
    FHasTyped = FHasBeenHome = false;
    QWidget* inMind = FindFieldInMind(record);
    FAddsText &= !inMind;
    return inMind ? inMind : FHomeField;
}

QWidget* TEntryHabits::FindFieldInMind(qint64 record)
{
    if (std::exchange(FHalfTyped.IsJustLeft, false))
        return FHalfTyped.Field;
    return record == FHalfTyped.Record ? std::exchange(FHalfTyped, {}).Field : nullptr;
}
