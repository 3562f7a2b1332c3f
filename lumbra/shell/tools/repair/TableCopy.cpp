#include "lumbra/shell/tools/repair/TableCopy.h"

#include "lumbra/shell/tools/repair/RowIDSearch.h"
#include "platform/rtl/Localize.h"

#include <algorithm>

namespace {

// The columns of SQLite's pragmas
enum TTableInfo { tiName = 1, tiHidden = 6 };
enum TIndexList { ilName = 1, ilOrigin = 3 };
enum TIndexInfo { iiColumnID = 1, iiName, iiDescending, iiCollation, iiIsKey };

constexpr qint64 LowestRowID = std::numeric_limits<qint64>::min();
constexpr qint64 HighestRowID = std::numeric_limits<qint64>::max();

} // namespace

void CheckDestination(const TRawFile& destination, int resultCode, const QString& message)
{
    constexpr int OfOneStatement[] = {SQLITE_ERROR, SQLITE_CONSTRAINT, SQLITE_MISMATCH, SQLITE_TOOBIG};
    if (!destination.InTransaction() || std::ranges::count(OfOneStatement, resultCode) == 0)
        throw EDestinationFailure(message);
}

TTableCopy::TTableCopy(TRawFile& source, TRawFile& destination, const QByteArray& tableName, TRepairLog& log)
    : FSource(source), FDestination(destination), FLog(log), FTable(QuoteRawName(tableName)),
      FIsUtf16(destination.Value("pragma encoding") != "UTF-8")
{}

void TTableCopy::Run(bool preserveRowID)
{
    ReadShape();
    FFirstColumn = preserveRowID && !FRowIDName.isEmpty() ? 0 : 1;
    PrepareInsert(FFirstColumn == 0 ? QByteArrayList{FRowIDName} + FColumns : FColumns);
    if (FRowIDName.isEmpty())
        CopyFromBothEnds();
    else
        CopyByRowID();
    // Nobody can count the rows of a page that cannot be read.
    FLog.Line(Format("Records copied: %d, skipped: %d", FCopied, FSkipped + FGapCount) +
              (FGapCount > 0 ? u' ' + Localize("or more") : QString()));
}

void TTableCopy::ReadShape()
{
    QList<QByteArrayList> columns = FDestination.Query("pragma table_xinfo(" + FTable + ')');
    // A library too old for that pragma has no generated columns either.
    if (columns.isEmpty())
        columns = FDestination.Query("pragma table_info(" + FTable + ')');
    QByteArrayList rowIDNames{"rowid", "_rowid_", "oid"};
    for (const QByteArrayList& column : std::as_const(columns)) {
        rowIDNames.removeAll(column[tiName].toLower());
        if (column.value(tiHidden, "0") == "0")
            FColumns.append(QuoteRawName(column[tiName]));
    }

    for (const QByteArrayList& index : FDestination.Query("pragma index_list(" + FTable + ')')) {
        if (index.value(ilOrigin) == "pk")
            FKey = FDestination.Query("pragma index_xinfo(" + QuoteRawName(index[ilName]) + ')');
    }
    // Every index of a table with row ids ends in the row id, which is column -1.
    if (FKey.isEmpty() || FKey.back()[iiColumnID] == "-1") {
        FKey.clear();
        FRowIDName = rowIDNames.value(0);
    }
    FKey.removeIf([](const QByteArrayList& entry) { return entry[iiIsKey] != "1"; });
}

QByteArray TTableCopy::SelectSQL(const QByteArray& firstColumn) const
{
    return "select " + firstColumn + ", " + FColumns.join(", ") + " from " + FTable + " not indexed";
}

QByteArray TTableCopy::KeyOrder(bool reversed) const
{
    QByteArrayList terms;
    for (const QByteArrayList& entry : FKey)
        terms.append(QuoteRawName(entry[iiName]) + " collate " + QuoteRawName(entry[iiCollation]) +
                     ((entry[iiDescending] == "1") != reversed ? " desc" : ""));
    return terms.isEmpty() ? QByteArray() : " order by " + terms.join(", ");
}

