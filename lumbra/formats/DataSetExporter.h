#pragma once

#include "lumbra/formats/RowSource.h"

class QIODevice;

/// The sender, and how many rows have been written.
using TExportProgressEvent = TMethodOf<QObject*, qint64>;

/// Which rows and fields of a dataset are to be written. Main thread only.
class TBaseDataSetExporter : public TObject {
    Q_OBJECT
public:
    /// Not owned.
    TDataSet* DataSet = nullptr;
    /// The rows, counted from 1. Without them the bookmarks count, and without either all rows are written.
    QList<qint64> RecordNumbers;
    QList<TBookmark> Bookmarks;
    /// An export fills an empty list with the visible fields that hold data.
    QStringList FieldNames;
    /// Gets the writer's warnings; not owned.
    QStringList* ErrorLog = nullptr;
    TExportProgressEvent OnProgress;

protected:
    TDataSetRows ChooseRows();

private:
    void Walk(const TRecordVisitor& visit) const;
};

/// Writes rows, with their values as they are stored, in the format of a descendant.
/// What the dataset or the stream raises is passed on.
class TDataSetExporter : public TBaseDataSetExporter {
    Q_OBJECT
public:
    bool IncludeBlobs = true;

    // Without a dataset these write nothing.
    /// The file is replaced in one step.
    void Export(const QString& fileName);
    void Export(QIODevice& stream);
    void Export(QByteArray& bytes);
    /// Other rows than those of DataSet.
    void Export(const IRowSource& rows, QIODevice& stream);

protected:
    virtual void BeginExport(QIODevice& /*stream*/) {}
    virtual void WriteHeader(QIODevice& /*stream*/) {}
    virtual void WriteRecord(QIODevice& /*stream*/, TExportRow /*row*/, qint64 /*index*/) {}
    /// Also runs after a failure, unless that is one of the stream.
    virtual void EndExport(QIODevice& /*stream*/) {}

    /// Of the export in progress.
    const QList<TExportColumn>& GetColumns() const { return FColumns; }

private:
    QList<TExportColumn> FColumns;
};
