#pragma once

#include "lumbra/sqlite/TypeMappingExt.h"
#include "lumbra/ui/settings/FileAssociations.h"

class TLumbraMainViewModel;

/// Hands the settings that arrive at the main view model, which owns it, to the rooms that know no settings: to the
/// process-wide options, to every connection and to the desktop. A setting that only views need is bound to them
/// directly, by its name in views/common/TabViewFactory.cpp. Main thread only.
class TSettingsMirror : public TObject {
    Q_OBJECT
public:
    explicit TSettingsMirror(TLumbraMainViewModel& main);

    TDLTypeMappingsExt& TypeMappings() { return FTypeMappings; }
    /// Other mappings make every open database read its schema anew.
    void SetTypeMappings(const TDLTypeMappingsExt& value);
    TFileAssociationList& FileAssociations() { return FFileAssociations; }
    void SetFileAssociations(const TFileAssociationList& value);

private:
    void MainChanged(QObject* sender, const QString& propertyName);
    void ApplyOptions() const;
    void DatabasesNotify(QObject* sender, QObject* item, TZentCollectionNotification action);

    TLumbraMainViewModel& FMain;
    TDLTypeMappingsExt FTypeMappings;
    TFileAssociationList FFileAssociations;
};
