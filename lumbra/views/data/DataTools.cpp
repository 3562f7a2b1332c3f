#include "lumbra/views/data/DataTools.h"

#include "lumbra/formats/RowSource.h"
#include "lumbra/schema/WaitCursor.h"
#include "lumbra/ui/controls/Edits.h"
#include "platform/data/DataSet.h"
#include "platform/rtl/Localize.h"

#include <algorithm>

namespace {

constexpr TFieldTypes RightAlignedTypes{ftSmallint, ftInteger, ftWord,     ftFloat, ftCurrency,
                                        ftBCD,      ftAutoInc, ftLargeint, ftFMTBcd};
constexpr qint64 PaddingFactor = 10;
constexpr qint64 PageSize = 256;

/// Collects the texts of records until a limit is reached, and pads them to columns.
class TTextTable {
public:
    TTextTable(const QList<const TField*>& fields, qint64 limit)
        : FFields(fields), FValues(int(fields.size())), FLimit(limit)
    {
        for (const TField* field : fields)
            FWidths.append(field->GetDisplayLabel().size());
    }

    bool IsFull() const { return FFull; }

    void Add(const TRecordBuffer& record)
    {
        QStringList texts;
        qint64 lineSize = 0;
        for (int column = 0; column < FFields.size(); ++column) {
            texts.append(FieldToText(*FFields[column], record));
            lineSize += std::max(FWidths[column], texts.last().size()) + 1;
        }
        // One long value widens every line.
        const qsizetype row = FValues.Count();
        FFull = row > 0 && lineSize * (row + 1) / PaddingFactor > FLimit;
        if (FFull)
            return;
        for (int column = 0; column < FFields.size(); ++column) {
            FValues.SetValues(column, row, texts[column]);
            FWidths[column] = std::max(FWidths[column], texts[column].size());
            FTotal += texts[column].size();
        }
        FFull = FTotal > FLimit;
    }

    QStringList Lines() const
    {
        QStringList lines{Line([this](int column) { return FFields[column]->GetDisplayLabel(); }),
                          Line([this](int column) { return QString(FWidths[column], u'-'); })};
        for (qsizetype row = 0; row < FValues.Count(); ++row)
            lines.append(Line([&](int column) { return FValues.GetValues(column, row); }));
        if (FFull)
            lines += {"", "", Localize("Could not load all records: memory limit of %d bytes reached.", FLimit)};
        return lines;
    }

private:
    template <class TextOf>
    QString Line(const TextOf& textOf) const
    {
        QString line;
        for (int column = 0; column < FFields.size(); ++column) {
            const QString text = textOf(column);
            const bool isNumber = RightAlignedTypes.Contains(FFields[column]->GetDataType());
            line += isNumber ? text.rightJustified(FWidths[column]) : text.leftJustified(FWidths[column]);
            line += u' ';
        }
        return line;
    }

    QList<const TField*> FFields;
    QList<qsizetype> FWidths;
    TDataSetData FValues;
    qint64 FLimit;
    qint64 FTotal = 0;
    bool FFull = false;
};

} // namespace

const QString& TDataSetData::GetValues(int column, qsizetype row) const
{
    Assert(column >= 0 && column < FFieldCount && row >= 0 && row < Count(), "No such cell in the table of texts");
    return FRows[row][column];
}

void TDataSetData::SetValues(int column, qsizetype row, const QString& value)
{
    Assert(column >= 0 && column < FFieldCount && row >= 0, "No such cell in the table of texts");
    while (Count() <= row)
        FRows.append(QStringList(FFieldCount));
    FRows[row][column] = value;
}

QString FieldToText(const TField& field, const TRecordBuffer& record)
{
    if (!record.GetHasData(field))
        return Localize("(null)");
    const QString text = field.TextIn(record, TTextForm::Display);
    const auto lineEnd = std::ranges::find_if(text, [](QChar c) { return c == u'\r' || c == u'\n'; });
    return lineEnd == text.end() ? text : text.first(lineEnd - text.begin()) + Localize(" (more...)");
}

QStringList DataSetToText(TDataSet* dataSet, qint64 limit)
{
    if (!dataSet || !dataSet->GetActive())
        return {};
    QList<const TField*> fields;
    for (const TField* field : dataSet->GetFields()) {
        if (field->GetVisible())
            fields.append(field);
    }
    if (fields.isEmpty())
        return {};

    TTextTable table(fields, limit);
    for (qint64 first = 0; !table.IsFull();) {
        const TRecordPage page =
            dataSet->ReadPage(first, int(std::clamp<qint64>(dataSet->GetPageLimit(), 1, PageSize)));
        CheckReadCompleted(*dataSet);
        if (page.empty())
            break;
        for (auto record = page.begin(); record != page.end() && !table.IsFull(); ++record)
            table.Add(**record);
        first += std::ssize(page);
    }
    return table.Lines();
}

void ShowDataSetAsText(TDataSet* dataSet, TZentRichEdit& richEdit, qint64 limit)
{
    const TWaitCursor waitCursor;
    richEdit.SetText(DataSetToText(dataSet, limit).join(u'\n'));
    richEdit.moveCursor(QTextCursor::Start);
}
