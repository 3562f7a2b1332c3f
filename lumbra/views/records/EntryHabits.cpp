#include "lumbra/views/records/EntryHabits.h"

#include <QPlainTextEdit>

void TEntryHabits::Click(QWidget& field)
{
    FHasBeenHome |= &field == FHomeField;
    FFieldInDoubt = nullptr;
    FClickedField = &field;
    if (!FHasTyped) {
        FFirstField = &field;
        FIsFirstClicked = true;
    }
}

bool TEntryHabits::Type(QWidget& field)
{
    FHasBeenHome |= &field == FHomeField;
    FLastField = &field;
    const bool isClicked = std::exchange(FClickedField, nullptr) == &field;
    const bool beginsAnew = isClicked && !FHasBeenHome && &field != FFirstField;
    if (std::exchange(FHasTyped, true) && !beginsAnew)
        return isClicked;
    FFirstField = &field;
    FIsFirstClicked = isClicked;
    const auto* memo = qobject_cast<QPlainTextEdit*>(&field);
    const bool hasText = memo && !memo->document()->isEmpty();
    const bool isMended = &field == FMendedField;
    FMendsEnd &= hasText && isMended;
    if (isMended)
        FAddsText &= hasText;
    else if (hasText)
        FAddsText = !memo->textCursor().hasSelection();
    return isClicked;
}

void TEntryHabits::Delete(QWidget& field)
{
    FHasBeenHome |= &field == FHomeField;
    FLastField = FMendedField = &field;
    const auto* memo = qobject_cast<QPlainTextEdit*>(&field);
    // Behind what he has typed himself, it only takes back a typing mistake.
    if (!FHasTyped)
        FMendsEnd =
            memo && !memo->document()->isEmpty() && !memo->textCursor().hasSelection() && memo->textCursor().atEnd();
}

void TEntryHabits::GoOnIn(QWidget& field)
{
    FHasTyped = FHasBeenHome = false;
    FMendedField = nullptr;
    Click(field);
}

QWidget* TEntryHabits::GetFieldInDoubt(const QWidget& field) const
{
    const bool isDoubtful = &field != FFieldInDoubt && (&field == FHomeField || FFieldInDoubt == FHomeField);
    return isDoubtful ? FFieldInDoubt : nullptr;
}

QWidget* TEntryHabits::BeginNextRecord(qint64 record, QWidget* focused)
{
    bool hasComeByTab = false;
    if (!FHasTyped && !FIsHomeTyped)
        FHomeField = focused;
    // Whoever has come to the first value by Tab has only passed over one that was right.
    else if (FFirstField && !FHasBeenHome && (FIsFirstClicked || !FIsHomeTyped)) {
        FHomeField = FFirstField;
        hasComeByTab = !FIsFirstClicked;
    }
    QWidget* inMind = FindFieldInMind(record);
    // A record that needed nothing settles nothing.
    if (FHasTyped || inMind) {
        FHasPassedHome = !FHasBeenHome;
        FFieldInDoubt = !inMind && (FLastField != FHomeField || hasComeByTab) ? FLastField : nullptr;
    }
    FFirstField = FClickedField = FMendedField = nullptr;
    FIsHomeTyped |= FHasTyped;
    FHasTyped = false;
    // What he types there is no new way to begin.
    FHasBeenHome = FIsElsewhere = inMind && inMind != FHomeField;
    return inMind ? inMind : FHomeField;
}

void TEntryHabits::BeginNewRecord()
{
    FLeft = FLeaving = {};
    FFieldInDoubt = nullptr;
    FIsBackInHalfTyped = false;
}

void TEntryHabits::LeaveRecord(qint64 record, QWidget* focused, bool isHalfTyped)
{
    const auto* memo = qobject_cast<const QPlainTextEdit*>(focused);
    isHalfTyped |= FIsBackInHalfTyped;
    FLeaving = {record, focused, isHalfTyped, isHalfTyped && memo && !memo->textCursor().hasSelection()};
}

QWidget* TEntryHabits::FindFieldInMind(qint64 record)
{
    const TLeft leaving = std::exchange(FLeaving, {});
    const TLeft former = FLeft;
    const bool comesBack = former.Field && former.Record == record;
    FIsBackInHalfTyped = comesBack && former.IsHalfTyped;
    FGoesOnWithText = comesBack && former.IsTextOpen;
    // Further records are only looked at, unless he types there.
    if (comesBack || leaving.IsHalfTyped || !former.IsHalfTyped)
        FLeft = leaving;
    const bool isLooking = FLeft.IsHalfTyped && (leaving.IsHalfTyped || !FHasTyped);
    return comesBack ? former.Field : isLooking ? FLeft.Field : nullptr;
}
