#include "lumbra/formats/TextImport.h"

#include "lumbra/core/dataset/MemDataSet.h"
#include "lumbra/formats/TextImportTargets.h"
#include "lumbra/formats/TextParser.h"
#include "lumbra/formats/TextValues.h"
#include "lumbra/sqlite/UniqueNames.h"
#include "platform/rtl/Localize.h"
#include "platform/rtl/Text.h"

namespace {

constexpr int LinesPerProgress = 1024;

/// One column, and the types that could still hold all of its values.
struct TFieldInfo {
    QString FieldName;
    TFieldTypes FieldTypes;
    qsizetype MaxLength = 0;

    void Narrow(const QString& text, const TTextFormat& format)
    {
        MaxLength = std::max(MaxLength, text.size());
        // Only CSV can tell an empty text from no value.
        if (text.isEmpty()) {
            if (format.Delimiter != u'\t')
                FieldTypes = FieldTypes - TFieldTypes{ftBoolean, ftFloat, ftLargeint};
            return;
        }
        if (TryReadBlobLiteral(text)) {
            FieldTypes = {ftBlob};
            return;
        }
        const TFormatSettings settings = SettingsFor(format.DecimalSeparator);
        const bool leadingZero = text.size() > 1 && text.front() == u'0' && !text.contains(format.DecimalSeparator);
        KeepIf(ftBoolean, [&] { return SameText(text, "TRUE") || SameText(text, "FALSE"); });
        KeepIf(ftFloat, [&] { return !leadingZero && TryStrToFloatGrouped(text, settings); });
        KeepIf(ftLargeint, [&] { return !leadingZero && TryStrToInt64Grouped(text, settings); });
        KeepIf(ftWideString, [&] { return !text.contains(u'\n') && !text.contains(QChar()); });
    }

    void KeepIf(TFieldType type, const auto& holds)
    {
        if (FieldTypes.Contains(type) && !holds())
            FieldTypes = FieldTypes - TFieldTypes{type};
    }

    void AddTo(TDataSet& dataSet) const
    {
        constexpr int SizeWithoutValues = 50;
        if (dataSet.FindField(FieldName))
            throw EDatabaseError(Localize("Error: duplicate field name: '%s'", FieldName));
        if (MaxLength == 0 && FieldTypes.Contains(ftWideString)) {
            dataSet.AddField(FieldName, ftWideString, SizeWithoutValues);
            return;
        }
        constexpr TFieldType Preferred[] = {ftBoolean, ftLargeint, ftFloat, ftWideString, ftBlob, ftWideMemo};
        const TFieldType type =
            *std::ranges::find_if(Preferred, [this](TFieldType t) { return FieldTypes.Contains(t); });
        dataSet.AddField(FieldName, type, type == ftWideString ? int(MaxLength) : 0);
    }
};

QStringList NamesOf(const QVariantList& header)
{
    QStringList names;
    for (const QVariant& value : header)
        names.append(value.toString());
    return UniqueNames(names);
}

/// As "4: Smith", for several columns may begin with the same value. From ten columns on it is "04: Smith", so that the
/// names also sort in the order of the columns.
QString NameByFirstValue(const QVariantList& firstRecord, qsizetype index)
{
    const qsizetype digits = QString::number(firstRecord.size()).size();
    const QString number = QString::number(index + 1).rightJustified(digits, u'0');
    return (number + ": " + firstRecord[index].toString()).simplified();
}

QList<TFieldInfo> DescribeColumns(const QVariantList& firstRecord, TFirstRow firstRow, TFieldTyping typing)
{
    constexpr TFieldTypes Detectable{ftWideMemo, ftBoolean, ftFloat, ftWideString, ftLargeint};
    QVariantList names = firstRecord;
    for (qsizetype index = 0; index < names.size() && firstRow == TFirstRow::Values; ++index)
        names[index] =
            typing == TFieldTyping::AutoDetect ? Format("Field_%d", index + 1) : NameByFirstValue(firstRecord, index);
    QList<TFieldInfo> columns;
    for (const QString& name : NamesOf(names))
        columns.append({name, typing == TFieldTyping::AutoDetect ? Detectable : TFieldTypes{ftWideMemo}});
    return columns;
}

QVariantList ReadRecord(TTextParser& parser)
{
    QVariantList values = parser.ReadValues();
    if (!parser.GetLastError().isEmpty())
        throw EConvertError(parser.GetLastError());
    return values;
}

/// Empty lines before it are none.
QVariantList ReadFirstRecord(TTextParser& parser)
{
    QVariantList values = ReadRecord(parser);
    while (IsBlankRecord(values) && !parser.Eof())
        values = ReadRecord(parser);
    return values;
}

/// The start of the text, unless the first record reaches beyond that.
TBuffer TextWithFirstRecord(QIODevice& stream, const TTextFormat& format)
{
    constexpr qint64 SampleBytes = 100'000;
    const TBuffer sample(stream, format.Encoding, SampleBytes);
    const auto parser = TTextParser::Create(sample, format.Delimiter);
    const QVariantList first = parser->ReadValues();
    // Whether a quote in TSV holds several lines shows only at its end.
    const bool mayGoOn =
        first.isEmpty() || parser->Eof() || IsBlankRecord(first) ||
        std::ranges::any_of(first, [](const QVariant& name) { return name.toString().contains(u'"'); });
    return mayGoOn ? TBuffer(stream, format.Encoding) : sample;
}

void CheckNothingBeyond(const QVariantList& values, qsizetype count)
{
    for (qsizetype column = count; column < values.size(); ++column)
        if (!values[column].toString().isEmpty())
            throw EConvertError(Localize("The row has %d values, but there are only %d columns", values.size(), count));
}

} // namespace

