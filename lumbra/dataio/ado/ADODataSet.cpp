#include "lumbra/dataio/ado/ADODataSet.h"

#include "platform/rtl/Text.h"

void TZentAdoField::TakeValue(TADOValue& value)
{
    std::swap(FValue, value);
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
    FRow = FRows.size();
    RequestRows({});
}

void TZentAdoDataSet::RequestRows(TADORows usedRows)
{
    // Values freed here would make the two threads wait for each other's memory at each of them.
    FNextRows =
        FConnection->Begin([reader = FReader, usedRows = std::move(usedRows)](const TOdbcConnectionRef&) mutable {
            usedRows = {};
            return reader->ReadRows();
        });
}

void TZentAdoDataSet::Fetch()
{
    if (FRow == FRows.size()) {
        TADORows usedRows = std::exchange(FRows, FConnection->Await(FNextRows));
        FRow = 0;
        FEof = FRows.empty();
        if (FEof)
            return;
        RequestRows(std::move(usedRows));
    }
    std::vector<TADOValue>& row = FRows[FRow++];
    for (std::size_t index = 0; index < FFields.size(); ++index)
        FFields[index].TakeValue(row[index]);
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
