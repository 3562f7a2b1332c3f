#include "lumbra/ui/grid/clipboard/RowClipboard.h"

#include "lumbra/formats/ExportToJSON.h"
#include "lumbra/formats/ExportToText.h"
#include "lumbra/formats/RowSnapshot.h"
#include "lumbra/formats/TextDetection.h"
#include "lumbra/formats/TextParser.h"
#include "lumbra/schema/WaitCursor.h"
#include "lumbra/ui/grid/clipboard/Clipboard.h"
#include "platform/rtl/Guard.h"
#include "platform/rtl/Text.h"

#include <QBuffer>
#include <QClipboard>
#include <QGuiApplication>
#include <QLocale>
#include <QMimeData>
#include <QRegularExpression>

namespace {

using TExporter = std::unique_ptr<TDataSetExporter>;

enum class TContent { Text, CSV, JSON };

struct TRowFormat {
    QString Name;
    TContent Content;
    bool IncludeBlobs = false;
    bool AlwaysQuote = false;
};

/// In the order in which they are offered, which is the least faithful first.
const TRowFormat RowFormats[] = {
    {"text/plain", TContent::Text},         {"CSV", TContent::CSV},
    {"CSV BINARY", TContent::CSV, true},    {"CSV BINARY QUOTED", TContent::CSV, true, true},
    {"JSON DATASET", TContent::JSON, true},
};

TExporter CreateExporter(const TRowFormat& format)
{
    if (format.Content == TContent::Text)
        return std::make_unique<TTSVExporter>();
    if (format.Content == TContent::JSON)
        return std::make_unique<TJSONExporter>();
    auto csv = std::make_unique<TCSVExporter>();
    csv->Encoding = TEncoding::UTF16LE();
    csv->WriteEncodingPreamble = true;
    csv->IncludeBlobs = format.IncludeBlobs;
    csv->AlwaysQuoteTextValues = format.AlwaysQuote;
    return csv;
}

/// Writes a lone value for whatever takes a text: a cell's editor, a search, a letter.
class TValueExporter : public TTSVExporter {
protected:
    void WriteHeader(QIODevice&) override {}
    void AppendText(QStringView text, bool) override { Append(text); }
};

bool IsLoneValue(const IRowSource& rows)
{
    int count = 0;
    if (rows.GetColumns().size() == 1)
        rows.ForEachRow([&](TExportRow) { ++count; });
    return count == 1;
}

QByteArray ExportRows(TDataSetExporter& exporter, const IRowSource& rows)
{
    QBuffer buffer;
    buffer.open(QIODevice::WriteOnly);
    exporter.Export(rows, buffer);
    return buffer.data();
}

/// The clipboard's content after a copy. The clipboard owns it.
class TRowsMimeData : public QMimeData {
public:
    TRowsMimeData(const IRowSource& rows, const QString& privateFormat) : FRows(rows)
    {
        if (!privateFormat.isEmpty())
            setData(privateFormat, QByteArray(1, '\0'));
    }

