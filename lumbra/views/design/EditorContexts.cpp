#include "lumbra/views/design/EditorContexts.h"

#include "lumbra/core/logging/Logging.h"
#include "platform/rtl/Localize.h"

#include <QHash>

namespace {

/// What the choices of a list depend on. All but the item may be null.
struct TEditedItem {
    QObject* Item;
    /// The design that holds the item.
    TMetadataBaseItem* Design;
    TDLSQLiteMetadata* Model;

    QString Schema() const { return CheckedCast<TDesignable>(Design)->GetDesignedName().Schema; }

    /// Empty unless the design is of a table that the model doesn't have yet, and that may still refer to itself.
    QString NewTableName() const
    {
        const auto* table = qobject_cast<TSQLiteTableInfo*>(Design);
        return table && !table->Stored ? table->GetDesignedName().Name : QString();
    }
};

QStringList ParentTables(const TEditedItem& edited)
{
    QStringList names;
    if (!edited.Design || !edited.Model)
        return names;
    const QString schema = edited.Schema();
    for (const TBaseTableInfo* table : *edited.Model->GetUserTables()) {
        const TQualifiedName name = SplitObjectName(table->GetName());
        if (SameIdentifierText(name.Schema, schema))
            names.append(name.Name);
    }
    if (!edited.NewTableName().isEmpty())
        names.append(edited.NewTableName());
    return names;
}

template <class Key>
QStringList ParentColumns(const TEditedItem& edited)
{
    if (!edited.Design || !edited.Model)
        return {};
    const TQualifiedName name{edited.Schema(), CheckedCast<Key>(edited.Item)->GetParentTableName()};
    const bool isItself = !name.Name.isEmpty() && SameIdentifierText(name.Name, edited.NewTableName());
    const TBaseTableInfo* parent =
        isItself ? CheckedCast<TBaseTableInfo>(edited.Design) : edited.Model->GetTables()->Find(name);
    return parent ? parent->GetFieldNames() : QStringList();
}

QStringList ParentColumnsOrBlank(const TEditedItem& edited)
{
    const QStringList names = ParentColumns<TSQLiteColumnForeignKeyInfo>(edited);
    return names.isEmpty() ? QStringList{QString()} : names;
}

QStringList OwnColumns(const TEditedItem& edited)
{
    if (const auto* table = qobject_cast<TBaseTableInfo*>(edited.Design))
        return table->GetFieldNames();
    const auto* design = qobject_cast<TSQLiteViewInfo*>(edited.Design);
    if (!design)
        return {};
    // Only the stored view knows the columns of its query.
    if (!design->GetColumns()->IsEmpty() || !design->Stored || !edited.Model)
        return design->GetColumns()->Lines();
    const TBaseViewInfo* stored = edited.Model->GetViews()->Find(design->Stored->Name);
    return stored ? stored->GetFieldNames() : QStringList();
}

QStringList DeclaredTypes(const TEditedItem&)
{
    QStringList types = DefaultTypeMappings().GetDeclaredTypes();
    types.sort(Qt::CaseInsensitive);
    return types;
}

QStringList Collations(const TEditedItem& edited)
{
    const TDLSQLiteMetadata* owner = GetOwningMetadata(edited.Item);
    TDLSQLiteDatabase* database = owner ? owner->GetDatabase() : nullptr;
    const bool canAsk = database && database->GetConnected() && !database->IsBusy();
    return QStringList{QString()} + (canAsk ? database->GetCollations() : QStringList{"BINARY", "NOCASE"});
}

struct TPickList {
    TClass ItemClass;
    const char* Property;
    QStringList (*Choices)(const TEditedItem&);
};

const std::vector<TPickList>& PickLists()
{
    static const std::vector<TPickList> lists{
        {TClass::Of<TSQLiteForeignKeyInfo>(), "ParentTableName", ParentTables},
        {TClass::Of<TSQLiteForeignKeyInfo>(), "ParentKey", ParentColumns<TSQLiteForeignKeyInfo>},
        {TClass::Of<TSQLiteForeignKeyInfo>(), "ChildKey", OwnColumns},
        {TClass::Of<TSQLiteColumnForeignKeyInfo>(), "ParentTableName", ParentTables},
        {TClass::Of<TSQLiteColumnForeignKeyInfo>(), "ParentColumn", ParentColumnsOrBlank},
        {TClass::Of<TSQLiteTriggerInfo>(), "Columns", OwnColumns},
        {TClass::Of<TSQLiteFieldInfo>(), "SQLType", DeclaredTypes},
        {TClass::Of<TSQLiteFieldInfo>(), "CollateValue", Collations},
        {TClass::Of<TSQLiteIndexFieldInfo>(), "FieldName", OwnColumns},
        {TClass::Of<TSQLiteIndexFieldInfo>(), "Collate", Collations},
    };
    return lists;
}

/// Each once, spelled like the first of its kind.
QStringList DuplicateNames(const QStringList& names)
{
    const auto keyOf = [](const QString& name) { return ObjectKey({MainSchemaName, name}); };
    QHash<QString, int> counts;
    for (const QString& name : names)
        ++counts[keyOf(name)];
    QStringList duplicates;
    for (const QString& name : names) {
        if (counts.take(keyOf(name)) > 1)
            duplicates.append(name);
    }
    return duplicates;
}

} // namespace

std::unique_ptr<TObjectViewModel> TDesignEditorContext::CreateViewModel(TClass sourceClass)
{
    const TObjectViewModelClass registered = FindObjectViewModel(sourceClass);
    std::unique_ptr<TObjectViewModel> viewModel = registered ? registered() : nullptr;
    for (const TPickList& list : PickLists()) {
        if (!viewModel || !sourceClass.InheritsFrom(list.ItemClass))
            continue;
        viewModel->PropertyByName(list.Property)->OnGetItems =
            [choices = list.Choices, databases = FDatabases](QObject*, QObject* item, TStringList& items) {
                TDLSQLiteMetadata* model = GetOwningMetadata(item);
                if (!model && databases)
                    model = databases->GetCurrentMetadata();
                items.SetLines(choices({item, GetSchemaObject(item), model}));
            };
    }
    return viewModel;
}

void TSQLiteTableEditorContext::Validate(QObject* source, TStringList& errors)
{
    const auto trace = TLogging::BeginProc("TSQLiteTableEditorContext.Validate");
    errors.Clear();
    const auto* table = qobject_cast<TSQLiteTableInfo*>(source);
    if (!table)
        return;
    if (table->GetFields()->Count() == 0)
        errors.Add(Localize("No declared columns."));
    for (const QString& name : DuplicateNames(table->GetFieldNames()))
        errors.Add(Localize("Duplicate column names: ") + name);
}
