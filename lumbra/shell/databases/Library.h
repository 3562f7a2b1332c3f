#pragma once

#include <QString>

class TLumbraMainViewModel;

/// The loaded library has one of the two entry points that take a key.
bool LibrarySupportsEncryption();

/// The SQLite library that all connections use, and what the main view model says about it.
/// A switch that cannot or may not take place puts the setting back; its reason goes to the program's exception
/// handler, because it happens in the middle of applying options. Main thread only.
class TLibraryChoice {
public:
    /// Loads the library that the settings name, or else the first that there is.
    explicit TLibraryChoice(TLumbraMainViewModel& main);

    /// As the setting spells it, which may be without a folder.
    const QString& GetName() const { return FName; }
    /// All databases stay in the list; one that the new library cannot open stays closed and keeps its keys.
    void Switch(const QString& name);

private:
    bool MaySwitch(const QString& name) const;
    void Load(const QString& name);

    TLumbraMainViewModel& FMain;
    QString FName;
};
