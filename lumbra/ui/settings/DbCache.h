#pragma once

#include "lumbra/core/objects/Collections.h"
#include "lumbra/sql/Extensions.h"

/// One remembered database file. Its list owns it.
class TDbItem : public TObject {
    Q_OBJECT
    Q_PROPERTY(QString FileName MEMBER FileName)
    Q_PROPERTY(QString AliasName MEMBER AliasName)
    Q_PROPERTY(QString EncryptionKey MEMBER EncryptionKey)
public:
    Q_INVOKABLE TDbItem() = default;

    QString FileName;
    QString AliasName;
    /// A blob literal, or '' for none. Plain in memory, protected in the settings file.
    QString EncryptionKey;
};

class TDbItemList : public TZentObjectList<TDbItem> {
    Q_OBJECT
public:
    Q_INVOKABLE TDbItemList() = default;
};

/// A database that was open, with all that it takes to open it the same way again.
class TDbCacheItem : public TDbItem {
    Q_OBJECT
    Q_PROPERTY(bool OpenReadOnly MEMBER OpenReadOnly)
    Q_PROPERTY(TDbItemList* DbItems READ GetDbItems WRITE SetDbItems)
    Q_PROPERTY(TExtensionList* Extensions READ GetExtensions WRITE SetExtensions)
    Q_PROPERTY(QString Layout MEMBER Layout)
public:
    Q_INVOKABLE TDbCacheItem() = default;

    bool OpenReadOnly = false;
    QString Layout;

    /// The attached databases. Both setters copy the items.
    TDbItemList* GetDbItems() { return &FDbItems; }
    void SetDbItems(const TDbItemList* value) { FDbItems.CopyFrom(value); }
    TExtensionList* GetExtensions() { return &FExtensions; }
    void SetExtensions(const TExtensionList* value) { FExtensions.CopyFrom(value); }

private:
    TDbItemList FDbItems;
    TExtensionList FExtensions;
};

/// The databases to reopen at the next start, in the order in which they were open.
class TDbCache : public TZentObjectList<TDbCacheItem> {
    Q_OBJECT
public:
    Q_INVOKABLE TDbCache() = default;
};
