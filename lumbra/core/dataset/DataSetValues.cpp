#include "lumbra/core/dataset/DataSet.h"

#include "lumbra/core/dataset/BlobStream.h"
#include "platform/rtl/Localize.h"
#include "platform/rtl/Text.h"

namespace {

void CheckSourceOpen(const TDataSet& source)
{
    if (!source.GetActive())
        throw Exception(Localize("Source dataset closed"));
}

QString QuotedIf(TTextQuoting quoting, const QString& text)
{
    return quoting == TTextQuoting::SqlLiteral ? QuotedStr(text) : text;
}

} // namespace

QVariant TDLDataSet::GetFieldData(const TField& field)
{
    if (const TDLRecData* record = GetActiveRecData(); record && !record->GetFullData(field))
        RequireFullData(field);
    return TDataSet::GetFieldData(field);
}

bool TDLDataSet::HasFullData(const TField& field) const
{
    const TDLRecData* record = GetActiveRecData();
    return record && record->GetFullData(field);
}

void TDLDataSet::RequireFullData(const TField& field)
{
    if (!RequestFullData(field))
        throw EDatabaseError(Localize("Could not load data for field [%s]", field.GetFieldName()));
}

bool TDLDataSet::CanReloadField(const TField& field) const
{
    return field.GetFieldKind() == fkData && !GetKeyFields().contains(&field);
}

void TDLDataSet::DiscardData(const TField& field)
{
    if (GetState() == dsBrowse && !field.IsNull() && FRecs->DiscardData(GetStorePosition(), field))
        GetActiveRecData()->DiscardData(field);
}

void TDLDataSet::DiscardData(TFieldTypes types)
{
    for (const TField* field : GetFields())
        if (types.Contains(field->GetDataType()))
            DiscardData(*field);
}

std::optional<QByteArray> TDLDataSet::GetRawFieldData(const TField& field) const
{
    return field.IsNull() ? std::nullopt : std::optional(GetActiveRecData()->GetRawData(field));
}

std::optional<QByteArray> TDLDataSet::GetNativeFieldData(const TField& field) const
{
    return field.IsNull() ? std::nullopt : std::optional(GetActiveRecData()->GetNativeData(field));
}

void TDLDataSet::SetRawFieldData(TField& field, const std::optional<QByteArray>& data)
{
    // Bytes that replace a Null need a tag, which only SetBlobData gives them.
    StoreFieldData(field, data, field.IsNull() ? &TDLRecData::SetBlobData : &TDLRecData::SetRawData);
}

void TDLDataSet::SetNativeFieldData(TField& field, const std::optional<QByteArray>& data)
{
    StoreFieldData(field, data, &TDLRecData::SetNativeData);
}

void TDLDataSet::StoreFieldData(TField& field, const std::optional<QByteArray>& data, TDataSetter setter)
{
    if (!data)
        return SetFieldData(field, {});
    CheckFieldsWritable();
    TDLRecData& record = *GetActiveRecData();
    (record.*setter)(field, *data);
    record.SetHasData(field, true);
    record.SetModified(field, true);
    FieldChanged(field);
}

std::unique_ptr<TDLBlobStream> TDLDataSet::CreateBlobStream(TField& field, TBlobStreamMode mode)
{
    if (!field.IsBlob())
        throw Exception(Localize("Not a blob field"));
    return std::make_unique<TDLBlobStream>(field, mode);
}

QString TDLDataSet::GetGUIDFieldAsString(const TField& field, TTextQuoting quoting) const
{
    return QuotedIf(quoting, field.GetAsString());
}

void TDLDataSet::CopyRecord(TDataSet& source)
{
    CheckSourceOpen(source);
    std::vector<std::pair<TField*, QVariant>> values;
    for (const TField* sourceField : source.GetFields())
        if (TField* field = FindField(sourceField->GetFieldName()))
            values.emplace_back(field, sourceField->GetAsVariant());

    AppendFilled([&] {
        for (const auto& [field, value] : values)
            field->SetAsVariant(value);
    });
}

void TDLDataSet::CopyRecs(TDataSet& source)
{
    CheckSourceOpen(source);
    Assert(&source != this, "A dataset cannot copy its records from itself");
    Open();
    const TControlsDisabled disabled(source);
    const qint64 recNo = source.GetRecordIndex() + 1;
    for (source.First(); !source.Eof(); source.Next())
        CopyRecord(source);
    source.SetRecNo(recNo);
}

QString GetFieldText(const TField& field, TTextQuoting quoting)
{
    const auto* dataSet = qobject_cast<const TDLDataSet*>(field.GetDataSet());
    return dataSet ? dataSet->GetGUIDFieldAsString(field, quoting) : QuotedIf(quoting, field.GetAsString());
}
