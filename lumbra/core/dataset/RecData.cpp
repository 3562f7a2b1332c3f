#include "lumbra/core/dataset/RecData.h"

#include "lumbra/core/dataset/BlobCache.h"
#include "lumbra/core/dataset/DataSet.h"
#include "lumbra/core/values/DataCompare.h"
#include "lumbra/core/values/DataConversion.h"
#include "platform/rtl/Localize.h"
#include "platform/rtl/Streams.h"
#include "platform/rtl/Text.h"

#include <QSet>

#include <cstring>
#include <limits>

namespace {

[[maybe_unused]] QSet<const TDLRecData*>& LiveRecords()
{
    static QSet<const TDLRecData*> records;
    return records;
}

[[noreturn]] void FailFieldType(TFieldType type)
{
    FailAssertion("Records hold no values of type " + FieldTypeName(type));
}

} // namespace

void TDLRecData::TCell::Store(QByteArrayView bytes)
{
    if (bytes.size() > qsizetype(sizeof(TSmall::Data)))
        return Share(bytes.toByteArray());
    TSmall* small = std::get_if<TSmall>(&Bytes);
    if (!small) {
        const auto former = std::exchange(Bytes, TSmall{}); // the bytes may be its own
        return Store(bytes);
    }
    // Numbers are most frequent, and with a size that is known they take one instruction.
    if (bytes.size() == sizeof(qint64))
        std::memmove(small->Data.data(), bytes.data(), sizeof(qint64));
    else
        std::ranges::copy(bytes, small->Data.begin());
    small->Size = quint8(bytes.size());
    Flags = (Flags | FullDataFlag) & ~DiscardableFlag;
}

void TDLRecData::TCell::Share(const QByteArray& bytes)
{
    // A null array would be read back as one, and a view of it would point nowhere.
    if (bytes.isEmpty())
        return Store({});
    Bytes = bytes;
    Flags = (Flags | FullDataFlag) & ~DiscardableFlag;
}

void TDLRecData::TCell::Discard()
{
    Store({});
    Flags &= ~FullDataFlag;
}

void TDLRecData::TCell::StoreValue(TFieldType type, const QVariant& value)
{
    switch (type) {
    case ftString:
    case ftMemo:
    case ftWideString:
    case ftWideMemo: return Store(RawBytesOf(VarToStr(value)));
    case ftInteger: return Store(RawBytesOf(qint32{VarToInt(value)}));
    case ftLargeint: return Store(RawBytesOf(VarToInt64(value)));
    case ftBoolean: return Store(RawBytesOf(quint8{VarToBool(value)}));
    case ftFloat: return Store(RawBytesOf(VarToDouble(value)));
    case ftCurrency: return Store(RawBytesOf(VarToCurrency(value).Scaled()));
    case ftDate:
    case ftTime:
    case ftDateTime: return Store(RawBytesOf(VarToDateTime(value).Value));
    case ftGuid: return Share(GUIDToBytes(value.toUuid()));
    case ftBlob:
    case ftGraphic: return Share(VarToBytes(value));
    default: FailFieldType(type);
    }
}

TDLRecData::TDLRecData(TDLDataSetData& dataSetData)
    : FDataSetData(dataSetData), FCells(dataSetData.GetDataSet().GetFieldCount())
{
    if constexpr (ChecksValidity)
        LiveRecords().insert(this);
}

TDLRecData::~TDLRecData()
{
    if (FInBlobCache)
        TBlobCache::Instance().Remove(*this);
    if constexpr (ChecksValidity)
        LiveRecords().remove(this);
}

void TDLRecData::CheckValid() const
{
    if constexpr (ChecksValidity)
        if (!LiveRecords().contains(this))
            throw Exception("Error 223. Accessing destroyed object.");
}

bool TDLRecData::IsRowIndexField(const TField& field)
{
    return SameText(field.GetFieldName(), RowIndexFieldName);
}

/// Null for the row-index field, which takes no values.
TDLRecData::TCell* TDLRecData::CellToWrite(const TField& field)
{
    return &field == FDataSetData.GetRowIndexField() ? nullptr : &WritableCell(field);
}

