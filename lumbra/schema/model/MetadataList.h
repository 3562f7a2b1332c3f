#pragma once

#include "lumbra/core/ServiceLocator.h"
#include "lumbra/schema/Environment.h"
#include "lumbra/schema/model/Metadata.h"

/// The query builder's layout of each open database, by its alias.
class ILayoutCache {
public:
    virtual ~ILayoutCache() = default;

    /// Empty when there is none.
    virtual QString GetLayout(const QString& alias) const = 0;
    virtual void SetLayout(const QString& alias, const QString& value) = 0;
};
Q_DECLARE_INTERFACE(ILayoutCache, "{A866EA1B-3556-4C6C-88EC-D117AC9A533B}")

/// Raises while there is no list of open databases.
std::shared_ptr<ILayoutCache> GetLayoutCache();

/// The open databases, each a model and its connection, and what the user has selected among them.
/// The main view model owns the one list, which also serves as ILayoutCache. Observers of the list hear vnModified
/// when a database's objects or alias have changed. Main thread only.
class TMetadataList : public TZentObjectList<TDLSQLiteMetadata>, public INotifyPropertyChanged, public ILayoutCache {
    Q_OBJECT
    Q_PROPERTY(TDLSQLiteMetadata* CurrentMetadata READ GetCurrentMetadata WRITE SetCurrentMetadata)
    Q_PROPERTY(QObject* CurrentItem READ GetCurrentItem WRITE SetCurrentItem)
    Q_PROPERTY(QObject* CurrentObject READ GetCurrentObject WRITE SetCurrentObject)
    Q_PROPERTY(TSQLEvent AfterExecute MEMBER AfterExecute)
    Q_PROPERTY(TNotifyEvent AfterRefresh MEMBER AfterRefresh)
    Q_PROPERTY(TNotifyEvent OnChange MEMBER OnChange)
    Q_INTERFACES(INotifyPropertyChanged ILayoutCache)

public:
    /// The settings outlive the list.
    explicit TMetadataList(const IDatabaseSettings& settings);
    ~TMetadataList() override;

    /// Makes the database current. After a failure it stays in the list, closed, unless the failure is fatal: the file
    /// is no database, or needs another key. A file that is in the list keeps its alias, key and mode, and is connected
    /// if it was closed; each ":memory:" is a new database.
    void OpenDatabase(const QString& fileName, const QString& alias, const QByteArray& encryptionKey = {},
                      bool openReadOnly = false);
    void CloseCurrentDatabase();
    void CloseAllDatabases();
    /// The layout goes along.
    void RenameAlias(TDLSQLiteMetadata& metadata, const QString& alias);

    /// By any path that leads to the file. All three answer null when there is none.
    TDLSQLiteMetadata* GetMetadata(const QString& fileName) const;
    Q_INVOKABLE TDLSQLiteMetadata* FindAliasByFileName(const QString& FileName) const { return GetMetadata(FileName); }
    Q_INVOKABLE TDLSQLiteMetadata* FindAlias(const QString& Alias) const;

    TDLSQLiteMetadata* GetCurrentMetadata() const { return FCurrentMetadata; }
    void SetCurrentMetadata(TDLSQLiteMetadata* value);
    /// What the selected node of the tree stands for: a model, one of its lists, a table, a column …
    QObject* GetCurrentItem() const { return FCurrentItem; }
    void SetCurrentItem(QObject* value);
    /// The table, view or virtual table behind the current item.
    QObject* GetCurrentObject() const { return FCurrentObject; }
    void SetCurrentObject(QObject* value);
    /// Both are empty unless an object is selected.
    Q_INVOKABLE void GetCurrentItemName(QString& AliasName, QString& ItemName) const;
    /// Does nothing when there is no such object.
    Q_INVOKABLE void SelectItem(const QString& AliasName, const QString& ItemName);

    /// Of every connection, which is the sender. Silent while a design is being applied: the designer is loaded anew
    /// after each ROLLBACK and ALTER, and a failed attempt would cost the user the whole design.
    TSQLEvent AfterExecute;
    /// Of every model, which is the sender.
    TNotifyEvent AfterRefresh, OnChange;

    Q_INVOKABLE void EditorBeforeApplyChanges(QObject* Sender, QObject* Source, QObject* Target);
    Q_INVOKABLE void EditorAfterApplyChanges(QObject* Sender, QObject* Source, QObject* Target);
    Q_INVOKABLE void MetadataBeforeRefresh(QObject* Sender);
    Q_INVOKABLE void MetadataAfterRefresh(QObject* Sender);
    Q_INVOKABLE void MetadataRenameAlias(QObject* Sender);
    Q_INVOKABLE void DatabaseAfterExecute(QObject* Sender, const QString& SQL);
    Q_INVOKABLE void DatabaseChange(QObject* Sender);

    QString GetLayout(const QString& alias) const override { return FLayouts.value(alias); }
    void SetLayout(const QString& alias, const QString& value) override { FLayouts.insert(alias, value); }

    using TZentObjectListBase::AddObserver;
    using TZentObjectListBase::RemoveObserver;
    void AddObserver(const TPropertyChangedEvent& observer) override { FNotifier.AddObserver(observer); }
    void RemoveObserver(const TPropertyChangedEvent& observer) override { FNotifier.RemoveObserver(observer); }
    void NotifyPropertyChanged(QObject* sender, const QString& propertyName) override;

private:
    TDLSQLiteMetadata* AddDatabase(std::unique_ptr<TDLSQLiteDatabaseExt> database);
    void RemoveDatabase(TDLSQLiteMetadata* metadata);
    void Reselect(TDLSQLiteMetadata& metadata);

    const IDatabaseSettings& FSettings;
    TZentObjectList<TDLSQLiteDatabase> FDatabases;
    TDLSQLiteMetadata* FCurrentMetadata = nullptr;
    QObject* FCurrentItem = nullptr;
    QObject* FCurrentObject = nullptr;
    TEndWatch FMetadataEnd, FItemEnd, FObjectEnd;
    /// The model that holds the selection while it refreshes, and the names to look for afterwards, the best first.
    QPointer<TDLSQLiteMetadata> FReselectIn;
    QStringList FSavedItemNames;
    QPointer<TDLSQLiteMetadata> FAppliedTo;
    bool FApplying = false;
    QHash<QString, QString> FLayouts;
    TNotifyPropertyChanged FNotifier;
    TServiceRegistration FLayoutService;
};
