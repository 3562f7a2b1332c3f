#include "lumbra/shell/tools/extensions/ExtensionOptions.h"

#include "lumbra/shell/common/Files.h"
#include "lumbra/shell/tools/extensions/DetailDriver.h"
#include "lumbra/ui/settings/SettingsInterfaces.h"
#include "platform/rtl/Localize.h"

namespace {

QString ProposeEntryPoint(const QString& fileName)
{
    for (const QString& name : UsualEntryPoints(fileName)) {
        if (LibraryExportsSymbol(fileName, name))
            return name;
    }
    return {};
}

} // namespace

void TExtensionOptions::SetFileName(const TFileName& value)
{
    if (ChangeProperty(FFileName, value, "FileName"))
        SetEntryPoint(ProposeEntryPoint(value));
}

TExtensionOptionsViewModel::TExtensionOptionsViewModel() : TObjectViewModel(TClass::Of<TExtensionOptions>())
{
    ShowApplyButton = false;
    Title = Localize("Select extension options");
    auto& file = Add<TFileNameProperty>("FileName", {}, {{"Label", Localize("File Name")}});
    file.Options |= ofFileMustExist;
    file.DefaultExt = ".so";
    file.Filter = Localize("Shared libraries") + " (*.so)|*.so;*.so.*|" + Localize("All files") + " (*.*)|*.*";
    file.InitialDir = GetService<IKeyValueSettings>()->GetValues("LastExtensionDirectory");
    Add<TStringProperty>("EntryPoint", {}, {{"Label", Localize("Entry Point")}});
    Add("Auto", {}, {{"Label", Localize("Auto")}});
}

void TExtensionOptionsContext::Validate(QObject* source, TStringList& errors)
{
    TObjectEditorContext::Validate(source, errors);
    const auto& options = *CheckedCast<TExtensionOptions>(source);
    if (options.GetFileName().Value.isEmpty())
        errors.Add(Localize("File name is required"));
    else if (options.GetEntryPoint().isEmpty())
        errors.Add(Localize("Entry point is required"));
}
