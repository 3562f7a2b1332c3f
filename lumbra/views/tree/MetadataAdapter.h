#pragma once

#include "lumbra/core/threads/Async.h"
#include "lumbra/schema/model/MetadataList.h"
#include "lumbra/views/tree/RecordCounter.h"
#include "lumbra/views/tree/TreeViewAdapter.h"

#include <QVarLengthArray>

/// The open databases as a tree: how their objects are grouped, named and pictured. It asks no database anything;
/// it remembers what its record counter reports. The main view model owns it, and may free the list of
/// databases first. Main thread only.
class TTreeViewAdapterSQLiteMetadata : public TTreeViewAdapter {
    Q_OBJECT
    PUBLISHED(bool, ShowObjectDetails)
    PUBLISHED(bool, GroupObjectsByType)
    Q_PROPERTY(bool ShowRecordCounts READ GetShowRecordCounts WRITE SetShowRecordCounts)
    PUBLISHED(bool, ShowSystemTables)
    PUBLISHED(bool, ShowShadowTables)
    Q_PROPERTY(TMetadataList* MetadataList READ GetMetadataList WRITE SetMetadataList)
public:
    TTreeViewAdapterSQLiteMetadata();

    TMetadataList* GetMetadataList() const { return FMetadataList; }
    void SetMetadataList(TMetadataList* value);
    bool GetShowRecordCounts() const { return FShowRecordCounts; }
    void SetShowRecordCounts(bool value);

    QObject* GetRoot() const override { return FMetadataList; }
    void SetRoot(QObject* value) override { SetMetadataList(CheckedCast<TMetadataList>(value)); }
    QString GetText(QObject* item) override;
    QString GetName(QObject* item) const override;
    QString GetIconName(QObject* item) const override;
    QObject* GetItem(QObject* parent, int index) const override;
    int GetItemCount(QObject* parent) const override;

    /// The object's name is spelled as the schema model does.
    Q_INVOKABLE void RecordCount(QObject* Sender, const QString& AliasName, const QString& ObjectName, qint64 Count);

private:
    using TLists = QVarLengthArray<TObjectList*, 5>;
    /// Alias and object name.
    using TCountKey = std::pair<QString, QString>;

    /// The lists below a database, a table or a view.
    TLists GetGroups(QObject* parent) const;
    bool ShowsGroups(const QObject* parent) const;
    /// Null when the object is gone.
    TMetadataBaseItem* FindCounted(const TCountKey& key) const;
    void OptionChanged(QObject* sender, const QString& propertyName);
    void MetadataListNotify(QObject* sender, QObject* item, TZentCollectionNotification action);
    void PruneCountCache();

    TMetadataList* FMetadataList = nullptr;
    TEndWatch FMetadataListEnd;
    bool FShowRecordCounts = false;
    QHash<TCountKey, qint64> FCountCache;
    TRecordCounter FRecordCounter;
    std::unique_ptr<IAsync> FAsync = CreateAsync();
};
