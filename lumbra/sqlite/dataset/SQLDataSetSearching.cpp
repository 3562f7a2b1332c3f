#include "lumbra/sqlite/dataset/SQLDataSet.h"

#include "lumbra/sqlite/dataset/FieldParams.h"
#include "platform/rtl/Variants.h"

bool TDLSQLDataSet::AreColumns(const QList<TField*>& fields) const
{
    return std::ranges::all_of(fields, [this](const TField* field) { return FLoader.ColumnOf(*field) >= 0; });
}

/// The table's key that a search for these values amounts to, where SQLite can look that up.
std::optional<QVariantList> TDLSQLDataSet::ToStoredKey(const TRecordKey& key) const
{
    if (key.GetOptions() || key.HasNull())
        return std::nullopt;
    const QList<TField*>& fields = key.GetFields();
    const bool isRowID = fields.size() == 1 && FTableShape.HoldsRowID(fields.front()->GetOrigin());
    if (!isRowID && fields != GetKeyFields())
        return std::nullopt;
    for (qsizetype index = 0; index < fields.size(); ++index) {
        // Dates, GUIDs and the values of columns without a type may be stored in more ways than one.
        const TTableShape::TColumn* column = FTableShape.FindColumn(fields[index]->GetOrigin());
        const bool isTyped = isRowID || (column && !column->DeclaredType.isEmpty());
        const TFieldType type = fields[index]->GetDataType();
        const TVarType given = VarType(key.GetValues()[index]);
        const bool isPlain = (type == ftLargeint && given == TVarType::Integer) ||
                             (TextFieldTypes.Contains(type) && given == TVarType::String) ||
                             (BinaryFieldTypes.Contains(type) && given == TVarType::Bytes);
        if (!isTyped || !isPlain)
            return std::nullopt;
    }
    return key.GetValues();
}

QVariantList TDLSQLDataSet::StoredKeyOf(const TDLRecData& record) const
{
    QVariantList key;
    for (const TField* field : GetKeyFields())
        key.append(static_cast<const TDLSQLiteRecData&>(record).GetActualValue(*field));
    return key;
}

std::optional<QVariantList> TDLSQLDataSet::FindStoredKey(const QVariantList& key)
{
    return FKeyedRows ? FKeyedRows->Lookup(key) : FSortedRows->Lookup(key);
}

std::optional<qint64> TDLSQLDataSet::PositionOf(const QVariantList& key)
{
    return FKeyedRows ? FKeyedRows->PositionOf(key) : FSortedRows->PositionOf(key);
}

/// Runs a search in the file as it is now.
std::optional<qint64> TDLSQLDataSet::Search(const TSearch& search)
{
    std::optional<qint64> position;
    WhileReading([&] {
        if (FKeyedRows)
            FKeyedRows->Revalidate(GetWindow());
        position = search();
    });
    if (position >= GetLastRecNo()) {
        GetStore()->SetLastRecNo(*position + 1);
        FEofReached = false;
    }
    return position;
}

/// Makes the store hold the row that the search has found; false when it is gone, or another is there all the same.
bool TDLSQLDataSet::BringIntoWindow(qint64& position, const TSearch& search, const TRecordTest& isWanted)
{
    // After changes by others, the rows that are loaded may be numbered from another mark than the search has used. It
    // then finds them as they are numbered now. Sorted rows drop out while they are loaded.
    constexpr int MostSearches = 3;
    const auto isThere = [&] {
        TDLRecData* record = GetStore()->GetItems(position);
        return record && isWanted(*record);
    };
    for (int searches = 0; searches < MostSearches && !isThere(); ++searches) {
        if (searches > 0 || FSortedRows) {
            const std::optional<qint64> found = Search(search);
            if (!found)
                return false;
            position = *found;
        }
        GetStore()->LoadWindow(position);
        GetStore()->RecordUpdated();
    }
    return isThere();
}

std::optional<qint64> TDLSQLDataSet::LookUpKey(const TDLRecData& record)
{
    const QVariantList key = StoredKeyOf(record);
    const TSearch search = [&] { return FindStoredKey(key) == key ? PositionOf(key) : std::nullopt; };
    std::optional<qint64> position = Search(search);
    const auto hasKey = [&](const TDLRecData& stored) { return StoredKeyOf(stored) == key; };
    return position && BringIntoWindow(*position, search, hasKey) ? position : std::nullopt;
}

std::optional<qint64> TDLSQLDataSet::SearchStore(const TRecordKey& key)
{
    if (FRunsOnce || GetStore()->AllRecordsLoaded() || !AreColumns(key.GetFields()))
        return TDLDataSet::SearchStore(key);

    const std::optional<QVariantList> storedKey = CanLookUpKey() ? ToStoredKey(key) : std::nullopt;
    const TSearch search = [&] { return storedKey ? SearchByKey(key, *storedKey) : SearchByScan(key); };
    const auto mayMatch = [&](const TDLRecData& record) {
        const auto isWhole = [&](const TField* field) { return record.GetFullData(*field); };
        return key.Matches(record) || !std::ranges::all_of(key.GetFields(), isWhole);
    };
    std::optional<qint64> position = Search(search);
    // SQLite may order equal rows otherwise for fewer columns.
    return !position || BringIntoWindow(*position, search, mayMatch) ? position : TDLDataSet::SearchStore(key);
}

