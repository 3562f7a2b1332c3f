#pragma once

#include "lumbra/schema/items/Items.h"
#include "platform/rtl/StringList.h"

#include <QHash>

#include <optional>

/// Tells a column from all others whatever it is called; its clones have the same one. 0 is no column.
using TColumnId = quint64;

/// Sender, old name and new name.
using TRenameEvent = TMethodOf<QObject*, const QString&, const QString&>;

/// A column of a table or a view.
/// Besides its name it has an identity, so that keys, indexes and the stored values stay with it in a design.
class TBaseFieldInfo : public TCloneableItem {
    Q_OBJECT
    Q_PROPERTY(TIdentString FieldName READ GetFieldName WRITE SetFieldName)
    Q_PROPERTY(QString SQLType READ GetSQLType WRITE SetSQLType)
    Q_PROPERTY(QString Size READ GetSize WRITE SetSize)
    Q_PROPERTY(QString Precision READ GetPrecision WRITE SetPrecision)
    Q_PROPERTY(bool PKDisplay READ GetPKDisplay WRITE SetPKDisplay)
    Q_PROPERTY(QString DefaultValue READ GetDefaultValue WRITE SetDefaultValue)
    Q_PROPERTY(bool NotNull READ GetNotNull WRITE SetNotNull)

public:
    Q_INVOKABLE TBaseFieldInfo();

    const QString& GetFieldName() const { return FFieldName; }
    void SetFieldName(const QString& value);
    const QString& GetSQLType() const { return FSQLType; }
    void SetSQLType(const QString& value) { ChangeProperty(FSQLType, value, "SQLType"); }
    const QString& GetSize() const { return FSize; }
    void SetSize(const QString& value) { ChangeProperty(FSize, value, "Size"); }
    const QString& GetPrecision() const { return FPrecision; }
    void SetPrecision(const QString& value) { ChangeProperty(FPrecision, value, "Precision"); }
    bool GetPKDisplay() const { return FPKDisplay; }
    void SetPKDisplay(bool value) { FPKDisplay = value; }
    const QString& GetDefaultValue() const { return FDefaultValue; }
    void SetDefaultValue(const QString& value) { ChangeProperty(FDefaultValue, value, "DefaultValue"); }
    bool GetNotNull() const { return FNotNull; }
    void SetNotNull(bool value) { ChangeProperty(FNotNull, value, "NotNull"); }

    /// "NUMERIC(10, 2)"
    QString GetFullSQLType() const;
    TColumnId GetId() const { return FId; }
    void CopyProperties(const QObject* source) override;

    /// Fires before the observers hear of the new name. It belongs to the column's table.
    TRenameEvent OnRename;
    /// The column of the database whose values this one holds; none for a column that a design has added.
    std::optional<QString> StoredName;

private:
    QString FFieldName;
    QString FSQLType;
    QString FSize;
    QString FPrecision;
    bool FPKDisplay = false;
    QString FDefaultValue;
    bool FNotNull = false;
    TColumnId FId;
};

/// How the columns of a table have just changed, for the entries of keys and indexes to follow.
/// An entry is linked to its column at the first change, while its name still says which one is meant.
/// From then on two columns may share or swap their names without the entries getting mixed up.
class TColumnChange {
public:
    static TColumnChange Renamed(const TZentObjectList<TBaseFieldInfo>& columns, const TBaseFieldInfo& column,
                                 const QString& oldName);
    /// The column is still in the list.
    static TColumnChange Deleted(const TZentObjectList<TBaseFieldInfo>& columns, const TBaseFieldInfo& column);
    static TColumnChange Refilled(const TZentObjectList<TBaseFieldInfo>& columns);

    /// The entry's name from now on; none when its column goes.
    std::optional<QString> Follow(const QString& name, TColumnId& link) const;
    /// For a list of TBaseIndexFieldInfo.
    void ApplyTo(TZentObjectListBase& entries) const;

private:
    TColumnChange(const TZentObjectList<TBaseFieldInfo>& columns, const TBaseFieldInfo* renamed,
                  const QString& oldName);

    QHash<TColumnId, QString> FNames;
    QHash<QString, TColumnId> FIdsByFormerName;
    TColumnId FDeleted = 0;
};

/// One entry of an index or a key.
/// It follows its column through renames, and goes with it.
class TBaseIndexFieldInfo : public TCloneableItem {
    Q_OBJECT
    Q_PROPERTY(QString FieldName READ GetFieldName WRITE SetFieldName)
    Q_PROPERTY(QString SortOrder READ GetSortOrder WRITE SetSortOrder)

public:
    Q_INVOKABLE TBaseIndexFieldInfo() = default;

    const QString& GetFieldName() const { return FFieldName; }
    virtual void SetFieldName(const QString& value);
    /// "ASC", "DESC" or empty.
    const QString& GetSortOrder() const { return FSortOrder; }
    void SetSortOrder(const QString& value) { ChangeProperty(FSortOrder, value, "SortOrder"); }

    /// For lists that are shown to the user.
    virtual QString GetDisplay() const { return QuoteNameIfNeeded(FFieldName); }
    void CopyProperties(const QObject* source) override;

protected:
    void Unlink() { FColumn = 0; }

private:
    friend class TColumnChange;

    QString FFieldName;
    QString FSortOrder;
    TColumnId FColumn = 0;
};

/// The entries of a list of TBaseIndexFieldInfo, joined by ", ".
QString GetEntriesDisplay(const TZentObjectListBase& entries);

/// The bare column names that a foreign key, a trigger or a view lists; a member of that item.
/// Where they are columns of the owning table, they follow these as the entries of an index do.
class TColumnNames : public TStringList {
public:
    explicit TColumnNames(std::function<void()> onChange);

    /// Null empties the list.
    void SetFrom(const TStringList* source) { SetLines(source ? source->Lines() : QStringList()); }
    QString GetDisplay() const;
    void Follow(const TColumnChange& change);
    void CopyLinks(const TColumnNames& source);

private:
    QList<TColumnId> FLinks;
    /// The links hold only for these lines: after any other edit they are found by name again.
    QStringList FLinkedLines;
};
