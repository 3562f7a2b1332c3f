#pragma once

#include "lumbra/core/dataset/RecData.h"
#include "lumbra/sqlite/Storage.h"

class TEncoding;

/// One row that came from SQLite. Each value keeps the storage class it came with and is converted only when
/// it is read, so what does not fit its field's type goes back to the database unchanged. Reading never fails:
/// such a value reads as 0, false or the null GUID, and IsSuspicious says so; its text is that of what is stored.
class TDLSQLiteRecData : public TDLRecData {
public:
    using TDLRecData::TDLRecData;

    /// Up to this size a blob always comes with its row.
    static constexpr qsizetype LargestSmallBlob = 255;

    /// The class in which a value of that field type is written.
    static TStorageClass DefaultStorageClass(TFieldType type);
    TStorageClass GetStorageClass(const TField& field) const;
    /// The value is a text whose bytes are no valid UTF-8, and are held as they are.
    bool HoldsRawText(const TField& field) const;
    void SetStorageClass(const TField& field, TStorageClass value) { SetTag(field, quint8(value)); }

    /// As it is stored: Null, qint64, double, QString, TRawText or QByteArray. A blob that is not loaded is empty.
    QVariant GetActualValue(const TField& field) const;
    /// Takes a value in one of those forms; whether the field counts as modified does not change.
    void LoadActualValue(const TField& field, const QVariant& value);
    /// For row loaders: the text of these bytes, valid UTF-8 or not.
    void LoadText(const TField& field, QByteArrayView bytes);
    /// The stored value as text, with numbers in date fields shown as dates; empty for Null and for blobs.
    QString GetActualDisplayValue(const TField& field) const;

    /// The same for equal values, in whatever form a number is held. Blobs that need not come with their row count as
    /// equal.
    size_t GetDigest(const TField& field) const;

    /// Where the row stood in its statement's result when it was read; -1 for a row that was typed.
    qint64 GetSourceRow() const { return FSourceRow; }
    void SetSourceRow(qint64 row) { FSourceRow = row; }

    void Init() override;
    void Assign(const TDLRecData& source) override;
    QVariant GetField(const TField& field) const override;
    void SetField(const TField& field, const QVariant& value) override;
    bool IsSuspicious(const TField& field) const override;
    std::optional<bool> HoldsBytes(const TField& field) const override;
    std::optional<QString> GetStoredText(const TField& field) const override;
    QByteArray GetBlobData(const TField& field) const override;
    void SetBlobData(const TField& field, const QByteArray& value) override;
    /// Text is in the encoding of the database.
    QByteArray GetNativeData(const TField& field) const override;
    void SetNativeData(const TField& field, const QByteArray& value) override;

private:
    bool FitsNumberField(const TField& field) const;
    QString ReadText(const TField& field) const;
    qint64 ReadInteger(const TField& field) const;
    double ReadFloat(const TField& field) const;
    bool ReadBoolean(const TField& field) const;
    std::optional<TDateTime> ReadDateTime(const TField& field) const;
    std::optional<QUuid> ReadGUID(const TField& field) const;
    TEncoding GetEncoding() const;

    qint64 FSourceRow = -1;
};
