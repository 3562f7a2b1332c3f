#pragma once

// What the shell needs of the rooms after it. Start-up registers each with the service locator before the main view
// model is created; a command whose service is missing is hidden. Main thread only.

#include "lumbra/core/ServiceLocator.h"
#include "lumbra/core/objects/Collections.h"
#include "platform/ui/ControlTypes.h"

#include <QStringList>

class TDataSet;
class TDLSQLiteDatabase;
class TDLSQLiteMetadata;
class TField;
class TMetadataList;
class TZentDBGrid;

/// Sender, and the item whose text has changed.
using TTextChangeEvent = TMethodOf<QObject*, QObject*>;

/// What the object tree shows. The main view model asks for one and makes the list of open databases its root.
class ITreeViewAdapter {
public:
    virtual ~ITreeViewAdapter() = default;

    TTextChangeEvent OnTextChange;

    virtual QObject* GetRoot() const = 0;
    virtual void SetRoot(QObject* value) = 0;
    virtual QString GetText(QObject* item) = 0;
    /// Stays the same across refreshes and runs.
    virtual QString GetName(QObject* item) const = 0;
    /// Empty for none.
    virtual QString GetIconName(QObject* item) const = 0;
    virtual QObject* GetItem(QObject* parent, int index) const = 0;
    virtual int GetItemCount(QObject* parent) const = 0;
    virtual TZentObjectListBase* GetSelection() = 0;
    /// Observers hear what happens to the root's children.
    virtual void AddObserver(const TZentCollectionNotifyEvent& observer) = 0;
    virtual void RemoveObserver(const TZentCollectionNotifyEvent& observer) = 0;
};
Q_DECLARE_INTERFACE(ITreeViewAdapter, "{5C1F0B7E-3A64-4D0B-9E55-7B2D8C41A6F3}")

/// Sender, and the list that the handler fills.
using TGetNamesEvent = TMethodOf<QObject*, QStringList&>;

/// The code completion of all SQL editors. The main view model answers its events from the current database, and
/// binds the settings to its published Enabled, AutoInvoke, TimerInterval and Font.
class ICompletionProposal {
public:
    virtual ~ICompletionProposal() = default;

    TGetNamesEvent OnGetDatabases, OnGetSavepoints, OnGetCollations;
    TGetNamesEvent OnGetTableNames, OnGetViewNames, OnGetIndexNames, OnGetTriggerNames;
    /// The text is what would follow "select * from "; one that SQLite refuses has no fields.
    TMethodOf<QObject*, const QString&, QStringList&> OnGetFieldNames;
};
Q_DECLARE_INTERFACE(ICompletionProposal, "{9E27D4C8-61B5-4F7A-8C03-D5A9E0F2B714}")

/// The modal windows in which the current record, or one of its values, is viewed and changed.
class IRecordEditors {
public:
    virtual ~IRecordEditors() = default;
    virtual void EditRecord(TDataSet& dataSet) = 0;
    virtual void EditText(TField& field) = 0;
    virtual void EditImage(TField& field) = 0;
    virtual void EditBlob(TField& field) = 0;
};
Q_DECLARE_INTERFACE(IRecordEditors, "{2B8A6F13-C7D9-4E42-A1B6-40F3E95C7D28}")

/// The dialog that fills a table with random rows.
class IRandomData {
public:
    virtual ~IRandomData() = default;
    /// The name is quoted and has its schema. The count is the proposal, and afterwards the user's choice.
    /// True when rows were added.
    virtual bool GenerateRandomData(TDLSQLiteDatabase& database, const QString& tableName, qint64& recordCount) = 0;
};
Q_DECLARE_INTERFACE(IRandomData, "{D3F64A90-1E8C-47B5-B27D-86C0A5E13F49}")

/// Gives many cells one value: all of them, or after a failure none.
class ICellValues {
public:
    virtual ~ICellValues() = default;
    /// The connection is that of the grid's dataset. An invalid value is Null, and a text what the user has entered.
    virtual void SetSelectedCellsValue(TZentDBGrid& grid, TDLSQLiteDatabase& database, const QVariant& value) = 0;
};
Q_DECLARE_INTERFACE(ICellValues, "{7A05C2E6-B948-4C31-95FA-E1D7306B8C52}")

/// Copies tables and views from one open database into another, in one transaction and with their row ids.
/// It neither empties nor drops anything in the target, and leaves its properties alone.
class IObjectCopier {
public:
    virtual ~IObjectCopier() = default;
    /// The objects are tables, views and virtual tables of the source, in the user's order.
    virtual void CopyObjects(const QList<QObject*>& objects, TDLSQLiteMetadata& source, TDLSQLiteMetadata& target) = 0;
};
Q_DECLARE_INTERFACE(IObjectCopier, "{4D92B7E1-58A3-4F06-B3C9-17E6A0D84F25}")

/// The wizard that exports from the list's current database, or imports into it.
class IDataTransferWizard {
public:
    virtual ~IDataTransferWizard() = default;
    /// Not owned; set it before Execute.
    virtual TMetadataList* GetMetadataList() const = 0;
    virtual void SetMetadataList(TMetadataList* value) = 0;
    virtual TModalResult Execute() = 0;
};
Q_DECLARE_INTERFACE(IDataTransferWizard, "{D0B31B99-9541-4550-8962-D9705C91F4A5}")

/// Lets the user say which pasted column goes into which field.
class IMapFields {
public:
    virtual ~IMapFields() = default;
    /// Fills the two lists in parallel; after Cancel they are empty and the answer is false.
    virtual bool DataMapFields(TDataSet& source, TDataSet& dest, QStringList& sourceFields, QStringList& destFields,
                               const QString& prompt) = 0;
};
Q_DECLARE_INTERFACE(IMapFields, "{E8419B5D-2F70-4A96-8D3C-59B6F7A0C1E4}")

inline std::shared_ptr<IMapFields> GetMapFields()
{
    return GetService<IMapFields>();
}
