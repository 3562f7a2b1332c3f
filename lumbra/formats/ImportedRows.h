#pragma once

#include "lumbra/core/dataset/MemDataSet.h"
#include "lumbra/core/files/Encoding.h"
#include "lumbra/formats/ImportJSON.h"
#include "lumbra/formats/TextValues.h"

class TDLSQLDataSet;

/// Rows that were read from JSON or from delimited text, on their way into another dataset. A text keeps its
/// characters until the destination field says what they mean, and a value from JSON its storage class.
/// The constructors raise for damaged data; a wrong value in JSON shows only while inserting. Main thread only.
class TImportedRows {
public:
    /// From the JSON dataset format.
    explicit TImportedRows(const QByteArray& json);
    /// From a text. Its first row holds the names if it names a field of the target. Otherwise it is a row like the
    /// others, and the columns are called by their numbers and its values.
    TImportedRows(const QByteArray& text, const TEncoding& encoding, QChar delimiter, const TDataSet& target);

    /// Before each row is inserted. What it raises takes the rows before it back.
    TMethodOf<> BeforeRow;

    /// For its fields.
    TDataSet& GetDataSet() { return FDataSet; }
    qint64 GetRowCount() const { return FJSON ? FJSON->GetCount() : FDataSet.GetRecordCount(); }
    /// From another program.
    bool IsText() const { return !FJSON; }
    /// And no heading above it.
    bool IsOneValue() const { return !FHasHeading && GetRowCount() == 1 && FDataSet.GetFieldCount() == 1; }
    /// Writes that value into a field of the record that is being edited.
    void WriteCell(TField& dest);
    /// Hides the field of copied records that would give a new record the number of another one in the target. Nobody
    /// wants that, and without a number SQLite finds a free one.
    void HideTakenNumbers(TDataSet& target);
    /// A 12.500 that InsertInto would take for a fraction, though the user's own signs leave it open and no other
    /// number shows what the "." is.
    std::optional<TOpenNumber> FindOpenNumber(TDataSet& target, const QStringList& sourceFields,
                                              const QStringList& destFields);
    /// From now on a "." in numbers groups thousands.
    void TakePointForThousands();
    /// Inserts all rows, or none. Each source field goes into the destination field at the same place of its list.
    void InsertInto(TDataSet& target, const QStringList& sourceFields, const QStringList& destFields);

private:
    struct TFieldPair {
        const TField* Source;
        int SourceIndex;
        TField* Dest;
        /// Both columns have the same form for a value, and so it passes as it is stored.
        bool IsSameKind;
        /// The destination keeps any number as it is.
        bool TakesNumbers;
        /// An empty cell of a sheet stands for none there, as one that is emptied by hand.
        bool IsNullWhenEmpty;
    };
    using TFieldPairs = QList<TFieldPair>;

    TFieldPair PairWith(const TField& source, TField& dest) const;
    /// Without the destination fields that cannot be written.
    TFieldPairs PairFields(TDataSet& target, const QStringList& sourceFields, const QStringList& destFields);
    void InsertIntoStatement(TDLSQLDataSet& target, const TFieldPairs& pairs);
    [[noreturn]] void RethrowWithRow(qint64 row, const Exception& failure);
    void InsertIntoOther(TDataSet& target, const TFieldPairs& pairs);
    const TDLRecData& ReadRow(qint64 row);
    void Fill(qint64 row, const TFieldPairs& pairs, TDLSQLDataSet* statement);
    void ConvertValue(const QVariant& value, const QVariant* stored, const TFieldPair& pair,
                      TDLSQLDataSet& statement) const;

    TDLMemDataSet FDataSet;
    bool FHasHeading = false;
    /// The rows of JSON stay in their document, and pass through one record: all at once would double the memory.
    std::optional<TJSONRows> FJSON;
    std::unique_ptr<TDLRecData> FRecord;
    QVariantList FStoredValues;
    /// Only for a text.
    std::optional<TFormatSettings> FSettings;
};
