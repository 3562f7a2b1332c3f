#pragma once

#include "lumbra/formats/DataSetExporter.h"

/// Writes the JSON dataset format (JSONValues.h) in plain ASCII, row by row. Null values are left out.
class TJSONExporter : public TDataSetExporter {
    Q_OBJECT
protected:
    void WriteHeader(QIODevice& stream) override;
    void WriteRecord(QIODevice& stream, TExportRow row, qint64 index) override;
    void EndExport(QIODevice& stream) override;

private:
    struct TWrittenColumn {
        size_t Index;
        TFieldType DataType;
        QByteArray Name;
    };

    QList<TWrittenColumn> FWritten;
};
