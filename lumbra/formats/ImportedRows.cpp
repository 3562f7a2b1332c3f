#include "lumbra/formats/ImportedRows.h"

#include "lumbra/core/Identifiers.h"
#include "lumbra/formats/JSONValues.h"
#include "lumbra/formats/TextImport.h"
#include "lumbra/formats/TextValues.h"
#include "lumbra/sqlite/dataset/SQLDataSet.h"
#include "platform/rtl/Guard.h"
#include "platform/rtl/Localize.h"
#include "platform/rtl/Text.h"

#include <QBuffer>

namespace {

/// A stream over bytes that are only read.
class TBytesStream : public QBuffer {
public:
    explicit TBytesStream(const QByteArray& bytes)
    {
        setData(bytes);
        open(ReadOnly);
    }
};

bool IsSameKind(const TField& source, const TField& dest)
{
    const bool bothBinary =
        BinaryFieldTypes.Contains(source.GetDataType()) && BinaryFieldTypes.Contains(dest.GetDataType());
    return bothBinary || JSONTypeName(source.GetDataType()) == JSONTypeName(dest.GetDataType());
}

bool TakesNumbers(const TField& dest)
{
    auto* statement = qobject_cast<TDLSQLDataSet*>(dest.GetDataSet());
    return statement && (dest.IsNumber() || statement->GetDeclaredType(dest).isEmpty());
}

} // namespace

TImportedRows::TImportedRows(const QByteArray& json)
{
    TBytesStream stream(json);
    FJSON.emplace(FDataSet, stream);
    FRecord = FDataSet.CreateRecData();
}

TImportedRows::TImportedRows(const QByteArray& text, const TEncoding& encoding, QChar delimiter, const TDataSet& target)
{
    TBytesStream stream(text);
    TTextFormat format{encoding, delimiter};
    TTextImporter().DetectFields(FDataSet, stream, format, TFieldTyping::Text);
    const auto isColumn = [&](const TField* field) { return target.FindField(field->GetFieldName()) != nullptr; };
    FHasHeading = std::ranges::any_of(FDataSet.GetFields(), isColumn);
    format.FirstRow = FHasHeading ? TFirstRow::Names : TFirstRow::Values;
    format.DecimalSeparator = DetectDecimalSeparator(stream, encoding, delimiter, format.FirstRow);
    FSettings = SettingsFor(format.DecimalSeparator);
    LoadTextIntoMemDataSet(FDataSet, stream, format, TFieldTyping::Text);
}

TImportedRows::TFieldPairs TImportedRows::PairFields(TDataSet& target, const QStringList& sourceFields,
                                                     const QStringList& destFields)
{
    Assert(sourceFields.size() == destFields.size(), "Source and destination fields do not pair");
    TFieldPairs pairs;
    for (qsizetype index = 0; index < sourceFields.size(); ++index) {
        const TField& source = FDataSet.FieldByName(sourceFields[index]);
        TField& dest = target.FieldByName(destFields[index]);
        if (!dest.GetReadOnly() && dest.GetFieldKind() == fkData)
            pairs.append(PairWith(source, dest));
    }
    return pairs;
}

void TImportedRows::HideTakenNumbers(TDataSet& target)
{
    auto* statement = qobject_cast<TDLSQLDataSet*>(&target);
    if (!FJSON || !statement || statement->GetTableInfoRecs().isEmpty())
        return;
    const TTableInfoRec& table = statement->GetTableInfoRecs().first();
    for (const TField* key : target.GetFields()) {
        TField* source = statement->HoldsRowID(*key) ? FDataSet.FindField(key->GetFieldName()) : nullptr;
        const QString name = QuoteName(key->GetOrigin());
        const QString sql = Format("SELECT min(%s) FROM %s WHERE %s >= ?", name,
                                   QuoteQualifiedName(table.DatabaseName, table.TableName), name);
        QList<qint64> numbers;
        for (qint64 row = 0; source && row < GetRowCount(); ++row) {
            if (const auto number = TryStrToInt64(VarToStr(source->ValueIn(ReadRow(row)))))
                numbers.append(*number);
        }
        std::ranges::sort(numbers);
        // Below the next number of the table all are free. To ask for each of many records would take seconds.
        for (auto number = numbers.cbegin(); number != numbers.cend() && source->GetVisible();) {
            const QVariant taken = statement->GetDatabase()->ReadValue(sql, {*number});
            number = VarIsNull(taken) ? numbers.cend() : std::lower_bound(number, numbers.cend(), VarToInt64(taken));
            source->SetVisible(number == numbers.cend() || *number != VarToInt64(taken));
        }
    }
}

