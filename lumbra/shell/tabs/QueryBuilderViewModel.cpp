#include "lumbra/shell/tabs/QueryBuilderViewModel.h"

#include "lumbra/core/files/FileTools.h"
#include "lumbra/schema/model/MetadataList.h"
#include "lumbra/shell/common/FileDialog.h"
#include "lumbra/shell/common/Files.h"
#include "lumbra/ui/settings/SettingsInterfaces.h"
#include "platform/rtl/Localize.h"

#include <QFileInfo>

namespace {

std::optional<QString> ChooseLayoutFile(const QString& givenName, TFileDialogMode mode)
{
    if (!givenName.isEmpty())
        return givenName;
    return ShowFileDialog({Localize("XML files"), "*.xml", "LastLayoutFolder"}, *GetKeyValueSettings(), mode);
}

} // namespace

QStringList NamesOfItems(const TZentObjectListBase& items)
{
    QStringList names;
    for (const TMetadataBaseItem* item : ItemsAs<TMetadataBaseItem>(&items))
        names.append(item->GetName());
    return names;
}

QStringList ColumnNamesOf(const TMetadataBaseItem* object)
{
    if (const auto* table = qobject_cast<const TBaseTableInfo*>(object))
        return table->GetFieldNames();
    if (const auto* view = qobject_cast<const TBaseViewInfo*>(object))
        return view->GetFieldNames();
    QStringList names;
    if (const auto* table = qobject_cast<const TSQLiteVirtualTableInfo*>(object)) {
        for (const TBaseFieldInfo* field : *table->GetFields())
            names.append(field->GetFieldName());
    }
    return names;
}

TLumbraQueryBuilderViewModel::TLumbraQueryBuilderViewModel()
{
    SetTitle(Localize("SQL builder"));
}

void TLumbraQueryBuilderViewModel::SetCurrentMetadata(TDLSQLiteMetadata* value)
{
    if (value == FCurrentMetadata)
        return;
    FCurrentMetadata = value;
    SetLayout(value ? GetLayoutCache()->GetLayout(value->GetAliasName()) : QString());
    NotifyPropertyChanged("CurrentMetadata");
    OnMetadataChange(this);
}

void TLumbraQueryBuilderViewModel::SetLayout(const QString& value)
{
    if (std::exchange(FLayout, value) == value)
        return;
    if (FCurrentMetadata)
        GetLayoutCache()->SetLayout(FCurrentMetadata->GetAliasName(), value);
    SetSaved(false);
    NotifyPropertyChanged("Layout");
}

void TLumbraQueryBuilderViewModel::Load(const QString& AFileName)
{
    if (const std::optional<QString> fileName = ChooseLayoutFile(AFileName, TFileDialogMode::Open)) {
        SetLayout(LoadTextFromFile(*fileName).Text);
        SetSaved(true);
    }
}

bool TLumbraQueryBuilderViewModel::Save(const QString& AFileName)
{
    if (const std::optional<QString> fileName = ChooseLayoutFile(AFileName, TFileDialogMode::Save)) {
        ForceFolder(QFileInfo(*fileName).absolutePath());
        SaveTextToFile(FLayout, *fileName);
        SetSaved(true);
    }
    return GetSaved();
}

void TLumbraQueryBuilderViewModel::QueryBuilderGetTables(QObject*, TStringList& Tables) const
{
    const TDLSQLiteMetadata* model = FCurrentMetadata;
    Tables.SetLines(model ? NamesOfItems(*model->GetTables()) + NamesOfItems(*model->GetVirtualTables()) +
                                NamesOfItems(*model->GetViews())
                          : QStringList());
}

void TLumbraQueryBuilderViewModel::QueryBuilderGetTableFields(QObject*, const QString& TableName,
                                                              TStringList& Fields) const
{
    if (FCurrentMetadata)
        Fields.SetLines(Fields.Lines() + ColumnNamesOf(FCurrentMetadata->FindObject(TableName)));
}
