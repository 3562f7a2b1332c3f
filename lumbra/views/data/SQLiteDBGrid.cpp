#include "lumbra/views/data/SQLiteDBGrid.h"

#include "lumbra/core/ServiceLocator.h"
#include "lumbra/schema/items/Identifier.h"
#include "lumbra/schema/items/SQLiteObjects.h"
#include "lumbra/shell/ShellServices.h"
#include "lumbra/sqlite/dataset/SQLDataSet.h"
#include "lumbra/ui/grid/StoppableWork.h"
#include "lumbra/ui/grid/cells/StoredValue.h"
#include "lumbra/views/data/TableValueSelector.h"

namespace {

void ChooseForeignKeyValue(TField& field, const TForeignKeyData& key)
{
    TDLSQLiteDatabase& database = *CheckedCast<TDLSQLDataSet>(field.GetDataSet())->GetDatabase();
    const TShownCell cell(field);
    QVariant value = cell.Value();
    if (TfrmTableValueSelector::SelectTableValue(database, key.ParentTable, key.ParentColumns.first(), value))
        cell.Write(value);
}

void OpenViewer(TField& field)
{
    const std::shared_ptr<IRecordEditors> viewers = GetService<IRecordEditors>();
    if (field.GetDataType() == ftGraphic)
        return viewers->EditImage(field);
    // A column without declared type is a text field, and holds pictures as well.
    const QVariant value = ReadStoredValue(field);
    const bool isBinary = StorageClassOf(value) == TStorageClass::Blob && !IsValidText(value);
    if (TextFieldTypes.Contains(field.GetDataType()) && !isBinary)
        viewers->EditText(field);
    else if (IsSupportedImage(value))
        viewers->EditImage(field);
    else
        viewers->EditBlob(field);
}

} // namespace

void TSQLiteDBGrid::SetShowEditButtons(bool value)
{
    if (std::exchange(FShowEditButtons, value) != value)
        DataSetChanged();
}

void TSQLiteDBGrid::RunLongWork(const std::function<void()>& work)
{
    RunStoppable(GetDataSet(), work);
}

void TSQLiteDBGrid::InitColumnProperties(const TGridColumn& column, TColumnProperties& properties)
{
    TZentDBGrid::InitColumnProperties(column, properties);
    const TField& field = *column.Field;
    if (!FShowEditButtons || properties.OnButtonClick || !field.GetDataSet()->GetCanModify())
        return;
    if ((TextFieldTypes + BinaryFieldTypes).Contains(field.GetDataType()) || FindForeignKey(field))
        properties.OnButtonClick = {this, &TSQLiteDBGrid::EditButtonClick};
}

void TSQLiteDBGrid::DataSetChanged()
{
    TZentDBGrid::DataSetChanged();
    FForeignKeys.reset();
}

QList<TForeignKeyData> TSQLiteDBGrid::ReadForeignKeys() const
{
    const auto* rows = qobject_cast<TDLSQLDataSet*>(GetDataSet());
    if (!MetadataList || !rows || rows->GetTableInfoRecs().size() != 1)
        return {};
    const TTableInfoRec& source = rows->GetTableInfoRecs().first();
    const QString name = QuoteQualifiedName(SchemaOrMain(source.DatabaseName), source.TableName);
    const TDLSQLiteMetadata* model =
        MetadataList->FindFirst([rows](const auto* each) { return each->GetDatabase() == rows->GetDatabase(); });
    const auto* table = model ? qobject_cast<TSQLiteTableInfo*>(model->FindObject(name)) : nullptr;
    if (!table)
        return {};

    // A parent always stands in the file of its child.
    const QString schema = SplitObjectName(name).Schema;
    QList<TForeignKeyData> keys;
    for (const TSQLiteForeignKeyInfo* key : *table->GetForeignKeys())
        keys.append({key->GetChildKey()->Lines(), {schema, key->GetParentTableName()}, key->GetParentKey()->Lines()});
    return keys;
}

std::optional<TForeignKeyData> TSQLiteDBGrid::FindForeignKey(const TField& field)
{
    if (!FForeignKeys)
        FForeignKeys = ReadForeignKeys();
    if (FForeignKeys->isEmpty())
        return std::nullopt;
    const TFieldInfoRecs& columns = CheckedCast<TDLSQLDataSet>(field.GetDataSet())->GetFieldInfoRecs();
    const auto column = std::ranges::find_if(
        columns, [&](const TFieldInfoRec& each) { return SameIdentifierText(each.FinalName, field.GetFieldName()); });
    if (column == columns.end())
        return std::nullopt;
    for (const TForeignKeyData& key : std::as_const(*FForeignKeys)) {
        if (key.ChildColumns.size() == 1 && !key.ParentColumns.isEmpty() &&
            SameIdentifierText(key.ChildColumns.first(), column->FieldName))
            return key;
    }
    return std::nullopt;
}

void TSQLiteDBGrid::EditButtonClick(QObject*)
{
    TField* field = IsFilterRowFocused() ? nullptr : GetSelectedField();
    if (!field)
        return;
    if (const std::optional<TForeignKeyData> key = FindForeignKey(*field))
        ChooseForeignKeyValue(*field, *key);
    else
        OpenViewer(*field);
}
