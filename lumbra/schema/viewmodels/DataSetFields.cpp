#include "lumbra/schema/viewmodels/DataSetFields.h"

#include "lumbra/core/Identifiers.h"
#include "lumbra/core/logging/Logging.h"
#include "lumbra/sqlite/Database.h"
#include "lumbra/sqlite/dataset/Table.h"
#include "platform/rtl/Localize.h"

namespace {

QStringList ChooseColumns(const TFieldDefs& defs, const QStringList& columnOrder, TRecordNumbers recordNumbers)
{
    const auto exists = [&](const QString& name) { return name == RowIndexFieldName || defs.Find(name); };
    if (!columnOrder.isEmpty() && std::all_of(columnOrder.begin(), columnOrder.end(), exists))
        return columnOrder;
    QStringList names;
    if (recordNumbers == TRecordNumbers::Show)
        names.append(RowIndexFieldName);
    for (const auto& def : defs)
        names.append(def->Name);
    return names;
}

void AddRecordNumberField(TDLTable& dataSet)
{
    TField& field = dataSet.AddField(RowIndexFieldName, ftLargeint);
    field.SetFieldKind(fkCalculated);
    field.SetReadOnly(true);
    field.SetDisplayLabel(Localize("RecNo"));
}

TField& AddColumnField(TDLTable& dataSet, const TFieldDef& def)
{
    constexpr int LeastFixedDecimals = 2;
    const TFieldType type = TDLBufferedData::BufferedFieldTypes.Contains(def.DataType) ? def.DataType : ftWideString;
    TField& field = dataSet.AddField(def.Name, type, def.Size);
    if (type == ftFloat && def.Precision >= LeastFixedDecimals) {
        field.SetPrecision(def.Precision);
        field.SetDisplayFormat("0." + QString(def.Precision, u'0'));
    }
    field.SetVisible(!def.Attributes.testFlag(faHiddenCol));
    return field;
}

void AddFields(TDLTable& dataSet, const QStringList& names)
{
    const TFieldDefs& defs = dataSet.GetFieldDefs();
    for (const QString& name : names) {
        if (dataSet.FindField(name))
            continue;
        if (name == RowIndexFieldName)
            AddRecordNumberField(dataSet);
        else
            AddColumnField(dataSet, *defs.Find(name));
    }
    // Without its key, which the user may have hidden, a row could not be edited.
    const QString key = dataSet.GetDatabase()->GetKeyFieldNames(dataSet.GetTableName());
    for (const QString& name : SplitIdentifierList(key, u';')) {
        if (const TFieldDef* def = defs.Find(name); def && !dataSet.FindField(name))
            AddColumnField(dataSet, *def).SetVisible(false);
    }
}

} // namespace

bool IsLockFailure(const std::exception& failure)
{
    const auto* sqliteFailure = dynamic_cast<const ESQLiteException*>(&failure);
    return sqliteFailure ? IsLockedCode(sqliteFailure->ErrorCode())
                         : dynamic_cast<const ELoadRefused*>(&failure) != nullptr;
}

void RebuildDataSetFields(TDLTable& dataSet, const QStringList& columnOrder, TRecordNumbers recordNumbers)
{
    const TControlsDisabled disabled(dataSet);
    dataSet.Close();
    dataSet.GetFields().Clear();
    dataSet.UpdateFieldDefs();
    AddFields(dataSet, ChooseColumns(dataSet.GetFieldDefs(), columnOrder, recordNumbers));
    try {
        dataSet.Open();
    } catch (const Exception& failure) {
        if (IsLockFailure(failure))
            throw;
        TLogging::LogFailure("RebuildDataSetFields", std::current_exception());
        dataSet.Close();
        dataSet.GetFields().Clear();
        dataSet.Open();
    }
    dataSet.First();
}
