#include "lumbra/formats/RowSnapshot.h"

#include "lumbra/core/values/DataConversion.h"

namespace {

constexpr qsizetype BlockSize = 1 << 20;

/// Stands before a value's reading and its data. Every piece has an even size, so texts can be read in place.
struct THead {
    TExportValue::TKind Kind;
    /// In characters; those of a date or a GUID are few.
    quint8 ReadingSize;
};

bool HasSize(TExportValue::TKind kind)
{
    using enum TExportValue::TKind;
    return kind == Text || kind == RawText || kind == Blob;
}

void Pack(QByteArray& block, const TExportValue& value)
{
    Assert(value.Reading.size() <= std::numeric_limits<quint8>::max());
    block.append(RawBytesOf(THead{value.Kind, quint8(value.Reading.size())}));
    if (value.Kind == TExportValue::TKind::Null)
        return;
    block.append(QByteArrayView(reinterpret_cast<const char*>(value.Reading.data()), value.Reading.size() * 2));
    if (HasSize(value.Kind))
        block.append(RawBytesOf(quint32(value.Data.size())));
    block.append(value.Data);
    if (value.Data.size() % 2 != 0)
        block.append('\0');
}

TExportValue Unpack(const char*& next)
{
    const auto take = [&next](qsizetype size) { return std::exchange(next, next + size + size % 2); };
    const auto head = qFromUnaligned<THead>(take(sizeof(THead)));
    TExportValue value{head.Kind, {}, {}};
    if (value.Kind == TExportValue::TKind::Null)
        return value;
    if (head.ReadingSize > 0)
        value.Reading = {reinterpret_cast<const QChar*>(take(head.ReadingSize * 2)), qsizetype(head.ReadingSize)};
    const qsizetype size = HasSize(value.Kind) ? qFromUnaligned<quint32>(take(sizeof(quint32))) : sizeof(qint64);
    value.Data = {take(size), size};
    return value;
}

} // namespace

TRowSnapshot::TRowSnapshot(const IRowSource& source) : FColumns(source.GetColumns()), FBlocks(1)
{
    source.ForEachRow([this](TExportRow row) {
        if (FBlocks.back().size() >= BlockSize) {
            FBlocks.back().squeeze();
            FBlocks.emplace_back().reserve(2 * BlockSize);
        }
        for (const TExportValue& value : row)
            Pack(FBlocks.back(), value);
    });
}

void TRowSnapshot::ForEachRow(const std::function<void(TExportRow)>& visit) const
{
    std::vector<TExportValue> row(FColumns.size());
    for (const QByteArray& block : FBlocks) {
        for (const char* next = block.begin(); next != block.end();) {
            for (TExportValue& value : row)
                value = Unpack(next);
            visit(row);
        }
    }
}
