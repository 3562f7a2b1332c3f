#include "lumbra/shell/databases/DatabaseOpener.h"

#include "lumbra/core/SQLLiterals.h"
#include "lumbra/core/logging/Logging.h"
#include "lumbra/schema/viewmodels/DataSetFields.h"
#include "lumbra/shell/common/Files.h"
#include "lumbra/shell/databases/Library.h"
#include "lumbra/shell/dialogs/AliasDialogs.h"
#include "lumbra/shell/dialogs/PasswordInput.h"
#include "lumbra/shell/run/Splash.h"
#include "lumbra/ui/settings/SettingsInterfaces.h"
#include "platform/rtl/Guard.h"
#include "platform/rtl/Localize.h"
#include "platform/rtl/StringList.h"

#include <QFileInfo>
#include <QScopeGuard>

namespace {

/// Several files are opened at a start, so the user needs the name; the statement that met the failure is our own.
ESQLiteException OpeningFailure(const ESQLiteException& cause, const QString& fileName)
{
    QStringList text{Localize("Could not open file: %s.", fileName), SplitLines(cause.Message()).value(0)};
    // Where the library can decrypt, the user is asked for a key instead.
    if (cause.ErrorCode() == SQLITE_NOTADB)
        text.append(Localize("If it is encrypted, choose a library marked \"ENC\" in Tools, Options, SQLite library."));
    ESQLiteException failure(text.join(u'\n'), std::current_exception());
    failure.SetParam("ErrorCode", QString::number(cause.ErrorCode()));
    return failure;
}

/// False when the file needs another key and the library could use one. Any other failure raises.
bool KeyFits(const QString& fileName, const std::function<void()>& open)
{
    try {
        open();
        return true;
    } catch (const ESQLiteException& failure) {
        if (failure.ErrorCode() != SQLITE_NOTADB || !LibrarySupportsEncryption())
            throw OpeningFailure(failure, fileName);
        return false;
    }
}

std::optional<QString> AskForKey(const QString& fileName)
{
    // The splash stays on top, and would hide the prompt.
    FreeSplash();
    return InputPassword(Localize("Enter Encryption Key"),
                         Localize("File is encrypted or not a database") + ": " + QFileInfo(fileName).fileName());
}

} // namespace

QString ProposeAlias(const QString& fileName, const QStringList& usedNames)
{
    const QFileInfo file(fileName);
    QString base = IsMemoryDatabase(fileName) ? "memory" : file.completeBaseName();
    // A name such as ".history" is all extension.
    if (base.isEmpty())
        base = file.fileName();
    QString proposal = base;
    for (int number = 1; ContainsIdentifier(usedNames, proposal); ++number)
        proposal = Format("%s(%d)", base, number);
    return proposal;
}

TDatabaseOpener::TDatabaseOpener(ILumbraBaseSettings& settings, TMetadataList& databases)
    : FSettings(settings), FDatabases(databases)
{
    databases.AddObserver(TZentCollectionNotifyEvent(this, &TDatabaseOpener::DatabasesNotify));
    databases.AddObserver(TPropertyChangedEvent(this, &TDatabaseOpener::SelectionChanged));
}

void TDatabaseOpener::OpenDatabaseFile(const QString& fileName)
{
    const QString path = IsMemoryDatabase(fileName) ? fileName : QFileInfo(fileName).absoluteFilePath();
    if (Open({.File = {path}}))
        AddToRecentList(path, *FSettings.GetRecentDatabases());
}

TDLSQLiteMetadata* TDatabaseOpener::Open(TConnectionState state)
{
    TDatabaseFile& file = state.File;
    if (TDLSQLiteMetadata* listed = FDatabases.GetMetadata(file.FileName)) {
        if (!Connect(*listed))
            return nullptr;
        FDatabases.SetCurrentMetadata(listed);
        return listed;
    }
    if (file.Alias.isEmpty() || FDatabases.FindAlias(file.Alias)) {
        const std::optional<QString> alias = ChooseAlias(file.FileName, GetAliases());
        if (!alias)
            return nullptr;
        file.Alias = *alias;
    }
    TDLSQLiteMetadata* added = AddDatabase(state);
    if (added)
        RestoreExtras(*added);
    return added;
}

TDLSQLiteMetadata* TDatabaseOpener::AddDatabase(const TConnectionState& state)
{
    const TDatabaseFile& file = state.File;
    // Also after a failure that has left the database in the list.
    const auto remember = qScopeGuard([&] {
        if (const TDLSQLiteMetadata* added = FDatabases.FindAlias(file.Alias)) {
            FMissing.insert(added, state.Extras);
            FDatabases.SetLayout(file.Alias, state.Layout);
        }
    });
    TryKeys(file,
            [&](const QByteArray& key) { FDatabases.OpenDatabase(file.FileName, file.Alias, key, state.ReadOnly); });
    return FDatabases.FindAlias(file.Alias);
}

void TDatabaseOpener::AttachDatabaseFile(TDLSQLiteDatabase& database, const QString& fileName)
{
    const QStringList usedNames = QStringList{MainSchemaName, TempSchemaName} + AttachedSchemaNames(database);
    if (const std::optional<QString> alias = ChooseAlias(fileName, usedNames))
        Attach(database, {fileName, UnquoteIdentifier(*alias)});
}

