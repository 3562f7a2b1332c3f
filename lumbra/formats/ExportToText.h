#pragma once

#include "lumbra/core/files/Encoding.h"
#include "lumbra/formats/DataSetExporter.h"

/// Writes a line of names and a line for each row, each ended by CR LF.
class TTextExporter : public TDataSetExporter {
    Q_OBJECT
public:
    TEncoding Encoding = TEncoding::UTF8();
    bool WriteEncodingPreamble = false;
    QChar Delimiter = u',';

protected:
    void BeginExport(QIODevice& stream) override;
    void WriteHeader(QIODevice& stream) override;
    void WriteRecord(QIODevice& stream, TExportRow row, qint64 index) override;
    void EndExport(QIODevice& stream) override;

    virtual QChar GetSeparator() const { return Delimiter; }
    virtual QChar GetDecimalSeparator() const { return u'.'; }
    /// `inTextColumn` holds for the names too.
    virtual void AppendText(QStringView text, bool inTextColumn) = 0;
    virtual void AppendBlob(QByteArrayView bytes) = 0;
    void Append(QStringView text) { FText.append(text); }

private:
    void AppendValue(const TExportValue& value, TFieldType type);
    void AppendNumber(const TExportValue& value);
    void Flush(QIODevice& stream);

    /// Not yet encoded and written.
    QString FText;
    QChar FDecimalSeparator;
};

/// Comma-separated values. Null is nothing and an empty text two quotes; numbers have a "." in every locale.
class TCSVExporter : public TTextExporter {
    Q_OBJECT
public:
    bool AlwaysQuoteTextValues = false;

protected:
    void AppendText(QStringView text, bool inTextColumn) override;
    void AppendBlob(QByteArrayView bytes) override;
};

/// Tab-separated values for spreadsheets, with the user's decimal separator. Only what a spreadsheet would take apart
/// stands in quotes. Bytes become a marker, and a warning in the error log.
class TTSVExporter : public TTextExporter {
    Q_OBJECT
protected:
    void BeginExport(QIODevice& stream) override;
    void EndExport(QIODevice& stream) override;
    QChar GetSeparator() const override { return u'\t'; }
    QChar GetDecimalSeparator() const override;
    void AppendText(QStringView text, bool inTextColumn) override;
    void AppendBlob(QByteArrayView bytes) override;

private:
    bool FHasBlobs = false;
};