TTextFormat TTextFormat::Detect(QIODevice& stream, const TEncoding& encoding)
{
    const QChar delimiter = DetectDelimiter(stream, encoding);
    return {encoding, delimiter, DetectDecimalSeparator(stream, encoding, delimiter, TFirstRow::Names)};
}

bool TTextImporter::TryLine(qint64 line, const std::function<void()>& work)
{
    try {
        work();
        return true;
    } catch (const EAbort&) {
        throw;
    } catch (const Exception& failure) {
        const QString message = Localize("Line %d: %s", line, failure.Message());
        if (!IgnoreErrors)
            throw EConvertError(message, std::current_exception());
        Errors.append(message);
        return false;
    }
}

void TTextImporter::DetectFields(TDataSet& dataSet, QIODevice& stream, const TTextFormat& format, TFieldTyping typing)
{
    if (FCanceled)
        return;
    const auto parser = TTextParser::Create(typing == TFieldTyping::AutoDetect ? TBuffer(stream, format.Encoding)
                                                                               : TextWithFirstRecord(stream, format),
                                            format.Delimiter);
    QVariantList first;
    TryLine(0, [&] { first = ReadFirstRecord(*parser); });
    QList<TFieldInfo> columns = DescribeColumns(first, format.FirstRow, typing);

    const auto narrow = [&](const QVariantList& values) {
        for (qsizetype column = 0; column < std::min(values.size(), columns.size()) && !IsBlankRecord(values); ++column)
            columns[column].Narrow(values[column].toString(), format);
    };
    if (typing == TFieldTyping::AutoDetect && format.FirstRow == TFirstRow::Values)
        narrow(first);
    for (qint64 line = 1; typing == TFieldTyping::AutoDetect && !parser->Eof(); ++line) {
        narrow(parser->ReadValues());
        if (line % LinesPerProgress == 0)
            Progress(Localize("Detecting fields, %d lines read", line));
        if (FCanceled)
            return;
    }

    dataSet.Close();
    dataSet.GetFieldDefs().Clear();
    dataSet.GetFields().Clear();
    for (const TFieldInfo& column : std::as_const(columns))
        column.AddTo(dataSet);
}

void TTextImporter::ImportRows(const TDataSet& dataSet, QIODevice& stream, const TTextFormat& format,
                               TTextImportTarget& target)
{
    if (FCanceled)
        return;
    const auto parser = TTextParser::Create(TBuffer(stream, format.Encoding), format.Delimiter);
    QStringList names;
    for (const TField* field : dataSet.GetFields())
        if (field->GetVisible())
            names.append(field->GetFieldName());
    if (format.FirstRow == TFirstRow::Names)
        TryLine(0, [&] { names = NamesOf(ReadFirstRecord(*parser)); });
    QList<TField*> fields;
    for (const QString& name : std::as_const(names))
        fields.append(dataSet.FindField(name));
    target.SetColumns(names, fields);

    qint64 imported = 0;
    qint64 skipped = 0;
    const auto report = [&] { Progress(Localize("%d rows imported, %d rows skipped", imported, skipped)); };
    bool added = false;
    const std::function<void()> importRecord = [&] {
        const QVariantList values = ReadRecord(*parser);
        if (values.isEmpty() || IsBlankRecord(values))
            return;
        CheckNothingBeyond(values, names.size());
        target.AddRow(values);
        added = true;
    };
    for (qint64 line = 1; !parser->Eof() && !FCanceled; ++line) {
        if (!TryLine(line, importRecord))
            ++skipped;
        else if (std::exchange(added, false) && ++imported % LinesPerProgress == 0)
            report();
    }
    report();
}

void TTextImporter::LoadDataSet(TDataSet& dataSet, QIODevice& stream, const TTextFormat& format)
{
    if (FCanceled)
        return;
    const TControlsDisabled disabled(dataSet);
    dataSet.Open();
    TTextImportTargetDataSet target(dataSet, SettingsFor(format.DecimalSeparator));
    ImportRows(dataSet, stream, format, target);
}

void TTextImporter::SQLImport(const TDataSet& dataSet, QIODevice& stream, const TTextFormat& format,
                              const QString& tableName)
{
    TTextImportDestSQL target(tableName, OnSQLCallback, SettingsFor(format.DecimalSeparator));
    ImportRows(dataSet, stream, format, target);
}

void LoadTextIntoMemDataSet(TDLMemDataSet& dataSet, QIODevice& stream, const TTextFormat& format, TFieldTyping typing)
{
    TTextImporter importer;
    importer.DetectFields(dataSet, stream, format, typing);
    if (typing == TFieldTyping::Text) {
        dataSet.Open();
        TTextImportTargetStore store(dataSet);
        importer.ImportRows(dataSet, stream, format, store);
        dataSet.Refresh();
    } else {
        importer.LoadDataSet(dataSet, stream, format);
    }
    dataSet.First();
}