    QStringList formats() const override
    {
        QStringList names;
        for (const TRowFormat& format : RowFormats)
            names.append(format.Name);
        return names + QMimeData::formats();
    }

protected:
    QVariant retrieveData(const QString& name, QMetaType type) const override
    {
        const auto format = std::ranges::find(RowFormats, name, &TRowFormat::Name);
        if (format == std::end(RowFormats))
            return QMimeData::retrieveData(name, type);
        return GuardOr(QVariant(), [&] {
            if (format->Content != TContent::Text || !IsLoneValue(FRows))
                return QVariant(ExportRows(*CreateExporter(*format), FRows));
            TValueExporter value;
            const QByteArray line = ExportRows(value, FRows);
            return QVariant(line.chopped(qsizetype(std::strlen("\r\n"))));
        });
    }

private:
    TRowSnapshot FRows;
};

/// Lends an exporter's choice of rows and fields to the clipboard.
class TClipboardExporter : public TBaseDataSetExporter {
public:
    using TBaseDataSetExporter::ChooseRows;
};

const TRowFormat* FindBestFormat()
{
    for (auto format = std::rbegin(RowFormats); format != std::rend(RowFormats); ++format)
        if (ClipboardHasFormat(format->Name))
            return &*format;
    return nullptr;
}

/// Ours has a byte-order mark. That of other programs may lack one, and is then UTF-8 as all text here.
TEncoding EncodingOf(const QByteArray& csv)
{
    return csv.size() >= 2 && csv[1] == '\0' ? TEncoding::UTF16LE() : TEncoding::UTF8();
}

/// What LibreOffice copies beside its plain text.
const QString SheetCells = "application/x-libreoffice-tsvc";

/// LibreOffice puts a cell in quotes for its line breaks and tabs only, so a bare `"open` seems to last until the next
/// `5"`. Its plain text, where these are blanks and each row is a line, tells which quotes are the cell's own.
QString QuoteCells(const QString& cells, const QString& plain)
{
    QString text;
    QStringView rest = cells;
    for (const QStringView row : QStringView(plain).split(u'\n')) {
        for (const QStringView value : row.split(u'\t')) {
            const bool isBare = rest.startsWith(value);
            const QStringView cell = rest.mid(0, isBare ? value.size() : value.size() + value.count(u'"') + 2);
            rest = rest.mid(cell.size());
            // The plain text of a lone cell has its line breaks and tabs.
            if (!rest.isEmpty() && rest.front() != u'\t' && rest.front() != u'\n')
                return cells;
            text += isBare && value.startsWith(u'"') ? QuotedStr(value.toString(), u'"') : cell.toString();
            text += rest.mid(0, 1);
            rest = rest.mid(1);
        }
    }
    return text;
}

/// The lines of a cell are one in LibreOffice's plain text. Beside that it offers what spreadsheets elsewhere copy.
QByteArray ReadClipboardText()
{
    // Qt knows the several ways in which programs hand out plain text.
    const QString plain = QGuiApplication::clipboard()->text();
    const auto cells = GetClipboardBytes(SheetCells);
    if (!cells)
        return plain.toUtf8();
    // A tab in a cell of several lines arrives as this character.
    constexpr QChar innerTab(1);
    return QuoteCells(TEncoding::UTF16LE().GetString(*cells), plain).replace(innerTab, u'\t').toUtf8();
}

/// One number in each line, perhaps with the user's currency, and nothing else: a column as sheets in a browser give
/// it.
bool IsColumnOfNumbers(const QByteArray& text)
{
    const QString currency = u'(' + QRegularExpression::escape(QLocale().currencySymbol()) + ")?";
    const QRegularExpression column("\\A(" + currency + "\\h*[-+]?\\d[\\d.\\h]*(,\\d+)?\\h*" + currency +
                                        "\\h*\r?(\n|\\z))++\\z",
                                    QRegularExpression::UseUnicodePropertiesOption);
    return column.match(QString::fromUtf8(text)).hasMatch();
}

/// Of one column. In any other text quotes are characters like all others.
bool IsCSV(TBuffer text)
{
    TCSVParser parser(std::move(text), {});
    while (!parser.Eof() && parser.GetLastError().isEmpty())
        parser.ReadValues();
    return parser.GetLastError().isEmpty();
}

QChar FindDelimiter(const QByteArray& text, const TEncoding& encoding)
{
    // A single column has no delimiter, but perhaps names with a comma or a quote.
    const bool hasDecimalCommas = TFormatSettings::OfUser().DecimalSeparator == u',' && IsColumnOfNumbers(text);
    if (ClipboardHasFormat(SheetCells) || hasDecimalCommas)
        return u'\t';
    QBuffer stream;
    stream.setData(text);
    stream.open(QIODevice::ReadOnly);
    const QChar delimiter = DetectDelimiter(stream, encoding);
    return delimiter.isNull() && !IsCSV(TBuffer(stream, encoding)) ? u'\t' : delimiter;
}

/// People write a list with a blank behind each comma.
QByteArray WithoutBlanksBehind(QChar delimiter, const QByteArray& text)
{
    QByteArray result;
    bool isQuoted = false, isBehind = false;
    for (const char character : text) {
        isBehind = isBehind && character == ' ';
        if (isBehind)
            continue;
        result += character;
        isQuoted ^= character == '"';
        isBehind = !isQuoted && character == delimiter.toLatin1();
    }
    return result;
}

} // namespace

void CopyRowsToClipboard(const IRowSource& rows, const QString& privateFormat)
{
    const TWaitCursor waitCursor;
    QGuiApplication::clipboard()->setMimeData(new TRowsMimeData(rows, privateFormat));
}

void CopyDataSetToClipboard(TDataSet& dataSet, const QList<TBookmark>& bookmarks, const QStringList& fieldNames,
                            const QString& privateFormat)
{
    TClipboardExporter exporter;
    exporter.DataSet = &dataSet;
    exporter.Bookmarks = bookmarks;
    exporter.FieldNames = fieldNames;
    dataSet.CheckBrowseMode();
    const TControlsDisabled disabled(dataSet);
    CopyRowsToClipboard(exporter.ChooseRows(), privateFormat);
}

QString ReadValueFromClipboard()
{
    const TRowFormat* format = FindBestFormat();
    if (!format || format->Content != TContent::Text)
        return {};
    static const QRegularExpression oneLine("\\A([^\\t\\r\\n]++)(\\r\\n|\\r|\\n)?\\z");
    return oneLine.match(QGuiApplication::clipboard()->text()).captured(1);
}

std::unique_ptr<TImportedRows> ReadRowsFromClipboard(const TDataSet& target)
{
    const TRowFormat* format = FindBestFormat();
    if (!format)
        return nullptr;
    const QByteArray bytes = format->Content == TContent::Text ? ReadClipboardText()
                                                               : GetClipboardBytes(format->Name).value_or(QByteArray());
    if (bytes.isEmpty())
        return nullptr;
    const TWaitCursor waitCursor;
    if (format->Content == TContent::JSON)
        return std::make_unique<TImportedRows>(bytes);
    const TEncoding encoding = format->Content == TContent::CSV ? EncodingOf(bytes) : TEncoding::UTF8();
    const QChar delimiter = FindDelimiter(bytes, encoding);
    const bool isWritten = format->Content == TContent::Text && (delimiter == u',' || delimiter == u';');
    return std::make_unique<TImportedRows>(isWritten ? WithoutBlanksBehind(delimiter, bytes) : bytes, encoding,
                                           delimiter, target);
}