std::optional<TOpenNumber> TImportedRows::FindOpenNumber(TDataSet& target, const QStringList& sourceFields,
                                                         const QStringList& destFields)
{
    const TFormatSettings user = TFormatSettings::OfUser();
    if (!FSettings || FSettings->DecimalSeparator == user.DecimalSeparator)
        return std::nullopt;
    TFieldPairs pairs = PairFields(target, sourceFields, destFields);
    // Versions and times of day have a point, too, and say nothing about amounts.
    pairs.removeIf([](const TFieldPair& pair) { return !pair.Dest->IsNumber(); });
    std::optional<TOpenNumber> found;
    for (qint64 row = 0; row < GetRowCount() && !pairs.isEmpty(); ++row) {
        const TDLRecData& record = ReadRow(row);
        for (const TFieldPair& pair : std::as_const(pairs)) {
            const QString text = ReadableText(*pair.Dest, pair.Source->ValueIn(record).toString());
            if (!text.contains(u'.'))
                continue;
            const std::optional<TOpenNumber> open = TryReadOpenNumber(text, user);
            if (!open && TryStrToFloatGrouped(text, *FSettings))
                return std::nullopt;
            if (!found)
                found = open;
        }
    }
    return found;
}

void TImportedRows::TakePointForThousands()
{
    FSettings = SettingsFor(u',');
}

void TImportedRows::InsertInto(TDataSet& target, const QStringList& sourceFields, const QStringList& destFields)
{
    if (sourceFields.isEmpty() || GetRowCount() == 0)
        return;
    target.CheckBrowseMode();
    const TFieldPairs pairs = PairFields(target, sourceFields, destFields);
    if (pairs.isEmpty())
        return;
    const TControlsDisabled disabled(target);
    if (auto* statement = qobject_cast<TDLSQLDataSet*>(&target))
        InsertIntoStatement(*statement, pairs);
    else
        InsertIntoOther(target, pairs);
}

TImportedRows::TFieldPair TImportedRows::PairWith(const TField& source, TField& dest) const
{
    const auto* statement = qobject_cast<const TDLSQLDataSet*>(dest.GetDataSet());
    const bool isNullWhenEmpty = FSettings && statement && statement->IsNullWhenEmpty(dest);
    return {&source, source.GetIndex(), &dest, IsSameKind(source, dest), TakesNumbers(dest), isNullWhenEmpty};
}

void TImportedRows::WriteCell(TField& dest)
{
    Assert(IsOneValue(), "There is more than one value");
    Fill(0, {PairWith(FDataSet.GetFields()[0], dest)}, qobject_cast<TDLSQLDataSet*>(dest.GetDataSet()));
}

void TImportedRows::InsertIntoStatement(TDLSQLDataSet& target, const TFieldPairs& pairs)
{
    const auto restore = qScopeGuard([&, nulls = target.GetInsertNulls(), refresh = target.GetRefreshAfterInsert()] {
        target.SetInsertNulls(nulls);
        Guard([&] { target.SetRefreshAfterInsert(refresh); });
    });
    target.SetInsertNulls(true);
    target.SetRefreshAfterInsert(false);
    target.RunInSavepoint([&] {
        // One record carries all rows to the table. Only the last is posted, for the cursor to stay on.
        target.Insert();
        const TTableInfoRec& table = target.GetTableInfoRecs().first();
        const QString tableName = QuoteQualifiedName(table.DatabaseName, table.TableName);
        qint64 row = 0;
        try {
            for (; row < GetRowCount(); ++row) {
                BeforeRow();
                Fill(row, pairs, &target);
                if (row < GetRowCount() - 1)
                    target.GetDatabase()->PerformInsert(target, tableName);
            }
            target.Post();
        } catch (const EAbort&) {
            throw;
        } catch (const Exception& failure) {
            RethrowWithRow(std::min(row, GetRowCount() - 1), failure);
        }
    });
    target.Refresh();
}

