#include "lumbra/schema/viewmodels/DataViewModel.h"

#include "lumbra/core/Exceptions.h"
#include "lumbra/core/logging/Logging.h"
#include "lumbra/schema/model/Metadata.h"
#include "lumbra/schema/viewmodels/DataSetFields.h"
#include "platform/rtl/Localize.h"

TLumbraDataViewModel::TLumbraDataViewModel(const IDatabaseSettings& settings, IColumnsCache& columnsCache,
                                           const IMainWindow& window)
    : TRowsViewModel(std::make_unique<TDLTable>(), settings, window), FColumnsCache(columnsCache)
{
    SetTitle(Localize("Data"));
}

void TLumbraDataViewModel::SetCurrentObject(QObject* value)
{
    if (value == FCurrentObject)
        return;
    FCurrentObject = value;
    FCurrentObjectEnd.Watch(value, [this] { SetCurrentObject(nullptr); });
    CancelRefresh();
    GetDataSet()->Close();
    const auto* item = qobject_cast<TMetadataBaseItem*>(value);
    const TDLSQLiteMetadata* model = item ? GetOwningMetadata(value) : nullptr;
    GetDataSet()->SetDatabase(model ? model->GetDatabase() : nullptr);
    if (model) {
        GetDataSet()->SetTableName(RequoteQualifiedName(item->GetName()));
        GetDataSet()->SetKeepOrderClause(false);
        GetDataSet()->SetFiltered(false);
        GetDataSet()->SetFilter({});
        QueueRefresh();
    }
    NotifyPropertyChanged("CurrentObject");
}

void TLumbraDataViewModel::LoadWithColumnLayout()
{
    const QString alias = GetDataSet()->GetDatabase()->GetAliasName();
    const QString table = GetDataSet()->GetTableName();
    const TRecordNumbers recordNumbers = GetRecordNumbers();
    const QStringList layout = FColumnsCache.GetColumns(alias, table);
    try {
        RebuildDataSetFields(*GetDataSet(), layout, recordNumbers);
    } catch (const Exception& failure) {
        if (layout.isEmpty() || IsLockFailure(failure))
            throw;
        TLogging::LogFailure("TLumbraDataViewModel.LoadWithColumnLayout", std::current_exception());
        FColumnsCache.SetColumns(alias, table, {});
        RebuildDataSetFields(*GetDataSet(), {}, recordNumbers);
    }
}

void TLumbraDataViewModel::RefreshFailed()
{
    HandleCurrentException();
}

QString TLumbraDataViewModel::GetSourceSchema() const
{
    return SplitObjectName(GetDataSet()->GetTableName()).Schema;
}
