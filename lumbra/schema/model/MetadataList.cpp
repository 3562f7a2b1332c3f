#include "lumbra/schema/model/MetadataList.h"

#include "lumbra/binding/ActionBinding.h"
#include "lumbra/core/logging/Logging.h"
#include "platform/rtl/Guard.h"
#include "platform/rtl/Text.h"

#include <QFileInfo>
#include <QScopeGuard>

namespace {

/// A missing file has no canonical path, and goes by its text.
QString FileIdentity(const QString& fileName)
{
    const QString path = QFileInfo(fileName).canonicalFilePath();
    return path.isEmpty() ? fileName : path;
}

} // namespace

std::shared_ptr<ILayoutCache> GetLayoutCache()
{
    return GetService<ILayoutCache>();
}

TMetadataList::TMetadataList(const IDatabaseSettings& settings)
    : FSettings(settings), FLayoutService(RegisterService<TMetadataList, ILayoutCache>(this))
{}

TMetadataList::~TMetadataList()
{
    AnnounceDestruction();
    FMetadataEnd.Reset();
    FItemEnd.Reset();
    FObjectEnd.Reset();
    // The models go before their connections, and without a word to the list's observers.
    TObjectList::Clear();
}

void TMetadataList::OpenDatabase(const QString& fileName, const QString& alias, const QByteArray& encryptionKey,
                                 bool openReadOnly)
{
    const auto trace = TLogging::BeginProc("TMetadataList.OpenDatabase");
    if (TDLSQLiteMetadata* open = GetMetadata(fileName)) {
        open->GetDatabase()->Open();
        return SetCurrentMetadata(open);
    }

    auto database = std::make_unique<TDLSQLiteDatabaseExt>();
    database->SetSQLite3Driver(SQLite3Drivers().SQLite3Driver());
    database->SetFileName(fileName);
    database->SetAliasName(alias);
    database->SetEncryptionKeys(MainSchemaName, encryptionKey);
    database->SetAutoInstallGenericCollations(FSettings.GetAutoInstallGenericCollations());
    database->SetOpenReadOnly(openReadOnly);
    TDLSQLiteMetadata* metadata = AddDatabase(std::move(database));
    try {
        metadata->GetDatabase()->Open();
    } catch (const ECustomException& failure) {
        if (failure.GetIsFatal())
            RemoveDatabase(metadata);
        throw;
    }
    SetCurrentMetadata(metadata);
}

TDLSQLiteMetadata* TMetadataList::AddDatabase(std::unique_ptr<TDLSQLiteDatabaseExt> database)
{
    auto metadata = std::make_unique<TDLSQLiteMetadata>();
    metadata->SetDatabase(database.get());
    ActionBinding().Add(metadata.get(), "AfterRefresh", this, "MetadataAfterRefresh");
    ActionBinding().Add(metadata.get(), "BeforeRefresh", this, "MetadataBeforeRefresh");
    ActionBinding().Add(metadata.get(), "OnRenameAlias", this, "MetadataRenameAlias");
    ActionBinding().Add(metadata.get(), "OnChange", this, "DatabaseChange");
    ActionBinding().Add(database.get(), "AfterExecute", this, "DatabaseAfterExecute");
    FDatabases.Add(std::move(database));
    return Add(std::move(metadata));
}

void TMetadataList::RemoveDatabase(TDLSQLiteMetadata* metadata)
{
    TDLSQLiteDatabase* database = metadata->GetDatabase();
    // A statement that lets the window breathe would come back to a connection that is gone.
    if (database->IsBusy())
        database->CheckReady();
    FLayouts.remove(metadata->GetAliasName());
    Delete(IndexOf(metadata));
    FDatabases.Remove(database);
}

void TMetadataList::CloseCurrentDatabase()
{
    const int index = IndexOf(FCurrentMetadata);
    if (index < 0)
        return;
    RemoveDatabase(FCurrentMetadata);
    SetCurrentItem(Count() > 0 ? GetItems(std::max(index - 1, 0)) : nullptr);
}

void TMetadataList::RenameAlias(TDLSQLiteMetadata& metadata, const QString& alias)
{
    const QString layout = FLayouts.take(metadata.GetAliasName());
    FLayouts.insert(alias, layout);
    metadata.GetDatabase()->SetAliasName(alias);
}

void TMetadataList::CloseAllDatabases()
{
    SetCurrentItem(nullptr);
    Update([this] {
        while (Count() > 0)
            RemoveDatabase(GetItems(Count() - 1));
    });
}

TDLSQLiteMetadata* TMetadataList::GetMetadata(const QString& fileName) const
{
    if (IsMemoryDatabase(fileName))
        return nullptr;
    const QString identity = FileIdentity(fileName);
    return FindFirst([&](const auto* open) { return FileIdentity(open->GetDatabase()->GetFileName()) == identity; });
}

TDLSQLiteMetadata* TMetadataList::FindAlias(const QString& Alias) const
{
    return FindFirst([&](const TDLSQLiteMetadata* open) { return SameText(open->GetAliasName(), Alias); });
}