void TDatabaseOpener::Attach(TDLSQLiteDatabase& database, const TDatabaseFile& file) const
{
    TryKeys(file, [&](const QByteArray& key) { database.Attach(file.FileName, QuoteName(file.Alias), key); });
}

TConnectionExtras& TDatabaseOpener::Disconnect(TDLSQLiteMetadata& metadata)
{
    const TConnectionExtras extras = Describe(metadata).Extras;
    metadata.GetDatabase()->Close();
    return FMissing[&metadata] = extras;
}

bool TDatabaseOpener::Connect(TDLSQLiteMetadata& metadata)
{
    TDLSQLiteDatabase& database = *metadata.GetDatabase();
    if (!database.GetConnected()) {
        const TDatabaseFile file = Describe(metadata).File;
        // The key that the database had may be the right one for another library.
        const auto keepKey = qScopeGuard([&] {
            if (!database.GetConnected())
                database.SetEncryptionKeys(MainSchemaName, file.Key);
        });
        const auto open = [&](const QByteArray& key) {
            database.SetEncryptionKeys(MainSchemaName, key);
            database.Open();
        };
        if (!TryKeys(file, open))
            return false;
    }
    RestoreExtras(metadata);
    return true;
}

void TDatabaseOpener::RestoreExtras(TDLSQLiteMetadata& metadata)
{
    TDLSQLiteDatabaseExt& database = *metadata.GetDatabase();
    const TConnectionExtras extras = FMissing.take(&metadata);
    for (const TExtensionFile& extension : extras.Extensions)
        Guard([&] { database.LoadExtension(extension.FileName, extension.EntryPoint); });
    for (const TDatabaseFile& file : extras.Attached) {
        try {
            if (!database.IsKnownDatabase(file.Alias))
                Attach(database, file);
        } catch (const Exception& failure) {
            // A lock passes, and a key may only need another library.
            if (IsLockFailure(failure) || (!file.Key.isEmpty() && !LibrarySupportsEncryption()))
                FMissing[&metadata].Attached.append(file);
            HandleException();
        }
    }
}

TConnectionState TDatabaseOpener::Describe(const TDLSQLiteMetadata& metadata) const
{
    TDLSQLiteDatabaseExt& database = *metadata.GetDatabase();
    TConnectionExtras extras = ExtrasOf(database);
    const TConnectionExtras missing = FMissing.value(&metadata);
    for (const TExtensionFile& extension : missing.Extensions) {
        if (!extras.Extensions.contains(extension))
            extras.Extensions.append(extension);
    }
    for (const TDatabaseFile& file : missing.Attached) {
        if (!database.IsKnownDatabase(file.Alias))
            extras.Attached.append(file);
    }
    return {{database.GetFileName(), database.GetAliasName(), database.GetEncryptionKeys(MainSchemaName)},
            database.GetOpenReadOnly(),
            FDatabases.GetLayout(database.GetAliasName()),
            extras};
}

QStringList TDatabaseOpener::GetAliases() const
{
    QStringList aliases;
    for (const TDLSQLiteMetadata* metadata : FDatabases)
        aliases.append(metadata->GetAliasName());
    return aliases;
}

std::optional<QString> TDatabaseOpener::ChooseAlias(const QString& fileName, const QStringList& usedNames) const
{
    const QString proposal = ProposeAlias(fileName, usedNames);
    return FSettings.GetUseDefaultAlias() ? proposal : PickAlias(proposal, usedNames);
}

bool TDatabaseOpener::TryKeys(const TDatabaseFile& file, const TKeyAttempt& attempt) const
{
    const auto fits = [&](const QByteArray& key) { return KeyFits(file.FileName, [&] { attempt(key); }); };
    if (fits(file.Key))
        return true;
    const QByteArray defaultKey = BlobLiteralToBytes(FSettings.GetDefaultEncryptionKey());
    if (defaultKey != file.Key && fits(defaultKey))
        return true;
    while (const std::optional<QString> typed = AskForKey(file.FileName)) {
        if (fits(BlobLiteralToBytes(*typed)))
            return true;
    }
    return false;
}

void TDatabaseOpener::DatabasesNotify(QObject*, QObject* item, TZentCollectionNotification action)
{
    if (action == vnRemoved || action == vnExtracted)
        FMissing.remove(item);
}

void TDatabaseOpener::SelectionChanged(QObject*, const QString& propertyName)
{
    // Not now: a database that opens rebuilds the very tree in which it is being selected.
    if (propertyName == u"CurrentMetadata")
        FAsync->DoLater({this, &TDatabaseOpener::ConnectSelected}, toIfNotQueued);
}

/// What kept the file from opening may have gone. Nobody has asked for this, so it neither waits nor complains.
void TDatabaseOpener::ConnectSelected()
{
    TDLSQLiteMetadata* selected = FDatabases.GetCurrentMetadata();
    if (!selected || selected->GetStatus() != dsAccessError)
        return;
    try {
        const TDLSQLiteDatabase::TNoWaiting noWaiting(*selected->GetDatabase());
        selected->GetDatabase()->Open();
    } catch (const Exception&) {
        return TLogging::LogFailure("TDatabaseOpener.ConnectSelected", std::current_exception());
    }
    RestoreExtras(*selected);
}
