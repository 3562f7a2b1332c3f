#include "lumbra/schema/viewmodels/DataSetFields.h"

#include "lumbra/core/Identifiers.h"
#include "lumbra/core/logging/Logging.h"
#include "lumbra/sql/Parser.h"
#include "lumbra/sqlite/Database.h"
#include "lumbra/sqlite/dataset/Query.h"
#include "lumbra/sqlite/dataset/Table.h"
#include "platform/rtl/Localize.h"

#include <algorithm>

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

void AddRecordNumberField(TDataSet& dataSet)
{
    TField& field = dataSet.AddField(RowIndexFieldName, ftLargeint);
    field.SetFieldKind(fkCalculated);
    field.SetReadOnly(true);
    field.SetDisplayLabel(Localize("RecNo"));
}

TField& AddColumnField(TDataSet& dataSet, const TFieldDef& def)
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

void AddFields(TDataSet& dataSet, const QStringList& names, const QStringList& keyNames)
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
    for (const QString& name : keyNames) {
        if (const TFieldDef* def = defs.Find(name); def && !dataSet.FindField(name))
            AddColumnField(dataSet, *def).SetVisible(false);
    }
}

void DescribeAnew(TDLSQLDataSet& dataSet)
{
    QStringList names;
    for (const auto& def : dataSet.GetFieldDefs())
        names.append(def->Name);
    dataSet.Close();
    dataSet.GetFields().Clear();
    dataSet.UpdateFieldDefs();

    names.removeIf([&](const QString& name) { return dataSet.GetFieldDefs().Find(name) != nullptr; });
    std::ranges::transform(names, names.begin(), [](const QString& name) { return QuoteName(name); });
    // It would fail at the first row, or compare with the name itself.
    if (!dataSet.GetFilter().isEmpty() && ConvertFilterToSQL(dataSet.GetFilter(), names).isEmpty()) {
        dataSet.SetFiltered(false);
        dataSet.SetFilter({});
    }
}

void OpenWithFields(TDataSet& dataSet)
{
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

void ArrangeFields(TDataSet& dataSet, const QStringList& names)
{
    for (TField* field : dataSet.GetFields())
        field->SetVisible(false);
    int index = 0;
    for (const QString& name : names) {
        const TFieldDef* def = dataSet.GetFieldDefs().Find(name);
        if (TField* field = dataSet.FindField(name); field && def && !field->GetVisible()) {
            field->SetVisible(!def->Attributes.testFlag(faHiddenCol));
            field->SetIndex(index++);
        }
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
    DescribeAnew(dataSet);
    AddFields(dataSet, ChooseColumns(dataSet.GetFieldDefs(), columnOrder, recordNumbers),
              SplitIdentifierList(dataSet.GetDatabase()->GetKeyFieldNames(dataSet.GetTableName()), u';'));
    OpenWithFields(dataSet);
}

void RebuildDataSetFields(TDLQuery& dataSet, const QStringList& columnOrder, TRecordNumbers recordNumbers)
{
    const TControlsDisabled disabled(dataSet);
    if (!dataSet.CanReopen()) {
        // Those of a former statement would hide all columns of this one.
        if (!dataSet.GetActive())
            dataSet.GetFields().Clear();
        dataSet.Open();
        return ArrangeFields(dataSet, ChooseColumns(dataSet.GetFieldDefs(), columnOrder, recordNumbers));
    }
    DescribeAnew(dataSet);
    // Which columns are the key shows only at opening, and the statement reads them all in any case.
    const TFieldDefs& defs = dataSet.GetFieldDefs();
    AddFields(dataSet, ChooseColumns(defs, columnOrder, recordNumbers), ChooseColumns(defs, {}, TRecordNumbers::Hide));
    // No second attempt, as for a table: a query may take minutes to fail.
    dataSet.Open();
}
