#include "lumbra/formats/RowSource.h"

#include "lumbra/core/values/DataConversion.h"
#include "lumbra/sqlite/dataset/SQLDataSet.h"

using enum TExportValue::TKind;

namespace {

/// Reads one field of record after record, and owns what its latest value refers to.
class TValueReader {
public:
    explicit TValueReader(const TField& field) : FField(field) {}

    TExportValue Read(const TDLSQLiteRecData& record)
    {
        const TFieldType type = FField.GetDataType();
        const TStorageClass storage = record.GetStorageClass(FField);
        TExportValue value{KindOf(storage, record.HoldsRawText(FField)), record.GetRawView(FField), {}};
        const bool isNumber = value.Kind == Integer || value.Kind == Real;
        if (value.Kind == Integer && value.Data.size() != sizeof(qint64))
            value.Data = FData = Int64ToBytes(BytesToInt64(value.Data));
        if ((isNumber && DateTimeFieldTypes.Contains(type)) ||
            (type == ftGuid && value.Kind == Blob && !FField.IsBinaryIn(record)))
            value.Reading = FReading = FField.TextIn(record, TTextForm::Edit);
        return value;
    }

    /// A value of any other dataset counts as stored the way that SQLite would get it.
    TExportValue Read(const TRecordBuffer& record)
    {
        const TFieldType type = FField.GetDataType();
        const QVariant typed = record.GetField(FField);
        const std::optional<QVariant> storable = ToStoredValue(type, typed, StorageOptions());
        const QVariant stored = storable ? *storable : QVariant(VarToBytes(typed));
        TExportValue value{KindOf(StorageClassOf(stored), false), {}, {}};
        value.Data = FData = value.Kind == Integer ? Int64ToBytes(stored.toLongLong())
                             : value.Kind == Real  ? DoubleToBytes(stored.toDouble())
                             : value.Kind == Text  ? StringToBytes(stored.toString())
                                                   : stored.toByteArray();
        if (value.Kind != Null && (DateTimeFieldTypes + TFieldTypes{ftBoolean, ftGuid}).Contains(type))
            value.Reading = FReading = FField.TextIn(record, TTextForm::Edit);
        return value;
    }

private:
    static TExportValue::TKind KindOf(TStorageClass storage, bool rawText)
    {
        switch (storage) {
        case TStorageClass::Integer: return Integer;
        case TStorageClass::Float: return Real;
        case TStorageClass::Text: return rawText ? RawText : Text;
        case TStorageClass::Blob: return Blob;
        default: return Null;
        }
    }

    const TField& FField;
    QByteArray FData;
    QString FReading;
};

/// Fetches the values that records have left behind. Only the current record can, so the cursor moves, unseen.
class TValueFetcher {
public:
    explicit TValueFetcher(TDataSet& dataSet) : FDataSet(dataSet), FStart(dataSet.GetBookmark()) {}

    /// The record itself, or the current one when that had to fetch.
    const TRecordBuffer& Complete(const TRecordBuffer& record, const QList<TField*>& fields)
    {
        if (std::ranges::all_of(fields, [&](const TField* field) { return record.GetFullData(*field); }))
            return record;
        if (const TBookmark bookmark = record.GetBookmark(); bookmark != FDataSet.GetBookmark()) {
            if (!FDisabled)
                FDisabled.emplace(FDataSet);
            FDataSet.GotoBookmark(bookmark);
        }
        for (const TField* field : fields)
            CheckedCast<TDLDataSet>(&FDataSet)->RequireFullData(*field);
        return *FDataSet.GetActiveRecord();
    }

    void Return()
    {
        if (FDisabled && !FStart.isEmpty())
            FDataSet.TryGotoBookmark(FStart);
    }

private:
    TDataSet& FDataSet;
    TBookmark FStart;
    std::optional<TControlsDisabled> FDisabled;
};

} // namespace

QVariant TExportValue::ToVariant() const
{
    switch (Kind) {
    case Integer: return AsInteger();
    case Real: return AsReal();
    case Text: return AsText().toString();
    case RawText: return QVariant::fromValue(TRawText{Data.toByteArray()});
    case Blob: return Data.toByteArray();
    default: return {};
    }
}

void CheckReadCompleted(const TDataSet& dataSet)
{
    if (const auto* statement = qobject_cast<const TDLSQLDataSet*>(&dataSet); statement && statement->GetAborted())
        throw EAbort();
}

void ForEachRecord(TDataSet& dataSet, const TRecordVisitor& visit, qint64 first, qint64 count)
{
    constexpr qint64 PageSize = 512;
    for (qint64 done = 0; done < count;) {
        const qint64 wanted = std::max<qint64>(std::min({count - done, PageSize, dataSet.GetPageLimit()}), 1);
        const TRecordPage page = dataSet.ReadPage(first + done, int(wanted));
        if (std::ssize(page) < wanted) {
            CheckReadCompleted(dataSet);
            if (const auto* statement = qobject_cast<const TDLSQLDataSet*>(&dataSet))
                statement->CheckReadable();
        }
        if (page.empty())
            return;
        for (const auto& record : page)
            visit(*record);
        done += std::ssize(page);
    }
}

QList<TField*> ExportedFields(const TDataSet& dataSet)
{
    QList<TField*> fields;
    for (TField* field : dataSet.GetFields())
        if (field->GetVisible() && field->GetFieldKind() == fkData)
            fields.append(field);
    return fields;
}

TDataSetRows::TDataSetRows(TDataSet& dataSet, QList<TField*> fields, TRecordWalk walk)
    : FDataSet(dataSet), FFields(std::move(fields)), FWalk(std::move(walk))
{
    for (const TField* field : std::as_const(FFields)) {
        const QString name = TDLRecData::IsRowIndexField(*field) ? field->GetDisplayLabel() : field->GetFieldName();
        FColumns.append({name, field->GetDataType(), field->GetSize()});
    }
}

void TDataSetRows::ForEachRow(const std::function<void(TExportRow)>& visit) const
{
    std::vector<TValueReader> readers;
    for (const TField* field : FFields)
        readers.emplace_back(*field);
    std::vector<TExportValue> row(readers.size());
    const bool fromSQLite = qobject_cast<TDLSQLDataSet*>(&FDataSet) != nullptr;

    TValueFetcher fetcher(FDataSet);
    FWalk([&](const TRecordBuffer& found) {
        const TRecordBuffer& record = fetcher.Complete(found, FFields);
        for (size_t column = 0; column < row.size(); ++column)
            row[column] = fromSQLite ? readers[column].Read(static_cast<const TDLSQLiteRecData&>(record))
                                     : readers[column].Read(record);
        visit(row);
    });
    fetcher.Return();
}
