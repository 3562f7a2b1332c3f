#pragma once

#include "lumbra/schema/model/MetadataList.h"
#include "lumbra/shell/databases/ConnectionState.h"

class ILumbraBaseSettings;

/// The file's name without folder and extension, followed by "(1)", "(2)" … while that is among the used ones.
QString ProposeAlias(const QString& fileName, const QStringList& usedNames);

/// The one way by which databases are opened and attached: it settles the alias and asks for keys.
/// A file that is locked stays in the list, closed, and the opener keeps what it will need when it does open. Selecting
/// the database tries that again.
/// Cancelling a question ends the operation quietly. Failures raise, but one of an extension or an attached file that
/// comes back with its database goes to the program's exception handler. Main thread only.
class TDatabaseOpener : public TObject {
    Q_OBJECT
public:
    /// Both outlive the opener.
    TDatabaseOpener(ILumbraBaseSettings& settings, TMetadataList& databases);

    /// For the user's own choice of a file, which becomes the current database and the first recent one.
    void OpenDatabaseFile(const QString& fileName);
    /// Without an alias, or with one that is taken, another is chosen. Null when the user cancels.
    TDLSQLiteMetadata* Open(TConnectionState state);
    void AttachDatabaseFile(TDLSQLiteDatabase& database, const QString& fileName);

    /// Closes the connection and leaves it in the list. The answer is what Connect brings back, and may be changed.
    TConnectionExtras& Disconnect(TDLSQLiteMetadata& metadata);
    /// False when the user cancels.
    bool Connect(TDLSQLiteMetadata& metadata);
    /// Also of a database that is closed.
    TConnectionState Describe(const TDLSQLiteMetadata& metadata) const;

    QStringList GetAliases() const;

private:
    using TKeyAttempt = std::function<void(const QByteArray& key)>;

    std::optional<QString> ChooseAlias(const QString& fileName, const QStringList& usedNames) const;
    /// False when the user has no more keys to offer.
    bool TryKeys(const TDatabaseFile& file, const TKeyAttempt& attempt) const;
    TDLSQLiteMetadata* AddDatabase(const TConnectionState& state);
    void Attach(TDLSQLiteDatabase& database, const TDatabaseFile& file) const;
    void RestoreExtras(TDLSQLiteMetadata& metadata);
    void DatabasesNotify(QObject* sender, QObject* item, TZentCollectionNotification action);
    void SelectionChanged(QObject* sender, const QString& propertyName);
    void ConnectSelected();

    ILumbraBaseSettings& FSettings;
    TMetadataList& FDatabases;
    /// By model: what its connection should have and has not.
    QHash<const QObject*, TConnectionExtras> FMissing;
    std::unique_ptr<IAsync> FAsync = CreateAsync();
};
