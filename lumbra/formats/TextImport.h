#pragma once

#include "lumbra/formats/TextDetection.h"
#include "platform/data/Params.h"
#include "platform/rtl/Method.h"

class TDataSet;
class TDLMemDataSet;
class TTextImportTarget;

/// How a delimited text is written.
struct TTextFormat {
    /// Unless the text has a byte-order mark.
    TEncoding Encoding = TEncoding::UTF8();
    QChar Delimiter = u',';
    QChar DecimalSeparator = u'.';
    TFirstRow FirstRow = TFirstRow::Names;

    /// For a text whose first row holds the names.
    static TTextFormat Detect(QIODevice& stream, const TEncoding& encoding);
};

/// Whether a column gets the narrowest type that holds all its values, or keeps their characters and is called by its
/// number and the first of them where the text has no names.
enum class TFieldTyping { AutoDetect, Text };

/// The sender, a message, and a flag that cancels.
using TImportProgressEvent = TMethodOf<QObject*, const QString&, bool&>;
using TSQLCallbackEvent = TMethodOf<const QString&, const TParams&>;

/// Turns delimited text into fields and rows. A record that is damaged, has values beyond the last name or is
/// refused raises "Line %d: %s", counted from the first row of values. Once cancelled it does nothing more.
/// Main thread only.
class TTextImporter : public TObject {
    Q_OBJECT
public:
    /// Such records are skipped instead, and their messages collected in Errors.
    bool IgnoreErrors = false;
    QStringList Errors;
    TImportProgressEvent OnProgress;
    TSQLCallbackEvent OnSQLCallback;

    /// Closes the dataset, and replaces its fields by one for each column.
    void DetectFields(TDataSet& dataSet, QIODevice& stream, const TTextFormat& format, TFieldTyping typing);
    /// Opens the dataset and appends the rows. Columns find their fields by name or, without names, by order.
    void LoadDataSet(TDataSet& dataSet, QIODevice& stream, const TTextFormat& format);
    /// Hands OnSQLCallback one INSERT for each row. The dataset only tells the columns and their types.
    void SQLImport(const TDataSet& dataSet, QIODevice& stream, const TTextFormat& format, const QString& tableName);
    /// The same for any target.
    void ImportRows(const TDataSet& dataSet, QIODevice& stream, const TTextFormat& format, TTextImportTarget& target);

private:
    bool TryLine(qint64 line, const std::function<void()>& work);
    void Progress(const QString& message) { OnProgress(this, message, FCanceled); }

    bool FCanceled = false;
};

/// Gives the dataset the text's fields and rows, and goes to the first row.
void LoadTextIntoMemDataSet(TDLMemDataSet& dataSet, QIODevice& stream, const TTextFormat& format,
                            TFieldTyping typing = TFieldTyping::AutoDetect);
