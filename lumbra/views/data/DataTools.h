#pragma once

#include <QStringList>

// Rows as plain, aligned text. Main thread only.

class TDataSet;
class TField;
class TRecordBuffer;
class TZentRichEdit;

/// A table of texts with a fixed number of columns, which grows as it is written.
class TDataSetData {
public:
    explicit TDataSetData(int fieldCount) : FFieldCount(fieldCount) {}

    qsizetype Count() const { return FRows.size(); }
    const QString& GetValues(int column, qsizetype row) const;
    void SetValues(int column, qsizetype row, const QString& value);

private:
    int FFieldCount;
    QList<QStringList> FRows;
};

/// The first line of the value as it is stored. Nothing is fetched.
QString FieldToText(const TField& field, const TRecordBuffer& record);

/// Titles, dashes and one line for each record; none for a dataset that is missing or closed. The cursor stays.
/// The limit counts the characters of the values; their padding may take up to ten times as many.
QStringList DataSetToText(TDataSet* dataSet, qint64 limit);

void ShowDataSetAsText(TDataSet* dataSet, TZentRichEdit& richEdit, qint64 limit);
