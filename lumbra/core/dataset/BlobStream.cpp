#include "lumbra/core/dataset/BlobStream.h"

#include "platform/rtl/Guard.h"
#include "platform/rtl/Localize.h"

namespace {

TDLDataSet& DataSetOf(const TField& field)
{
    auto* dataSet = qobject_cast<TDLDataSet*>(field.GetDataSet());
    Assert(dataSet != nullptr, "A blob stream needs a field of a TDLDataSet");
    return *dataSet;
}

[[noreturn]] void FailNotEditing()
{
    throw Exception(Localize("Not editing "));
}

} // namespace

TDLBlobStream::TDLBlobStream(TField& field, TBlobStreamMode mode) : FField(&field), FModified(mode == bmWrite)
{
    TDLDataSet& dataSet = DataSetOf(field);
    if (mode != bmRead && field.GetReadOnly())
        throw Exception(Localize("Field is ReadOnly %s", field.GetDisplayName()));
    if (mode != bmRead && !dataSet.IsEditing())
        FailNotEditing();

    if (mode != bmWrite && !field.IsNull()) {
        dataSet.RequireFullData(field);
        setData(dataSet.GetActiveRecData()->GetBlobData(field));
    }
    FEditNumber = dataSet.FEditNumber;
    open(mode == bmRead ? ReadOnly : ReadWrite);
}

TDLBlobStream::~TDLBlobStream()
{
    if (FModified)
        Guard([this] { WriteBack(); });
}

void TDLBlobStream::WriteBack()
{
    // By now another record may be in editing, and the bytes are not meant for that one.
    if (!FField || !DataSetOf(*FField).IsEditing() || DataSetOf(*FField).FEditNumber != FEditNumber)
        FailNotEditing();
    DataSetOf(*FField).StoreFieldData(*FField, data(), &TDLRecData::SetBlobData);
}

void TDLBlobStream::Truncate()
{
    Assert(isWritable(), "The blob stream is open for reading only");
    buffer().truncate(pos());
    FModified = true;
}

qint64 TDLBlobStream::writeData(const char* data, qint64 size)
{
    FModified = true;
    return QBuffer::writeData(data, size);
}
