#pragma once

#include "platform/data/Field.h"
#include "platform/data/RecordBuffer.h"
#include "platform/rtl/Exceptions.h"

#include <QList>

#include <array>
#include <variant>

class QIODevice;
class TDLDataSetData;
class TDLRecData;

/// A calculated field of this name shows each record's number.
inline const QString RowIndexFieldName = QStringLiteral("{57B7525E-9944-428E-A7B5-2C932F2035E7}");

/// How one record knows its bookmark; each kind of store has its own. Owned by the record.
class TBookmarkData {
public:
    virtual ~TBookmarkData() = default;

    virtual TBookmark GetBookmark(const TDLRecData& record) const = 0;
    /// The record has just become a copy of `stored`, which stands at `position` in its store.
    virtual void UpdateBookmark(const TDLRecData& stored, qint64 position) = 0;
    virtual std::unique_ptr<TBookmarkData> Clone() const = 0;
};

/// One row of a TDLDataSet, in its store or as a record buffer: for each field some bytes and three
/// separate bits (has data, full data, modified). Text is UTF-16, numbers are little-endian.
/// Copies share their values until one of them changes. Made by the store and used on the main thread,
/// only with fields of the store's dataset and only while that is open; it may be destroyed later.
class TDLRecData : public TRecordBuffer {
public:
    explicit TDLRecData(TDLDataSetData& dataSetData);
    ~TDLRecData() override;

    TDLDataSetData& GetDataSetData() const { return FDataSetData; }
    static bool IsRowIndexField(const TField& field);

    /// Makes every value Null and unmodified.
    virtual void Init();
    /// Takes all values, marked modified, but neither bookmark nor index.
    virtual void Assign(const TDLRecData& source);
    /// The same from a record of another dataset, for the fields that have a namesake here.
    void CopyFrom(const TDLRecData& source);
    virtual void CopyField(const TDLRecData& source, const TField& field, const TField& sourceField);

    QVariant GetField(const TField& field) const override;
    /// Sets all three bits.
    void SetField(const TField& field, const QVariant& value) override;
    /// Null is less than every value; all but numbers and Booleans compare by their bytes, empty last.
    int CompareTo(const TDLRecData& other, const TField& field) const;

    bool GetHasData(const TField& field) const override { return HasFlag(field, HasDataFlag); }
    void SetHasData(const TField& field, bool value) { SetFlag(field, HasDataFlag, value); }
    /// Null counts as whole.
    bool GetFullData(const TField& field) const override { return HasFlag(field, FullDataFlag) || !GetHasData(field); }
    void SetFullData(const TField& field, bool value) { SetFlag(field, FullDataFlag, value); }
    bool GetModified(const TField& field) const { return FAllModified || HasFlag(field, ModifiedFlag); }
    void SetModified(const TField& field, bool value);
    void ClearModifiedFlag();

    // The stored bytes. The setters mark the value whole and, but for SetNativeData, leave the other bits.
    /// Valid until the record changes.
    QByteArrayView GetRawView(const TField& field) const { return Cell(field).View(); }
    QByteArray GetRawData(const TField& field) const;
    void SetRawData(const TField& field, const QByteArray& value);
    void SetData(const TField& field, QByteArrayView value);
    QString GetAsString(const TField& field) const;
    void SetAsString(const TField& field, const QString& value);
    bool GetAsBoolean(const TField& field) const;
    void SetAsBoolean(const TField& field, bool value);
    /// What a blob stream reads and writes.
    virtual QByteArray GetBlobData(const TField& field) const { return GetRawData(field); }
    virtual void SetBlobData(const TField& field, const QByteArray& value) { SetRawData(field, value); }
    /// The bytes as the database keeps them. Setting marks the value modified.
    virtual QByteArray GetNativeData(const TField& field) const { return GetRawData(field); }
    virtual void SetNativeData(const TField& field, const QByteArray& value);

    /// One byte beside each value, 0 after Init, in which a derived record says how to read the bytes.
    /// It travels with the value through copies and bookmarks; below 255.
    quint8 GetTag(const TField& field) const { return Cell(field).Tag; }
    void SetTag(const TField& field, quint8 tag) { WritableCell(field).Tag = tag; }
    /// For row loaders, in one step: a whole value that is not Null. The modified bit stays.
    void LoadValue(const TField& field, QByteArrayView bytes, quint8 tag);

