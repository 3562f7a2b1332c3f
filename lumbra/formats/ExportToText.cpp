#include "lumbra/formats/ExportToText.h"

#include "lumbra/core/SQLLiterals.h"
#include "lumbra/core/values/GroupedNumbers.h"
#include "lumbra/sqlite/Storage.h"
#include "platform/rtl/Localize.h"
#include "platform/rtl/Streams.h"
#include "platform/rtl/Text.h"

#include <charconv>
#include <cmath>

void TTextExporter::BeginExport(QIODevice& stream)
{
    FText.clear();
    FDecimalSeparator = GetDecimalSeparator();
    if (WriteEncodingPreamble)
        WriteBuffer(stream, Encoding.WithMark().GetPreamble());
}

void TTextExporter::WriteHeader(QIODevice&)
{
    for (const TExportColumn& column : GetColumns()) {
        if (&column != &GetColumns().front())
            FText.append(GetSeparator());
        AppendText(column.Name, true);
    }
    FText.append(CrLf);
}

void TTextExporter::WriteRecord(QIODevice& stream, TExportRow row, qint64)
{
    constexpr qsizetype FlushSize = 32'000;
    const QChar separator = GetSeparator();
    for (size_t column = 0; column < row.size(); ++column) {
        if (column > 0)
            FText.append(separator);
        AppendValue(row[column], GetColumns()[qsizetype(column)].DataType);
    }
    FText.append(CrLf);
    if (FText.size() >= FlushSize)
        Flush(stream);
}

void TTextExporter::EndExport(QIODevice& stream)
{
    Flush(stream);
}

void TTextExporter::Flush(QIODevice& stream)
{
    WriteBuffer(stream, Encoding.GetBytes(FText));
    FText.resize(0);
}

void TTextExporter::AppendValue(const TExportValue& value, TFieldType type)
{
    if (!value.Reading.isNull())
        return AppendText(value.Reading, false);
    switch (value.Kind) {
        using enum TExportValue::TKind;
    case Null: return;
    case Integer:
    case Real: return AppendNumber(value);
    case Text: return AppendText(value.AsText(), TextFieldTypes.Contains(type));
    case RawText: return AppendText(DecodeText(value.Data), TextFieldTypes.Contains(type));
    case Blob: return AppendBlob(value.Data);
    }
}

/// As FloatToStr writes it, but without a string of its own for each everyday number.
void TTextExporter::AppendNumber(const TExportValue& value)
{
    std::array<char, 32> digits;
    std::to_chars_result written{};
    if (value.Kind == TExportValue::TKind::Integer)
        written = std::to_chars(digits.begin(), digits.end(), value.AsInteger());
    else if (const double size = std::abs(value.AsReal()); size >= 1e-4 && size < 1e15)
        written = std::to_chars(digits.begin(), digits.end(), value.AsReal(), std::chars_format::fixed);
    else
        return AppendText(FloatToStr(value.AsReal()).replace(u'.', FDecimalSeparator), false);

    std::array<QChar, digits.size()> text;
    const auto end = std::transform(digits.begin(), written.ptr, text.begin(),
                                    [this](char c) { return c == '.' ? FDecimalSeparator : QChar::fromLatin1(c); });
    AppendText(QStringView(text.begin(), end), false);
}

void TCSVExporter::AppendText(QStringView text, bool inTextColumn)
{
    const auto needsQuotes = [this](QChar c) {
        return c == Delimiter || c == u'"' || c == u'\r' || c == u'\n' || c.isNull();
    };
    if ((AlwaysQuoteTextValues && inTextColumn) || text.isEmpty() || std::ranges::any_of(text, needsQuotes))
        Append(QuotedStr(text.toString(), u'"'));
    else
        Append(text);
}

void TCSVExporter::AppendBlob(QByteArrayView bytes)
{
    Append(IncludeBlobs ? BytesToBlobLiteral(bytes.toByteArray()) : QStringLiteral("(BLOB)"));
}

void TTSVExporter::BeginExport(QIODevice& stream)
{
    FHasBlobs = false;
    TTextExporter::BeginExport(stream);
}

void TTSVExporter::EndExport(QIODevice& stream)
{
    TTextExporter::EndExport(stream);
    if (ErrorLog && FHasBlobs)
        ErrorLog->append(Localize("Columns containing BLOB data have been saved as [BLOB_DATA]"));
}

QChar TTSVExporter::GetDecimalSeparator() const
{
    return TFormatSettings::OfUser().DecimalSeparator;
}

void TTSVExporter::AppendText(QStringView text, bool)
{
    const auto needsQuotes = [](QChar c) { return c == u'\t' || c == u'\r' || c == u'\n'; };
    // Spreadsheets read a quote as quoting only where a value begins with it.
    if (text.startsWith(u'"') || std::ranges::any_of(text, needsQuotes))
        Append(QuotedStr(text.toString(), u'"'));
    else
        Append(text);
}

void TTSVExporter::AppendBlob(QByteArrayView)
{
    FHasBlobs = true;
    Append(u"[BLOB_DATA]");
}
