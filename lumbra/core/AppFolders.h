#pragma once

#include <QString>

/// Where the program keeps its data. Both paths end with "/"; the folders need not exist yet.
class IAppFolders {
public:
    virtual ~IAppFolders() = default;
    virtual QString GetCommonDataPath() const = 0;
    virtual QString GetUserDataPath() const = 0;
};

/// The system's data folders followed by a product's own, or, for a portable installation, the
/// folder of the program.
class TAppFolders : public IAppFolders {
public:
    virtual bool IsPortable() const { return false; }
    virtual QString GetAppDir() const { return {}; }
    QString GetCommonDataPath() const override;
    QString GetUserDataPath() const override;
};

class TLumbraAppFolders final : public TAppFolders {
public:
    bool IsPortable() const override;
    QString GetAppDir() const override;
};

const IAppFolders& AppFolders();
QString GetCommonDataFolder();
QString GetUserDataFolder();

/// Decided once, at start-up.
void SetPortableMode(bool value);
bool ReadPortableFlag(const QString& iniFileName);

QString GetExecutablePath();
/// Ends with "/".
QString GetProgramFolder();
/// The file of start-up switches beside the program: lumbra.ini.
QString GetProgramIniFileName();