/// A long list has to be corrected where it came from, and there the reason alone doesn't say which row it is.
void TImportedRows::RethrowWithRow(qint64 row, const Exception& failure)
{
    const TDLRecData& record = ReadRow(row);
    QStringList values;
    for (const TField* field : FDataSet.GetFields()) {
        if (const QString value = VarToStr(field->ValueIn(record)).simplified(); !value.isEmpty() && values.size() < 2)
            values.append(value.left(30));
    }
    throw Exception(Localize("Row %d (%s): %s", row + 1, values.join(", "), failure.Message()),
                    std::current_exception());
}

/// In their order, before the current row. Without transactions, those that got in are taken out one by one.
void TImportedRows::InsertIntoOther(TDataSet& target, const TFieldPairs& pairs)
{
    const bool appends = target.IsEmpty();
    QList<TBookmark> inserted;
    try {
        for (qint64 row = 0; row < GetRowCount(); ++row) {
            BeforeRow();
            appends ? target.Append() : target.Insert();
            Fill(row, pairs, nullptr);
            target.Post();
            inserted.append(target.GetBookmark());
            target.Next();
        }
    } catch (...) {
        Guard([&] {
            target.Cancel();
            while (!inserted.isEmpty())
                if (target.TryGotoBookmark(inserted.takeLast()))
                    target.Delete();
        });
        throw;
    }
}

const TDLRecData& TImportedRows::ReadRow(qint64 row)
{
    if (!FJSON)
        return *FDataSet.GetStoredRecord(row);
    FJSON->Read(row, *FRecord, FStoredValues);
    return *FRecord;
}

void TImportedRows::Fill(qint64 row, const TFieldPairs& pairs, TDLSQLDataSet* statement)
{
    const TDLRecData& record = ReadRow(row);
    for (const TFieldPair& pair : pairs) {
        const QVariant value = pair.Source->ValueIn(record);
        const bool isStored = FJSON && !VarIsNull(FStoredValues.at(pair.SourceIndex));
        const QVariant* stored = isStored ? &FStoredValues.at(pair.SourceIndex) : nullptr;
        if (FJSON && TextFieldTypes.Contains(pair.Source->GetDataType()))
            CheckDigits(*pair.Dest, value.toString());
        if (pair.IsNullWhenEmpty && value.toString().isEmpty())
            pair.Dest->Clear();
        else if (FSettings && !VarIsNull(value))
            AssignText(*pair.Dest, value.toString(), *FSettings);
        else if (statement && stored && pair.IsSameKind)
            statement->SetActualValue(*pair.Dest, *stored);
        else if (statement && !pair.IsSameKind && (stored || !VarIsNull(value)))
            ConvertValue(value, stored, pair, *statement);
        else if (stored)
            pair.Dest->SetAsVariant(IsRawText(*stored) ? DecodeText(TextToBytes(*stored))
                                    : VarIsNull(value) ? *stored
                                                       : value);
        else
            pair.Dest->SetAsVariant(value);
    }
}

/// Numbers and bytes stay what they are where the column can hold them. All else means there what its text does.
void TImportedRows::ConvertValue(const QVariant& value, const QVariant* stored, const TFieldPair& pair,
                                 TDLSQLDataSet& statement) const
{
    const TFieldType type = pair.Source->GetDataType();
    TField& dest = *pair.Dest;
    // The number behind a date, or the bytes of a GUID, would mean nothing in a field of another type.
    const bool hasReading = (DateTimeFieldTypes.Contains(type) || type == ftGuid) && !VarIsNull(value);
    if (hasReading)
        return AssignText(dest, VarToStr(value), {});
    const QVariant source = stored ? *stored : *ToStoredValue(type, value, StorageOptions());
    const TStorageClass storage = StorageClassOf(source);
    const bool isNumber = storage == TStorageClass::Integer || storage == TStorageClass::Float;
    if (IsRawText(source) || (storage == TStorageClass::Blob && dest.GetDataType() != ftGuid) ||
        (isNumber && pair.TakesNumbers))
        return statement.SetActualValue(dest, source);
    if (storage == TStorageClass::Blob)
        return dest.SetAsVariant(source);
    // A field for fractions has read only the first digits of an account's number.
    const QString text = VarToStr(VarIsNull(value) || pair.Source->IsNumber() ? source : value);
    // What SQLite itself takes for a number is that number, whatever the user's signs are.
    AssignText(dest, text, isNumber || TryStrToFloat(text) ? TFormatSettings() : TFormatSettings::OfUser());
}
