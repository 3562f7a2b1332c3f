#include "lumbra/shell/SettingsMirror.h"

#include "lumbra/core/objects/ObjectProperties.h"
#include "lumbra/shell/MainViewModel.h"
#include "lumbra/shell/databases/KeptSelection.h"
#include "lumbra/sql/SQLBuilder.h"
#include "lumbra/ui/settings/Settings.h"
#include "platform/rtl/Guard.h"
#include "platform/ui/grid/GridView.h"

namespace {

const QStringList MirroredNames{"CellSelect",  "DblClickOpensRecordEditor",
                                "ShowImages",  "ThumbTracking",
                                "MaxBlobSize", "TabWidth",
                                "TimeType",    "NumTimeType",
                                "GuidType",    "Capitalization",
                                "QuoteChars"};

} // namespace

TSettingsMirror::TSettingsMirror(TLumbraMainViewModel& main) : FMain(main)
{
    for (const QString& name : MirroredNames)
        SetPropValue(&main, name, GetPropValue(&main.Settings(), name));
    ApplyOptions();
    main.AddObserver({this, &TSettingsMirror::MainChanged});
    main.GetMetadataList()->AddObserver(TZentCollectionNotifyEvent(this, &TSettingsMirror::DatabasesNotify));
}

void TSettingsMirror::MainChanged(QObject*, const QString& propertyName)
{
    if (MirroredNames.contains(propertyName))
        ApplyOptions();
}

void TSettingsMirror::ApplyOptions() const
{
    StorageOptions() = {FMain.GetGuidType(), FMain.GetTimeType(), FMain.GetNumTimeType(), FMain.GetMaxBlobSize()};
    const TLetterCase letters = FMain.GetCapitalization() == cpUpperCase ? TLetterCase::Upper : TLetterCase::Lower;
    SQLOutputOptions() = {letters, letters, FMain.GetTabWidth()};
    TGridView::ThumbTracking = FMain.GetThumbTracking();
    SetIdentifierQuoteChars(FMain.GetQuoteChars() == qcBrackets ? "[]" : "\"\"");
}

void TSettingsMirror::SetTypeMappings(const TDLTypeMappingsExt& value)
{
    TDLTypeMappingsExt sorted;
    sorted.Assign(value);
    sorted.Sort();
    if (SameObjectProperties(&sorted, &FTypeMappings))
        return;
    FTypeMappings.Assign(sorted);
    {
        const TKeptSelection selection(*FMain.GetMetadataList());
        for (TDLSQLiteMetadata* metadata : *FMain.GetMetadataList()) {
            FTypeMappings.AssignTo(metadata->GetDatabase()->GetTypeMappings());
            if (metadata->GetDatabase()->GetConnected())
                Guard([&] { metadata->Refresh(); });
        }
    }
    FMain.OnTypeMappingsChanged(&FMain);
}

void TSettingsMirror::DatabasesNotify(QObject*, QObject* item, TZentCollectionNotification action)
{
    if (action == vnAdded)
        FTypeMappings.AssignTo(CheckedCast<TDLSQLiteMetadata>(item)->GetDatabase()->GetTypeMappings());
}

void TSettingsMirror::SetFileAssociations(const TFileAssociationList& value)
{
    // What differs is judged by the desktop as it is now.
    FFileAssociations.Refresh();
    FFileAssociations.CopyFrom(&value);
    // A desktop that refuses must not keep the other options from being applied.
    Guard([this] { FFileAssociations.Apply(); });
}