void TTableCopy::PrepareInsert(QByteArrayList columns)
{
    // The table's own conflict clauses could drop a row without a word, or end the transaction.
    FInsert.emplace(FDestination, "insert or fail into " + FTable + '(' + columns.join(", ") + ") values (" +
                                      QByteArrayList(columns.size(), "?").join(", ") + ')');
}

void TTableCopy::CopyByRowID()
{
    TRawStatement rows(FSource, SelectSQL(FRowIDName) + " where " + FRowIDName + " >= ? order by " + FRowIDName);
    TRowIDSearch search([&](qint64 rowID) {
        rows.Bind(1, rowID);
        const int result = rows.Step();
        rows.Reset();
        const bool passes = result == SQLITE_ROW || result == SQLITE_DONE;
        if (!passes)
            RecoverSource();
        return passes;
    });
    for (std::optional<qint64> first = LowestRowID; first && !CopyFromRowID(rows, *first);) {
        // A damaged page may give ids out of order, which must not lead back.
        const qint64 reached = std::max(*first, FLastRowID.value_or(LowestRowID));
        first = reached < HighestRowID ? search.FindReadable(reached + 1) : std::nullopt;
    }
    LogGap(std::nullopt);
}

bool TTableCopy::CopyFromRowID(TRawStatement& rows, qint64 first)
{
    rows.Bind(1, first);
    int result = SQLITE_OK;
    while ((result = rows.Step()) == SQLITE_ROW) {
        const qint64 rowID = rows.Integer(0);
        LogGap(rowID);
        FLastRowID = rowID;
        WriteRow(rows);
    }
    if (result != SQLITE_DONE)
        NoteReadFailure();
    rows.Reset();
    if (result != SQLITE_DONE)
        RecoverSource();
    return result == SQLITE_DONE;
}

void TTableCopy::CopyFromBothEnds()
{
    if (CopyInOrder(KeyOrder(false)))
        return;
    const qint64 fromStart = FCopied;
    if (!FKey.isEmpty())
        CopyInOrder(KeyOrder(true));
    ++FGapCount;
    FLog.Loss(Localize("Lost the rows between the first %d and the last %d: %s", fromStart, FCopied - fromStart,
                       *FGapReason));
}

bool TTableCopy::CopyInOrder(const QByteArray& orderClause)
{
    TRawStatement rows(FSource, SelectSQL("null") + orderClause);
    int result = SQLITE_OK;
    while ((result = rows.Step()) == SQLITE_ROW)
        WriteRow(rows);
    if (result == SQLITE_DONE)
        return true;
    NoteReadFailure();
    rows.Reset();
    RecoverSource();
    return false;
}

void TTableCopy::WriteRow(const TRawStatement& row)
{
    int result = FInsert->BindRow(row, FFirstColumn, FIsUtf16);
    if (result == SQLITE_OK)
        result = FInsert->Step();
    if (result == SQLITE_DONE) {
        ++FCopied;
    } else {
        const QString reason = FDestination.LastError();
        CheckDestination(FDestination, result, reason);
        ++FSkipped;
        FLog.Loss(Format("Skipped record %d: %s", FLastRowID.value_or(FCopied + FSkipped), reason));
    }
    FInsert->Reset();
}

void TTableCopy::NoteReadFailure()
{
    if (!FGapReason)
        FGapReason = FSource.LastError();
}

void TTableCopy::RecoverSource()
{
    // After a page that does not decrypt, a cipher refuses all others until the transaction has ended.
    if (FSource.IsEncrypted() && FSource.InTransaction())
        FSource.Driver().sqlite3_exec(FSource.Handle(), "rollback", nullptr, nullptr, nullptr);
    if (!FSource.InTransaction())
        FSource.Execute("begin");
}

void TTableCopy::LogGap(std::optional<qint64> nextRowID)
{
    if (!FGapReason)
        return;
    ++FGapCount;
    const auto place = [](std::optional<qint64> rowID, const QString& otherwise) {
        return rowID ? Localize("row id %d", *rowID) : Localize(otherwise);
    };
    FLog.Loss(Localize("Lost the rows between %s and %s: %s", place(FLastRowID, "the start"),
                       place(nextRowID, "the end"), *std::exchange(FGapReason, std::nullopt)));
}
