// Opening and closing, fields and their values, and the events for controls.
// Moving is in DataSetNavigation.cpp, editing in DataSetEditing.cpp.

#include "platform/data/DataSet.h"

#include "platform/data/DataSource.h"
#include "platform/rtl/Guard.h"
#include "platform/rtl/Localize.h"
#include "platform/rtl/Text.h"

#include <QScopedValueRollback>

TDataSet::TDataSet(QObject* owner)
    : TComponent(owner), FWindow({.Create = [this] { return AllocRecordBuffer(); },
                                  .Read = [this](TRecordBuffer& buffer, qint64 i) { return ReadRecord(buffer, i); }})
{}

TDataSet::~TDataSet()
{
    for (TDataSource* source : std::exchange(FDataSources, {}))
        if (source)
            Guard([source] { source->DetachDataSet(); });
}

void TDataSet::SetActive(bool active)
{
    if (active == GetActive())
        return;
    if (active) {
        Fire(BeforeOpen);
        OpenCursor();
        DoAfterOpen();
        if (!IsEmpty())
            Fire(AfterScroll);
    } else {
        DoBeforeClose();
        CloseCursor();
        Fire(AfterClose);
    }
}

void TDataSet::OpenCursor()
{
    Assert(!FCursorOpen, "The dataset is already being opened");
    FCursorOpen = true;
    if (!FRefreshing) {
        ++FArrangement;
        FUnchosenReason.clear();
    }
    FDefaultFields = GetFieldCount() == 0;
    try {
        InternalOpen();
        CursorOpened();
        FWindow.Reload(0, 0);
    } catch (...) {
        ReleaseCursor();
        throw;
    }
    FBof = true;
    FEof = IsEmpty();
    SetState(dsBrowse);
}

void TDataSet::InternalOpen()
{
    if (FDefaultFields)
        FFields.Clear();
    InternalInitFieldDefs();
    if (FDefaultFields)
        CreateFields();
    AfterCreateFields();
    FFields.Bind();
}

void TDataSet::CloseCursor()
{
    if (!GetActive())
        return;
    DataEvent(deReleaseRecords);
    ReleaseCursor();
    DataEvent(deUpdateState);
}

void TDataSet::ReleaseCursor()
{
    FState = dsInactive;
    FCursorOpen = false;
    FModified = false;
    FUnreadIndex = 0;
    FEnableEvent = deLayoutChange;
    FOldBuffer.reset();
    FWindow.Clear();
    ResetEnds();
    InternalClose();
    FFields.Unbind();
    if (std::exchange(FDefaultFields, false))
        FFields.Clear();
}

void TDataSet::Shutdown() noexcept
{
    Guard([this] { CloseCursor(); });
}

void TDataSet::Refresh()
{
    Fire(BeforeRefresh);
    CheckBrowseMode();
    {
        const QScopedValueRollback refreshing(FRefreshing, true);
        InternalRefresh();
    }
    Resync();
    Fire(AfterRefresh);
}

void TDataSet::RefreshUnasked(const std::function<void()>& refresh)
{
    RefreshKeepingChoice([&] {
        const QScopedValueRollback unasked(FRefreshedUnasked, true);
        refresh();
    });
}

void TDataSet::RefreshKeepingChoice(const std::function<void()>& refresh)
{
    const bool hadRows = !IsEmpty();
    const TBookmark current = GetBookmark();
    const QString formerReason = FUnchosenReason;
    const QString changed = Localize("The records have been changed meanwhile. Please select the one that you mean.");
    try {
        refresh();
    } catch (...) {
        // Rows that could not be read may be back later, with another record in that place.
        if (GetActive() && !current.isEmpty() && !IsAt(current))
            LoseChoice(changed);
        throw;
    }
    if (!GetActive() || IsEmpty())
        return;
    if (!hadRows)
        LoseChoice(changed);
    else if (!current.isEmpty() && !IsAt(current))
        LoseChoice(Localize("The record that was selected is gone: it has been deleted or changed meanwhile. "
                            "Please select the one that you mean."));
    else
        SetUnchosenReason(formerReason);
}

void TDataSet::SetUnchosenReason(const QString& reason)
{
    const bool wasChosen = IsRowChosen();
    FUnchosenReason = reason;
    if (IsRowChosen() != wasChosen)
        DataEvent(deDataSetScroll);
}

void TDataSet::CheckRowIsChosen() const
{
    if (!IsEditing() && !FUnchosenReason.isEmpty())
        throw EDatabaseError(FUnchosenReason);
}

void TDataSet::SetState(TDataSetState state)
{
    if (std::exchange(FState, state) != state)
        DataEvent(deUpdateState);
}

void TDataSet::CheckActive() const
{
    if (!GetActive())
        throw EDatabaseError(Localize("Cannot perform this operation on a closed dataset"));
}

void TDataSet::CheckInactive() const
{
    if (GetActive())
        throw EDatabaseError(Localize("Cannot perform this operation on an open dataset"));
}

/// A handler may ask the user, and while that window is open anything can close the dataset.
void TDataSet::FireBefore(const TDataSetNotifyEvent& event)
{
    Fire(event);
    CheckActive();
}

void TDataSet::DoBeforeClose()
{
    Fire(BeforeClose);
}

void TDataSet::DoAfterOpen()
{
    Fire(AfterOpen);
}

