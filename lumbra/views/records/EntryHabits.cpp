#include "lumbra/views/records/EntryHabits.h"

#include <QLineEdit>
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
    FIsAtHome = !inMind || inMind == FHomeField;
    return inMind ? inMind : FHomeField;
}

void TEntryHabits::LeaveRecord(qint64 record, QWidget* focused, bool isHalfTyped)
{
    const auto* line = qobject_cast<const QLineEdit*>(focused);
    const auto* memo = qobject_cast<const QPlainTextEdit*>(focused);
    const bool isTextOpen = line ? !line->hasSelectedText() : memo && !memo->textCursor().hasSelection();
    FLeaving = {record, focused, isHalfTyped, isHalfTyped && isTextOpen};
}

QWidget* TEntryHabits::FindFieldInMind(qint64 record)
{
    const TLeft former = std::exchange(FLeft, std::exchange(FLeaving, {}));
    const bool comesBack = former.Field && former.Record == record;
    FGoesOnWithText = comesBack && former.IsTextOpen;
    return comesBack ? former.Field : FLeft.IsHalfTyped ? FLeft.Field : nullptr;
}
