#include "lumbra/views/records/TextKinds.h"

#include "lumbra/core/Identifiers.h"
#include "lumbra/sqlite/Database.h"
#include "lumbra/sqlite/dataset/FieldParams.h"
#include "lumbra/sqlite/dataset/SQLDataSet.h"
#include "lumbra/ui/controls/MemoText.h"
#include "platform/data/FieldClasses.h"
#include "platform/rtl/Format.h"

namespace {

bool IsTextField(const TField& field)
{
    return TextFieldTypes.Contains(field.GetDataType());
}

bool IsOneLine(const TField& field)
{
    constexpr int LongestLine = 128;
    return IsTextField(field) && field.GetSize() >= 1 && field.GetSize() <= LongestLine;
}

/// Whoever gives most of his texts a size means the others to be longer.
bool IsAmongLines(const TDataSet& dataSet)
{
    const auto& fields = dataSet.GetFields();
    return 2 * std::ranges::count_if(fields, [](const TField* field) { return IsOneLine(*field); }) >
           std::ranges::count_if(fields, [](const TField* field) { return IsTextField(*field); });
}

/// As "A" and "M7". Notes may be short too, and a field may hold several telephone numbers.
bool IsCode(const QString& text)
{
    constexpr int LongestCode = 3;
    const auto isOther = [](QChar character) { return !character.isUpper() && !character.isDigit(); };
    return text.size() <= LongestCode && std::ranges::none_of(text, isOther);
}

TRecordSet ReadTexts(const TDataSet& dataSet)
{
    constexpr int Records = 200;
    constexpr int Start = 200;
    const auto* rows = qobject_cast<const TDLSQLDataSet*>(&dataSet);
    if (!rows || !rows->GetCanModify() || rows->GetTableInfoRecs().size() != 1)
        return {};
    QStringList columns;
    for (const TField* field : rows->GetFields()) {
        if (IsTextField(*field) && !IsOneLine(*field))
            columns.append(Format("substr(%s, 1, %d) as %s", QuoteName(FieldOriginName(*field)), Start,
                                  QuoteName(field->GetFieldName())));
    }
    if (columns.isEmpty())
        return {};
    const TTableInfoRec& table = rows->GetTableInfoRecs().first();
    const TDLSQLiteDatabase::TNoWaiting noWaiting(*rows->GetDatabase());
    try {
        return rows->GetDatabase()->GetRecordSet(Format("select %s from %s limit %d", columns.join(", "),
                                                        QuoteQualifiedName(table.DatabaseName, table.TableName),
                                                        Records));
    } catch (const ESQLiteException&) {
        // While another program writes, the record is shown all the same.
        return {};
    }
}

} // namespace

TTextKinds::TTextKinds(const TDataSet& dataSet) : FDataSet(dataSet), FTexts(ReadTexts(dataSet)) {}

TTextKind TTextKinds::Of(const TField& field) const
{
    if (IsOneLine(field))
        return TTextKind::OneLine;
    int texts = 0;
    int remarks = 0;
    int severalLines = 0;
    int codes = 0;
    const QString name = field.GetFieldName();
    for (const QString& text : FTexts.GetNames().contains(name) ? FTexts.GetColumn(name) : QStringList()) {
        texts += !text.isEmpty();
        remarks += IsRemark(text);
        severalLines += text.trimmed().contains(u'\n');
        codes += !text.isEmpty() && IsCode(text);
    }
    constexpr int EnoughToKnow = 5;
    if (texts >= EnoughToKnow && codes == texts)
        return TTextKind::OneLine;
    const bool holdsNotes = IsAmongLines(FDataSet) || (severalLines > 0 && 20 * severalLines >= texts) ||
                            (remarks > 0 && 4 * remarks >= texts);
    return holdsNotes ? TTextKind::Note : TTextKind::Any;
}