void TMetadataList::SetCurrentItem(QObject* value)
{
    const auto trace = TLogging::BeginProc("TMetadataList.SetCurrentItem");
    if (value == FCurrentItem)
        return;
    FCurrentItem = value;
    FItemEnd.Watch(value, [this] { SetCurrentItem(nullptr); });
    SetCurrentObject(GetSchemaObject(value));
    NotifyPropertyChanged(this, "CurrentItem");
}

void TMetadataList::SetCurrentObject(QObject* value)
{
    const bool changed = std::exchange(FCurrentObject, value) != value;
    FObjectEnd.Watch(value, [this] {
        SetCurrentItem(nullptr);
        SetCurrentObject(nullptr);
    });
    TDLSQLiteMetadata* owner = GetOwningMetadata(value);
    SetCurrentMetadata(owner ? owner : GetOwningMetadata(FCurrentItem));
    if (changed)
        NotifyPropertyChanged(this, "CurrentObject");
}

void TMetadataList::SetCurrentMetadata(TDLSQLiteMetadata* value)
{
    if (value == FCurrentMetadata)
        return;
    FCurrentMetadata = value;
    FMetadataEnd.Watch(value, [this] { SetCurrentMetadata(nullptr); });
    if (GetOwningMetadata(FCurrentItem) != value)
        SetCurrentItem(value);
    NotifyPropertyChanged(this, "CurrentMetadata");
}

void TMetadataList::GetCurrentItemName(QString& AliasName, QString& ItemName) const
{
    const auto* object = FCurrentMetadata ? qobject_cast<TMetadataBaseItem*>(FCurrentObject) : nullptr;
    AliasName = object ? FCurrentMetadata->GetAliasName() : QString();
    ItemName = object ? object->GetName() : QString();
}

void TMetadataList::SelectItem(const QString& AliasName, const QString& ItemName)
{
    const TDLSQLiteMetadata* metadata = FindAlias(AliasName);
    if (TMetadataBaseItem* object = metadata ? metadata->FindObject(ItemName) : nullptr)
        SetCurrentItem(object);
}

void TMetadataList::NotifyPropertyChanged(QObject* sender, const QString& propertyName)
{
    if (!IsDestroying())
        FNotifier.NotifyPropertyChanged(sender, propertyName);
}

void TMetadataList::EditorBeforeApplyChanges(QObject*, QObject*, QObject* Target)
{
    TDLSQLiteMetadata* owner = GetOwningMetadata(Target);
    FAppliedTo = owner ? owner : FCurrentMetadata;
    FApplying = true;
    if (FAppliedTo)
        FAppliedTo->BeginUpdate();
}

void TMetadataList::EditorAfterApplyChanges(QObject*, QObject*, QObject* Target)
{
    // After a failure there is no refresh, and the name must not wait for a later one.
    const auto finish = qScopeGuard([this] {
        FApplying = false;
        FSavedItemNames.clear();
    });
    if (const auto* design = dynamic_cast<const TDesignable*>(Target))
        FSavedItemNames = {DisplayName(design->GetDesignedName())};
    if (TDLSQLiteMetadata* metadata = std::exchange(FAppliedTo, nullptr))
        metadata->EndUpdate();
}

void TMetadataList::MetadataBeforeRefresh(QObject* Sender)
{
    // What another program does to a database in the background must not take the user out of this one.
    if (FCurrentMetadata && FCurrentMetadata != Sender)
        return;
    FReselectIn = CheckedCast<TDLSQLiteMetadata>(Sender);
    if (const auto* object = qobject_cast<TMetadataBaseItem*>(FCurrentObject))
        FSavedItemNames.append(object->GetName());
}

void TMetadataList::MetadataAfterRefresh(QObject* Sender)
{
    const auto trace = TLogging::BeginProc("TMetadataList.MetadataAfterRefresh");
    auto& metadata = *CheckedCast<TDLSQLiteMetadata>(Sender);
    const bool holdsSelection = std::exchange(FReselectIn, nullptr) == &metadata;
    // A database that is closed has not even a master table.
    if (metadata.GetModified() || metadata.GetTables()->Count() == 0) {
        DoNotify(&metadata, vnModified);
        if (holdsSelection)
            Reselect(metadata);
    }
    FSavedItemNames.clear();
    AfterRefresh(&metadata);
}

void TMetadataList::Reselect(TDLSQLiteMetadata& metadata)
{
    for (const QString& name : QStringList(FSavedItemNames)) {
        if (TMetadataBaseItem* object = metadata.FindObject(name))
            return SetCurrentItem(object);
    }
    SetCurrentItem(&metadata);
}

void TMetadataList::MetadataRenameAlias(QObject* Sender)
{
    DoNotify(Sender, vnModified);
}

void TMetadataList::DatabaseAfterExecute(QObject* Sender, const QString& SQL)
{
    if (!FApplying)
        AfterExecute(Sender, SQL);
}

void TMetadataList::DatabaseChange(QObject* Sender)
{
    OnChange(Sender);
}