std::optional<qint64> TDLSQLDataSet::SearchByKey(const TRecordKey& key, const QVariantList& storedKey)
{
    const std::optional<QVariantList> found = FindStoredKey(storedKey);
    if (!found)
        return std::nullopt;
    // To a collation, other texts may be the same; and no other row can have them.
    const std::unique_ptr<TDLSQLiteRecData> record = CreateRow();
    for (qsizetype index = 0; index < found->size(); ++index)
        record->LoadActualValue(*key.GetFields()[index], found->at(index));
    return key.Matches(*record) ? PositionOf(*found) : std::nullopt;
}

std::optional<qint64> TDLSQLDataSet::SearchByScan(const TRecordKey& key)
{
    if (FSortedRows) {
        const auto matches = ScanRows(key.GetFields(), [&](const TDLRecData& record) { return key.Matches(record); });
        return matches.empty() ? std::nullopt : std::optional(matches.front());
    }
    // Without an ORDER BY, fewer columns could make SQLite read an index, in another order.
    const QString sql = GetOrderedSQL();
    const bool narrow = FKeyedRows || FDatabase->HasOrderBy(sql);
    QList<int> columns;
    TRowLoader loader;
    for (const TField* field : FKeyedRows ? key.GetFields() + GetKeyFields() : key.GetFields()) {
        loader.Add(narrow ? int(columns.size()) : FLoader.ColumnOf(*field), *field, TBlobLoading::Whole);
        columns.append(FLoader.ColumnOf(*field));
    }
    const std::unique_ptr<TSQLHandle> rows =
        OpenStatement(narrow ? SelectColumns(sql, FColumnNames.size(), columns) : sql);
    const std::unique_ptr<TDLSQLiteRecData> record = CreateRow();
    const TReadResult result = FDatabase->ReadRows(*rows, [&] {
        loader.Load(*rows, *record);
        return !key.Matches(*record);
    });
    if (result == TReadResult::Aborted)
        throw EAbort();
    if (result == TReadResult::AtEnd)
        return std::nullopt;
    return FKeyedRows ? FKeyedRows->PositionOf(StoredKeyOf(*record)) : rows->GetLastSteppedRecNo() - 1;
}

std::vector<qint64> TDLSQLDataSet::FindAccepted(const QList<TField*>& fields, const TRecordTest& accepts)
{
    // A result that fits into the first window need not be computed twice.
    if (GetLastRecNo() == 0 && !FEofReached) {
        GetStore()->LoadWindow(0);
        if (FAborted)
            throw EAbort();
    }
    if (FRunsOnce || GetStore()->AllRecordsLoaded() || !AreColumns(fields))
        return TDLDataSet::FindAccepted(fields, accepts);

    std::vector<qint64> accepted;
    WhileReading([&] { accepted = ScanRows(fields, accepts); });
    // The rows have just been numbered anew, and the window may be older.
    GetStore()->Clear();
    GetStore()->RecordUpdated();
    return accepted;
}

/// Tests a record that holds only these fields for each row, and learns the count on the way.
std::vector<qint64> TDLSQLDataSet::ScanRows(const QList<TField*>& fields, const TRecordTest& accepts)
{
    QStringList columns;
    TRowLoader loader;
    for (const TField* field : fields) {
        loader.Add(CanLookUpKey() ? int(columns.size()) : FLoader.ColumnOf(*field), *field, TBlobLoading::Whole);
        columns.append(FieldOriginName(*field));
    }
    const std::unique_ptr<TDLSQLiteRecData> record = CreateRow();
    const auto passes = [&](const TSQLHandle& row) {
        loader.Load(row, *record);
        return accepts(*record);
    };
    std::vector<qint64> accepted;
    qint64 count = 0;
    const auto test = [&](const TSQLHandle& row) {
        if (passes(row))
            accepted.push_back(count);
        ++count;
        return true;
    };

    if (FSortedRows) {
        accepted = FSortedRows->FindAll(columns, passes);
        count = *FSortedRows->GetCount();
    } else if (FKeyedRows) {
        FKeyedRows->Scan(columns, test);
    } else {
        // The whole statement: with fewer columns SQLite might send the rows in another order.
        const std::unique_ptr<TSQLHandle> rows = OpenStatement(GetOrderedSQL());
        if (FDatabase->ReadRows(*rows, [&] { return test(*rows); }) == TReadResult::Aborted)
            throw EAbort();
    }
    SetRecordCount(count);
    return accepted;
}
