#pragma once

#include "lumbra/shell/tools/repair/RawFile.h"

#include <optional>

/// The lines that a repair reports, and whether any of them admits a loss.
struct TRepairLog {
    void Line(const QString& text) const { OnLine(text); }
    void Loss(const QString& text)
    {
        ++LossCount;
        Line(text);
    }

    std::function<void(const QString&)> OnLine;
    qint64 LossCount = 0;
};

/// The new file itself has failed, and not just one row or object: the disk is full, for example.
class EDestinationFailure : public Exception {
public:
    using Exception::Exception;
};

/// Raises EDestinationFailure for such a result code of a write.
void CheckDestination(const TRawFile& destination, int resultCode, const QString& message);

/// Copies all rows of one table that can be read into the same table of the new file, each value as it is stored.
/// Every loss goes into the log. A table that cannot be read at all raises ESQLiteException.
class TTableCopy {
public:
    TTableCopy(TRawFile& source, TRawFile& destination, const QByteArray& tableName, TRepairLog& log);

    void Run(bool preserveRowID);

private:
    void ReadShape();
    QByteArray SelectSQL(const QByteArray& firstColumn) const;
    QByteArray KeyOrder(bool reversed) const;
    void PrepareInsert(QByteArrayList columns);

    void CopyByRowID();
    /// Up to the end, which makes it true, or the first failure.
    bool CopyFromRowID(TRawStatement& rows, qint64 first);
    void CopyFromBothEnds();
    bool CopyInOrder(const QByteArray& orderClause);
    /// The first column of the row is its id, or anything in a table without.
    void WriteRow(const TRawStatement& row);

    void NoteReadFailure();
    void RecoverSource();
    void LogGap(std::optional<qint64> nextRowID);

    TRawFile& FSource;
    TRawFile& FDestination;
    TRepairLog& FLog;
    QByteArray FTable;
    bool FIsUtf16;
    /// Quoted, and without the generated ones.
    QByteArrayList FColumns;
    /// Empty when the table has no row id, or no name is left for it.
    QByteArray FRowIDName;
    /// The rows of index_xinfo for the key of a table without row ids.
    QList<QByteArrayList> FKey;
    std::optional<TRawStatement> FInsert;
    int FFirstColumn = 1;

    qint64 FCopied = 0;
    qint64 FSkipped = 0;
    qint64 FGapCount = 0;
    std::optional<qint64> FLastRowID;
    /// Set from a failure until the next row tells where the gap ends.
    std::optional<QString> FGapReason;
};
