#pragma once

#include "lumbra/core/objects/JSON.h"
#include "lumbra/ui/settings/StoredKeys.h"
#include "platform/rtl/Object.h"

#include <QHash>
#include <QTimer>

class TLumbraSettings;

/// Keeps a settings object and Settings/Settings.json of the user's data folder in step.
/// Several running programs share that file, so each writes only the settings that it has changed itself into
/// the file as it is at that moment; in the lists of names and values each line is a setting of its own.
/// Keys of databases are protected in the file and plain in memory; one that cannot be decrypted stays as it was
/// in both. The settings must outlive this object. Main thread only.
class TSettingsFile : public TObject {
    Q_OBJECT
public:
    /// The file of the common folder is read while the user has none, and never written.
    TSettingsFile(TLumbraSettings& settings, const QString& userDataFolder, const QString& commonDataFolder);

    /// Never raises: what cannot be read keeps its default, and the log says why.
    void LoadSettings();
    /// A damaged file is put aside under a free name first, and so is a copy of one in which a setting that could
    /// not be read is about to be replaced; keys in those copies are protected too.
    /// Raises when the changes could not be written.
    void SaveSettings();
    /// From now on every change is saved after that time, so that a crash or a logout costs nothing.
    /// Of failures in a row, only the first reaches the program's exception handler.
    void SaveAfterChanges(std::chrono::milliseconds delay = std::chrono::seconds(2));

private:
    /// The JSON text of each setting, with keys in plain.
    using TSnapshot = QHash<QString, QByteArray>;

    TSnapshot TakeSnapshot() const;
    /// Nothing for a file that is damaged; raises for one that cannot be read.
    std::optional<TJSONDocument> ReadDocument(const QString& fileName) const;
    void LoadSettingsFromFile(const QString& fileName);
    void WriteChanges(const TSnapshot& current);
    QString ProtectedKey(const QString& key) const;
    void KeepCopy() const;
    void SaveInBackground();

    TLumbraSettings& FSettings;
    QString FUserFileName;
    QString FCommonFileName;
    TStoredKeys FKeys;
    /// As last read or written.
    TSnapshot FStored;
    /// The settings of which the file holds something that this run has never seen, and no copy exists.
    QStringList FUnread;
    /// What the file held for settings whose value was corrected on loading.
    TSnapshot FCorrected;
    QTimer FSaveTimer;
    bool FLastSaveFailed = false;
};
