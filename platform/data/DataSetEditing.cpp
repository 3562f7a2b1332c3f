#include "platform/data/DataSet.h"

#include "platform/rtl/Guard.h"
#include "platform/rtl/Localize.h"

#include <QScopeGuard>

namespace {

[[noreturn]] void FailNotEditing()
{
    throw EDatabaseError(Localize("Dataset not in edit or insert mode"));
}

} // namespace

void TDataSet::CheckBrowseMode()
{
    CheckActive();
    DataEvent(deCheckBrowseMode);
    if (FState == dsBrowse)
        return;
    // What is typed next, or Esc, is meant for the record that stays open.
    auto refused = qScopeGuard([this] { Guard([this] { DataEvent(deFocusField); }); });
    if (IsEditing())
        UpdateRecord();
    if (FModified && IsEditing())
        Post();
    else
        Cancel();
    refused.dismiss();
}

void TDataSet::CheckCanModify() const
{
    if (!GetCanModify())
        throw EDatabaseError(Localize("Cannot modify a read-only dataset"));
}

void TDataSet::CheckFieldsWritable() const
{
    const TDataSetState state = GetState();
    if (!GetActiveRecord() || state == dsBrowse || state == dsOldValue || state == dsCurValue)
        FailNotEditing();
}

void TDataSet::SetFieldData(TField& field, const QVariant& value)
{
    CheckFieldsWritable();
    GetActiveRecord()->SetField(field, value);
    FieldChanged(field);
}

void TDataSet::FieldChanged(TField& field)
{
    if (FTempRecord)
        return;
    if (IsEditing() && field.GetFieldKind() == fkData) {
        FModified = true;
        if (FAutoCalcFields)
            CalculateFields(*FWindow.GetActive());
    }
    DataEvent(deRecordChange, &field);
}

void TDataSet::UpdateRecord()
{
    if (!IsEditing())
        FailNotEditing();
    DataEvent(deUpdateRecord);
}

void TDataSet::Edit()
{
    if (IsEditing())
        return;
    if (IsEmpty())
        return Insert();
    CheckRowIsChosen();
    CheckBrowseMode();
    CheckCanModify();
    FireBefore(BeforeEdit);
    CheckOperation([this] { InternalEdit(); }, OnEditError);
    FOldBuffer = FWindow.GetActive()->Clone();
    SetState(dsEdit);
    DataEvent(deRecordChange);
    Fire(AfterEdit);
}

void TDataSet::Insert()
{
    BeginInsert(bfInserted);
}

void TDataSet::Append()
{
    BeginInsert(bfEOF);
}

void TDataSet::BeginInsert(TBookmarkFlag place)
{
    CheckBrowseMode();
    CheckCanModify();
    FireBefore(BeforeInsert);
    FireBefore(BeforeScroll);
    FUnchosenReason.clear();

    const bool atEnd = place == bfEOF || IsEmpty();
    const qint64 index = atEnd ? InternalLast() + 1 : GetRecordIndex();
    std::unique_ptr<TRecordBuffer> record = AllocRecordBuffer();
    record->SetBookmarkFlag(atEnd ? bfEOF : bfInserted);
    try {
        FWindow.Insert(index, std::move(record));
        ++FArrangement;
        FBof = false;
        FEof = atEnd;
        SetState(dsInsert);
        InternalInsert();
        DoOnNewRecord();
    } catch (...) {
        if (GetActive())
            ResumeBrowsing(index);
        throw;
    }
    FModified = false; // default values alone are no reason to post
    DataEvent(deDataSetChange);
    Fire(AfterInsert);
    Fire(AfterScroll);
}

void TDataSet::AppendRecord(const QVariantList& values)
{
    AppendFilled([&] {
        for (int i = 0; i < values.size(); ++i)
            FFields[i].SetAsVariant(values[i]);
    });
}

void TDataSet::AppendFilled(const std::function<void()>& fill)
{
    Append();
    try {
        fill();
        Post();
    } catch (...) {
        Guard([this] { Cancel(); }); // its failure must not take the place of the cause
        throw;
    }
}

void TDataSet::Post()
{
    UpdateRecord();
    DataEvent(deCheckBrowseMode);
    FireBefore(BeforePost);
    qint64 index = 0;
    CheckOperation([this, &index] { index = InternalPost(); }, OnPostError);
    FUnchosenReason.clear();
    // The row is stored. Whoever took a failure from here on for that of the post would store it again.
    Guard([&] { ResumeBrowsing(index); });
    DoAfterPost();
}

void TDataSet::Cancel()
{
    if (FState == dsSetKey)
        ResumeBrowsing(GetRecordIndex());
    if (!IsEditing())
        return;
    DataEvent(deCheckBrowseMode);
    FireBefore(BeforeCancel);
    const bool scrolls = FState == dsInsert;
    if (scrolls)
        FireBefore(BeforeScroll);
    // After a refused post the rows are read anew, and others may have moved the record or taken it away.
    RefreshUnasked([this, record = GetBookmark()] {
        ResumeBrowsing(GetRecordIndex());
        const bool hasMoved = !record.isEmpty() && !IsEmpty() && !IsAt(record);
        if (const std::optional<qint64> index = hasMoved ? FindBookmark(record) : std::nullopt)
            MoveToRecord(*index);
    });
    Fire(AfterCancel);
    if (scrolls)
        Fire(AfterScroll);
}

void TDataSet::TakeBack()
{
    const bool isNew = FState == dsInsert;
    Cancel();
    if (isNew)
        ChooseNone();
}

void TDataSet::ChooseNone()
{
    if (!IsEmpty())
        LoseChoice(Localize("No record is selected. Please select the one that you mean."));
}

void TDataSet::Delete()
{
    CheckActive();
    const bool isStored = FState != dsInsert;
    Cancel();
    if (!isStored)
        return;
    if (IsEmpty())
        throw EDatabaseError(Localize("Cannot perform this operation on an empty dataset"));
    CheckCanModify();
    DataEvent(deCheckBrowseMode);
    FireBefore(BeforeDelete);
    FireBefore(BeforeScroll);
    CheckOperation([this] { InternalDelete(); }, OnDeleteError);
    Guard([this] { ResumeBrowsing(GetRecordIndex()); });
    Fire(AfterDelete);
    Fire(AfterScroll);
}

/// Ends a post, cancel or delete on the row of that index.
void TDataSet::ResumeBrowsing(qint64 index)
{
    const bool stateChanges = std::exchange(FState, dsBrowse) != dsBrowse;
    FModified = false;
    FOldBuffer.reset();
    ++FArrangement;

    std::exception_ptr failure;
    try {
        ReloadWindow(index, FWindow.GetActiveSlot());
    } catch (...) {
        // No current record is better than one that the store does not hold: it could be edited.
        failure = std::current_exception();
        FWindow.Clear();
        FUnreadIndex = GetActive() ? index : 0;
        ResetEnds();
    }
    if (stateChanges)
        DataEvent(deUpdateState);
    DataEvent(deDataSetChange);
    if (failure)
        std::rethrow_exception(failure);
}

void TDataSet::CheckOperation(const std::function<void()>& operation, const TDataSetErrorEvent& onError)
{
    for (;;) {
        try {
            return operation();
        } catch (const Exception& failure) {
            TDataAction action = daFail;
            onError(this, failure, action);
            if (action == daFail)
                throw;
            if (action == daAbort)
                throw EAbort();
        }
    }
}

void TDataSet::DoAfterPost()
{
    Fire(AfterPost);
}

void TDataSet::DoOnNewRecord()
{
    Fire(OnNewRecord);
}
