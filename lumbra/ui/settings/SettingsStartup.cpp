#include "lumbra/ui/settings/SettingsStartup.h"

#include "lumbra/core/Startup.h"
#include "lumbra/ui/highlighters/SqlHighlighter.h"
#include "lumbra/ui/settings/Localization.h"
#include "lumbra/ui/settings/Settings.h"
#include "lumbra/ui/settings/SettingsFile.h"
#include "platform/rtl/Localize.h"

namespace {

void PublishHighlighters(TLumbraSettings& settings)
{
    const auto publish = [&settings](QObject*, const QString& name) {
        if (name == "Highlighters")
            GlobalHighlighters().Assign(*settings.GetHighlighters());
    };
    settings.AddObserver({&settings, publish});
    publish(&settings, "Highlighters");
}

} // namespace

void RegisterSettingsClasses()
{
    for (const TClass itemClass : {TClass::Of<TDLTypeMappingExt>(), TClass::Of<TFileAssociation>(),
                                   TClass::Of<TDbCacheItem>(), TClass::Of<TDbItem>(), TClass::Of<TColumnsCacheItem>(),
                                   TClass::Of<TZentSynSQLSyn>(), TClass::Of<TZentSynSQLiteSyn>()})
        RegisterClass(itemClass);
    RegisterExtensionClasses();
}

TLumbraSettings& StartSettings(TStartup& startup)
{
    RegisterSettingsClasses();
    TLumbraSettings& settings = startup.Keep(std::make_unique<TLumbraSettings>());
    startup.Keep(RegisterService<TLumbraSettings, ILumbraBaseSettings, IKeyValueSettings, IPersistedProperties,
                                 IUISettings, ILumbraUISettings, ILumbraStartupSettings, ILumbraDbCacheSettings,
                                 IPlacementSettings, IResetable>(&settings));

    TSettingsFile& file =
        startup.Keep(std::make_unique<TSettingsFile>(settings, GetUserDataFolder(), GetCommonDataFolder()));
    file.LoadSettings();
    file.SaveAfterChanges();
    startup.OnShutdown([&file] { file.SaveSettings(); });
    PublishHighlighters(settings);
    return settings;
}

TLocalizer& SetupLanguage(TStartup& startup)
{
    const auto settings = GetBaseSettings();
    if (settings->GetLanguage().isEmpty())
        settings->SetLanguage(EnglishLanguage);

    TLocalizer& localizer = startup.Keep(std::make_unique<TLocalizer>());
    localizer.LoadLanguages(GetProgramFolder());
    localizer.SetLanguage(settings->GetLanguage());
    LocalizeHook().Redirect([&localizer](const QString& text) { return localizer.Localize(text); });
    startup.OnShutdown([] { LocalizeHook().Restore(); });
    return localizer;
}
