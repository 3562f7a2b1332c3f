#include "lumbra/dataio/ado/ADODataSet.h"

#include "platform/rtl/Text.h"

void TZentAdoField::SetValue(TADOValue value)
{
    FValue = std::move(value);
    FHasLongNumbers = FHasLongNumbers || FValue.IsLongNumber;
}

TZentAdoDataSet::TZentAdoDataSet(TOdbcThreadRef connection, QString sql)
    : FConnection(std::move(connection)), FSQL(std::move(sql))
{
    ExecuteCommand();
    for (const TOdbcColumn& column : FReader->GetColumns())
        FFields.emplace_back(column, FReader->GetColumnType(GetFieldCount()));
    Fetch();
}

TZentAdoDataSet::~TZentAdoDataSet()
{
    // The connection's thread may wait for rows that nobody wants any more, and whoever comes next would wait with it.
    if (FNextRows.valid() && FNextRows.wait_for(std::chrono::seconds(0)) != std::future_status::ready)
        FConnection->GiveUp();
}

void TZentAdoDataSet::ExecuteCommand()
{
    FReader = FConnection->Create<TADORowReader>(FSQL);
    FRows.clear();
    FRow = 0;
    RequestRows();
}

void TZentAdoDataSet::RequestRows()
{
    FNextRows = FConnection->Begin([reader = FReader](const TOdbcConnectionRef&) { return reader->ReadRows(); });
}

void TZentAdoDataSet::Fetch()
{
    if (FRow == FRows.size()) {
        FRows = FConnection->Await(FNextRows);
        FRow = 0;
        FEof = FRows.empty();
        if (FEof)
            return;
        RequestRows();
    }
    std::vector<TADOValue>& row = FRows[FRow++];
    for (std::size_t index = 0; index < FFields.size(); ++index)
        FFields[index].SetValue(std::move(row[index]));
}

IZentField* TZentAdoDataSet::FieldByName(const QString& name)
{
    const auto found =
        std::ranges::find_if(FFields, [&](const TZentAdoField& field) { return SameText(field.GetFieldName(), name); });
    return found == FFields.end() ? nullptr : &*found;
}

IZentField* TZentAdoDataSet::GetFields(int index)
{
    return index >= 0 && index < GetFieldCount() ? &FFields[index] : nullptr;
}

void TZentAdoDataSet::First()
{
    if (std::exchange(FBof, true))
        return;
    ExecuteCommand();
    Fetch();
}

void TZentAdoDataSet::Next()
{
    if (FEof)
        return;
    FBof = false;
    Fetch();
}
