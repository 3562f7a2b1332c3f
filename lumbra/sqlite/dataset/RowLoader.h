#pragma once

#include <QList>

class TDLSQLiteRecData;
class TField;
class TSQLHandle;

enum class TBlobLoading {
    /// Large blobs are left for when somebody asks for them.
    Deferred,
    Whole
};

/// Copies the columns of a statement's current row into the fields of a record. It is set up once for a
/// statement, so that loading a row looks nothing up. The fields must outlive it.
class TRowLoader {
public:
    /// The blobs of GUID fields are always loaded whole.
    void Add(int column, const TField& field, TBlobLoading blobs);
    /// Leaves the modified marks as they are.
    void Load(const TSQLHandle& row, TDLSQLiteRecData& record) const;
    /// Whether the record was read from this row, as far as its loaded values can tell.
    bool Matches(const TSQLHandle& row, const TDLSQLiteRecData& record) const;
    /// -1 for a field that no column fills.
    int ColumnOf(const TField& field) const;

private:
    struct TColumn {
        int Index;
        const TField* Field;
        qsizetype LargestBlob;
    };

    static void LoadColumn(const TSQLHandle& row, const TColumn& column, TDLSQLiteRecData& record);

    QList<TColumn> FColumns;
};
