#pragma once

// The steps of start-up that belong to this room. Both need the QApplication.

class TLocalizer;
class TLumbraSettings;
class TStartup;

/// Makes the classes known that a settings file names. StartSettings does it too.
void RegisterSettingsClasses();

/// Loads the settings, makes them the service behind all their interfaces, and keeps GlobalHighlighters and the
/// file in step with them. At shutdown they are saved once more.
TLumbraSettings& StartSettings(TStartup& startup);

/// Reads the language files beside the program; until shutdown Localize then answers in the language of the
/// settings. Comes after StartSettings, and before other threads start.
TLocalizer& SetupLanguage(TStartup& startup);