void TDLRecData::Init()
{
    CheckValid();
    FCells.fill({});
    FAllModified = false;
}

void TDLRecData::Assign(const TDLRecData& source)
{
    source.CheckValid();
    Assert(source.FCells.size() == FCells.size(), "The records have different fields");
    FCells = source.FCells;
    FAllModified = true;
}

void TDLRecData::CopyFrom(const TDLRecData& source)
{
    for (const TField* sourceField : source.FDataSetData.GetDataSet().GetFields())
        if (const TField* field = FDataSetData.GetDataSet().FindField(sourceField->GetFieldName()))
            CopyField(source, *field, *sourceField);
}

void TDLRecData::CopyField(const TDLRecData& source, const TField& field, const TField& sourceField)
{
    TCell copy = source.Cell(sourceField);
    copy.Flags = (copy.Flags | ModifiedFlag) & ~DiscardableFlag;
    if (TCell* cell = CellToWrite(field))
        *cell = std::move(copy);
}

std::unique_ptr<TRecordBuffer> TDLRecData::Clone() const
{
    std::unique_ptr<TDLRecData> clone = FDataSetData.GetDataSet().CreateRecData();
    clone->Assign(*this);
    clone->SetBookmarkFlag(GetBookmarkFlag());
    clone->FBookmarkData = FBookmarkData->Clone();
    clone->FIndex = FIndex;
    return clone;
}

QVariant TDLRecData::GetField(const TField& field) const
{
    const TCell& cell = Cell(field);
    if (!(cell.Flags & HasDataFlag))
        return {};
    const QByteArrayView bytes = cell.View();
    switch (field.GetDataType()) {
    case ftString:
    case ftMemo:
    case ftWideString:
    case ftWideMemo: return BytesToString(bytes);
    case ftInteger: return qint64{BytesToInteger(bytes)};
    case ftLargeint: return BytesToInt64(bytes);
    case ftBoolean: return BytesToByte(bytes) != 0;
    case ftFloat: return BytesToDouble(bytes);
    case ftCurrency: return VarFrom(BytesToCurrency(bytes));
    case ftDate:
    case ftTime:
    case ftDateTime: return VarFrom(BytesToDateTime(bytes));
    case ftGuid: return BytesToGUID(bytes);
    case ftBlob:
    case ftGraphic: return GetRawData(field);
    default: FailFieldType(field.GetDataType());
    }
}

void TDLRecData::SetField(const TField& field, const QVariant& value)
{
    TCell* cell = CellToWrite(field);
    if (!cell)
        return;
    if (VarIsNull(value)) {
        *cell = {};
    } else {
        cell->StoreValue(field.GetDataType(), value);
        cell->Flags |= HasDataFlag;
    }
    cell->Flags |= FullDataFlag | ModifiedFlag;
}

int TDLRecData::CompareTo(const TDLRecData& other, const TField& field) const
{
    const bool hasData = GetHasData(field);
    const bool otherHasData = other.GetHasData(field);
    if (!hasData || !otherHasData)
        return int{hasData} - int{otherHasData};

    const QByteArrayView a = GetRawView(field);
    const QByteArrayView b = other.GetRawView(field);
    switch (field.GetDataType()) {
    case ftInteger: return CompareInteger(BytesToInteger(a), BytesToInteger(b));
    case ftLargeint:
    case ftCurrency: return CompareInt64(BytesToInt64(a), BytesToInt64(b));
    case ftFloat:
    case ftDate:
    case ftTime:
    case ftDateTime: return CompareDouble(BytesToDouble(a), BytesToDouble(b));
    case ftBoolean: return CompareBoolean(BytesToByte(a), BytesToByte(b));
    default: return CompareBytes(a, b);
    }
}

void TDLRecData::SetFlag(const TField& field, TFlag flag, bool value)
{
    if (TCell* cell = CellToWrite(field))
        cell->Flags = value ? cell->Flags | flag : cell->Flags & ~flag;
}