TField& TDataSet::FieldByName(const QString& name) const
{
    if (TField* field = FindField(name))
        return *field;
    throw EDatabaseError(Localize("Field '%s' not found", name));
}

QList<TField*> TDataSet::GetFieldList(const QString& fieldNames) const
{
    QList<TField*> fields;
    for (const QString& name : fieldNames.split(u';', Qt::SkipEmptyParts))
        fields.append(&FieldByName(Trim(name)));
    return fields;
}

QVariantList TDataSet::GetFieldValues(const QString& fieldNames) const
{
    QVariantList values;
    for (const TField* field : GetFieldList(fieldNames))
        values.append(field->GetAsVariant());
    return values;
}

QVariant TDataSet::FieldValues(const QString& fieldNames) const
{
    const QVariantList values = GetFieldValues(fieldNames);
    return values.size() > 1 ? QVariant(values) : values.value(0);
}

TField& TDataSet::AddField(const QString& name, TFieldType type, int size)
{
    const TFieldClass fieldClass = GetFieldClass(type);
    if (!fieldClass)
        throw EDatabaseError(Localize("Field '%s' is of an unsupported type: %s", name, FieldTypeName(type)));
    std::unique_ptr<TField> field = fieldClass(type);
    field->SetFieldName(name);
    field->SetSize(size);
    return FFields.Add(std::move(field));
}

TFieldDefs& TDataSet::GetFieldDefs()
{
    if (!FFieldDefs)
        FFieldDefs = CreateFieldDefs();
    return *FFieldDefs;
}

void TDataSet::UpdateFieldDefs()
{
    if (!FCursorOpen)
        InternalInitFieldDefs();
}

void TDataSet::CreateFields()
{
    for (const auto& def : GetFieldDefs()) {
        if (def->Attributes.testFlag(faHiddenCol) || !GetFieldClass(def->DataType))
            continue;
        TField& field = AddField(def->Name, def->DataType, def->Size);
        field.SetPrecision(def->Precision);
        field.SetRequired(def->GetRequired());
        field.SetReadOnly(def->Attributes.testFlag(faReadonly));
    }
}

TRecordBuffer* TDataSet::GetOldRecord() const
{
    return IsEditing() && !FTempRecord ? FOldBuffer.get() : GetActiveRecord();
}

QVariant TDataSet::GetFieldData(const TField& field)
{
    const TRecordBuffer* record = GetActiveRecord();
    return record ? record->GetField(field) : QVariant();
}

QVariant TDataSet::GetOldFieldData(const TField& field)
{
    TRecordBuffer* record = GetOldRecord();
    if (!record)
        return {};
    const TTempState state(*this, dsOldValue, *record);
    return GetFieldData(field);
}

void TDataSet::CalculateFields(TRecordBuffer& record)
{
    if (!OnCalcFields)
        return;
    const TTempState state(*this, dsCalcFields, record);
    for (const TField* field : FFields)
        if (field->GetFieldKind() == fkCalculated)
            record.SetField(*field, {});
    OnCalcFields(this);
}

TDataSet::TTempState::TTempState(TDataSet& dataSet, TDataSetState state, TRecordBuffer& record)
    : FDataSet(dataSet), FFormerState(std::exchange(dataSet.FTempState, state)),
      FFormerRecord(std::exchange(dataSet.FTempRecord, &record))
{}

TDataSet::TTempState::~TTempState()
{
    FDataSet.FTempState = FFormerState;
    FDataSet.FTempRecord = FFormerRecord;
}

void TDataSet::DisableControls()
{
    if (FDisableCount++ > 0)
        return;
    FStateWhenDisabled = FState;
    FEnableEvent = deDataSetChange;
    DataEvent(deDisabledStateChange);
}

void TDataSet::EnableControls()
{
    if (FDisableCount == 0 || --FDisableCount > 0)
        return;
    DataEvent(deDisabledStateChange);
    const bool stayedOpen = FStateWhenDisabled != dsInactive && GetActive();
    // Also when the state is the former one again: a source attached meanwhile has seen another.
    DataEvent(deUpdateState);
    if (stayedOpen)
        DataEvent(FEnableEvent);
}

void TDataSet::DataEvent(TDataEvent event, TField* field)
{
    if (event == deLayoutChange)
        FEnableEvent = deLayoutChange;
    if (FDataSources.isEmpty() || (ControlsDisabled() && event != deDisabledStateChange && event != deReleaseRecords))
        return;
    // Listeners may destroy sources or give them another dataset.
    const QList<QPointer<TDataSource>> sources = FDataSources;
    for (TDataSource* source : sources)
        if (source && source->GetDataSet() == this)
            source->DataEvent(event, field);
}

void TDataSet::UpdateBufferCount()
{
    int count = 1;
    for (const TDataSource* source : std::as_const(FDataSources))
        count = std::max(count, source->GetBufferCount());
    const bool grows = count > FWindow.GetCapacity();
    FWindow.SetCapacity(count);
    // Behind a row being inserted, the indexes of the window are one ahead of the stored rows.
    if (grows && FState != dsInsert)
        FWindow.Fill();
}

TControlsDisabled::TControlsDisabled(TDataSet& dataSet) : FDataSet(&dataSet)
{
    // A constructor that raised would leave the controls disabled for good.
    Guard([&] { dataSet.DisableControls(); });
}

TControlsDisabled::~TControlsDisabled()
{
    if (FDataSet)
        Guard([this] { FDataSet->EnableControls(); });
}