    /// Drops the bytes: the value stays not Null and has to be fetched again.
    void DiscardData(const TField& field);
    /// Allows DiscardBlobs to drop this value, which can be fetched again, until it is written next.
    void MarkDiscardable(const TField& field) { SetFlag(field, DiscardableFlag, true); }
    /// The bytes of the values that do not fit into the record itself.
    qint64 GetLargeValuesSize() const;
    /// The bytes that DiscardBlobs would free.
    qint64 TotalBlobSize() const;
    void DiscardBlobs();

    /// The record's number as the dataset counts, from 1. Setting it is the only way to write the field
    /// named RowIndexFieldName.
    qint64 GetIndex() const { return FIndex; }
    virtual void SetIndex(qint64 index);

    TBookmark GetBookmark() const override;
    TBookmarkData& GetBookmarkData() const { return *FBookmarkData; }
    void SetBookmarkData(std::unique_ptr<TBookmarkData> data) { FBookmarkData = std::move(data); }
    std::unique_ptr<TRecordBuffer> Clone() const override;

    /// For each field its flags (1 byte), the length (4 bytes) and the bytes.
    void SaveToStream(QIODevice& stream) const;
    /// Raises EStreamError, and changes nothing, when the stream holds less than it claims.
    void LoadFromStream(QIODevice& stream);

private:
    friend class TBlobCache;

    enum TFlag : quint8 { HasDataFlag = 1, FullDataFlag = 2, ModifiedFlag = 4, DiscardableFlag = 8 };

    /// Numbers and short texts lie in the cell itself: most rows then cost one allocation, not one a value.
    struct TCell {
        struct TSmall {
            std::array<char, 39> Data; // enough for a date with its time
            quint8 Size;
        };

        const QByteArray* Large() const { return std::get_if<QByteArray>(&Bytes); }
        QByteArrayView View() const
        {
            const TSmall* small = std::get_if<TSmall>(&Bytes);
            return small ? QByteArrayView(small->Data.data(), small->Size) : *Large();
        }
        void Store(QByteArrayView bytes);
        void Share(const QByteArray& bytes);
        void StoreValue(TFieldType type, const QVariant& value);
        void Discard();

        [[no_unique_address]] std::variant<TSmall, QByteArray> Bytes = TSmall{};
        quint8 Flags = 0;
        quint8 Tag = 0;
    };

#ifdef NDEBUG
    static constexpr bool ChecksValidity = false;
#else
    static constexpr bool ChecksValidity = true;
#endif

    void CheckValid() const;
    int GetFieldIndex(const TField& field) const
    {
        if constexpr (ChecksValidity)
            CheckValid();
        const int index = field.GetValueIndex();
        Assert(index >= 0 && index < FCells.size(), "The record has no such field");
        return index;
    }
    const TCell& Cell(const TField& field) const
    {
        return FCells.at(GetFieldIndex(field));
    }
    TCell& WritableCell(const TField& field)
    {
        return FCells[GetFieldIndex(field)];
    }
    TCell* CellToWrite(const TField& field);
    bool HasFlag(const TField& field, TFlag flag) const
    {
        return (Cell(field).Flags & flag) != 0;
    }
    void SetFlag(const TField& field, TFlag flag, bool value);

    TDLDataSetData& FDataSetData;
    QList<TCell> FCells;
    std::unique_ptr<TBookmarkData> FBookmarkData;
    qint64 FIndex = 0;
    bool FAllModified = false; // stands for every cell's bit, so that Assign need not touch the cells
    bool FInBlobCache = false;
};

/// Creates a record for a store.
using TDLRecDataClass = std::unique_ptr<TDLRecData> (*)(TDLDataSetData& dataSetData);

template <class TConcreteRecData>
std::unique_ptr<TDLRecData> RecDataClassOf(TDLDataSetData& dataSetData)
{
    return std::make_unique<TConcreteRecData>(dataSetData);
}