void TDLRecData::SetModified(const TField& field, bool value)
{
    if (!value && std::exchange(FAllModified, false))
        for (TCell& cell : FCells)
            cell.Flags |= ModifiedFlag;
    SetFlag(field, ModifiedFlag, value);
}

void TDLRecData::ClearModifiedFlag()
{
    CheckValid();
    FAllModified = false;
    for (TCell& cell : FCells)
        cell.Flags &= ~ModifiedFlag;
}

QByteArray TDLRecData::GetRawData(const TField& field) const
{
    const TCell& cell = Cell(field);
    return cell.Large() ? *cell.Large() : cell.View().toByteArray();
}

void TDLRecData::SetRawData(const TField& field, const QByteArray& value)
{
    if (TCell* cell = CellToWrite(field))
        cell->Share(value);
}

void TDLRecData::SetData(const TField& field, QByteArrayView value)
{
    if (TCell* cell = CellToWrite(field))
        cell->Store(value);
}

void TDLRecData::LoadValue(const TField& field, QByteArrayView bytes, quint8 tag)
{
    TCell& cell = WritableCell(field);
    cell.Store(bytes);
    cell.Flags |= HasDataFlag;
    cell.Tag = tag;
}

QString TDLRecData::GetAsString(const TField& field) const
{
    return BytesToString(GetRawView(field));
}

void TDLRecData::SetAsString(const TField& field, const QString& value)
{
    SetData(field, RawBytesOf(value));
}

bool TDLRecData::GetAsBoolean(const TField& field) const
{
    return BytesToByte(GetRawView(field)) != 0;
}

void TDLRecData::SetAsBoolean(const TField& field, bool value)
{
    SetData(field, RawBytesOf(quint8{value}));
}

void TDLRecData::SetNativeData(const TField& field, const QByteArray& value)
{
    SetRawData(field, value);
    SetModified(field, true);
}

void TDLRecData::DiscardData(const TField& field)
{
    if (TCell* cell = CellToWrite(field))
        cell->Discard();
}

qint64 TDLRecData::GetLargeValuesSize() const
{
    qint64 size = 0;
    for (const TCell& cell : FCells)
        size += cell.Large() ? cell.Large()->size() : 0;
    return size;
}

qint64 TDLRecData::TotalBlobSize() const
{
    qint64 size = 0;
    for (const TCell& cell : FCells)
        if (cell.Flags & DiscardableFlag)
            size += cell.View().size();
    return size;
}

void TDLRecData::DiscardBlobs()
{
    for (TCell& cell : FCells)
        if (cell.Flags & DiscardableFlag)
            cell.Discard();
}

void TDLRecData::SetIndex(qint64 index)
{
    FIndex = index;
    if (const TField* field = FDataSetData.GetRowIndexField())
        LoadValue(*field, RawBytesOf(index), GetTag(*field));
}

TBookmark TDLRecData::GetBookmark() const
{
    return FBookmarkData->GetBookmark(*this);
}

void TDLRecData::SaveToStream(QIODevice& stream) const
{
    CheckValid();
    for (const TCell& cell : FCells) {
        const QByteArrayView bytes = cell.View();
        if (bytes.size() > std::numeric_limits<qint32>::max())
            throw EStreamError(Localize("A value of %d bytes is too long for a record stream", bytes.size()));
        const quint8 flags = (cell.Flags & ~DiscardableFlag) | (FAllModified ? ModifiedFlag : 0);
        WriteBuffer(stream, RawBytesOf(flags));
        WriteBuffer(stream, RawBytesOf(qint32(bytes.size())));
        WriteBuffer(stream, bytes);
    }
}

void TDLRecData::LoadFromStream(QIODevice& stream)
{
    CheckValid();
    QList<TCell> cells(FCells.size());
    for (TCell& cell : cells) {
        const quint8 flags = BytesToByte(ReadBuffer(stream, sizeof(quint8)));
        const qint32 length = BytesToInteger(ReadBuffer(stream, sizeof(qint32)));
        cell.Share(ReadBuffer(stream, length));
        cell.Flags = flags & (HasDataFlag | FullDataFlag | ModifiedFlag);
    }
    FCells = std::move(cells);
    FAllModified = false;
}
