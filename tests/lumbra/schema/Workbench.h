#pragma once

#include "lumbra/core/Startup.h"
#include "lumbra/schema/model/MetadataList.h"
#include "lumbra/schema/viewmodels/DesignViewModel.h"
#include "tests/support/sqlite/TestDatabase.h"

/// The settings, the saved layouts and the main window, as plain values that a test sets.
struct TTestEnvironment : IDatabaseSettings, IColumnsCache, IMainWindow {
    bool GetAutoInstallGenericCollations() const override { return false; }
    bool GetAutoRefreshData() const override { return AutoRefreshData; }
    QStringList GetColumns(const QString&, const QString& table) const override { return Layouts.value(table); }
    void SetColumns(const QString&, const QString& table, const QStringList& names) override { Layouts[table] = names; }
    bool IsActive() const override { return Active; }
    bool IsEditingInGrid() const override { return EditingInGrid; }
    bool HasRecentInput() const override { return RecentInput; }

    bool AutoRefreshData = true;
    bool Active = true;
    bool EditingInGrid = false;
    bool RecentInput = false;
    QHash<QString, QStringList> Layouts;
};

/// What the designer's view does for its view model: it answers each source with a buffer to edit,
/// and fires the three events of Apply. Everything is bound by name, as the design tab binds it.
class TTestDesigner : public TObject {
    Q_OBJECT
    Q_PROPERTY(QObject* Source MEMBER FSource WRITE SetSource)
    Q_PROPERTY(QObject* Target READ GetTarget)
    Q_PROPERTY(TClass SourceClass MEMBER FSourceClass)
    Q_PROPERTY(TNotifyEvent OnChange MEMBER OnChange)
    Q_PROPERTY(TApplyEvent BeforeApplyChanges MEMBER BeforeApplyChanges)
    Q_PROPERTY(TApplyEvent OnApplyChanges MEMBER OnApplyChanges)
    Q_PROPERTY(TApplyEvent AfterApplyChanges MEMBER AfterApplyChanges)

public:
    using TApplyEvent = TMethodOf<QObject*, QObject*, QObject*>;

    TTestDesigner(TObjectDesignViewModel& viewModel, TMetadataList& databases);

    void SetSource(QObject* source);
    QObject* GetTarget() const { return FBuffer.get(); }
    TNotifyEvent OnChange;
    TApplyEvent BeforeApplyChanges, OnApplyChanges, AfterApplyChanges;

    void Apply();
    void Cancel() { CopyObjectProperties(FSource, FBuffer.get()); }

private:
    TClass FSourceClass;
    QObject* FSource = nullptr;
    std::unique_ptr<QObject> FBuffer;
};

/// The program without its windows: the list of open databases and the design tab, on a file that the sqlite3 shell
/// has made from the script.
class TWorkbench {
public:
    explicit TWorkbench(const QString& script);

    QString Path(const QString& name = "main.db") const { return FFolder.Path(name); }
    TDLSQLiteMetadata& Model() { return *Databases.GetMetadata(Path()); }
    TDLSQLiteDatabase& Connection() { return *Model().GetDatabase(); }
    /// Makes another file and attaches it as "aux".
    void Attach(const QString& script);
    /// Through the connection. The values of a row are joined by "|", the rows by blanks.
    QString Rows(const QString& query);
    /// The same through the shell.
    QString Shell(const QString& script) const { return RunShell(Path(), script).join(u' '); }

    /// The model's own item.
    template <class Object = TSQLiteTableInfo>
    Object& Stored(const QString& name)
    {
        auto* object = CheckedCast<Object>(Model().FindObject(name));
        Assert(object != nullptr, "No such object: " + name);
        return *object;
    }
    /// Selects the object and answers the designer's buffer.
    template <class Object = TSQLiteTableInfo>
    Object& Design(const QString& name)
    {
        Databases.SetCurrentItem(&Stored<Object>(name));
        return *CheckedCast<Object>(Designer().GetTarget());
    }
    template <class Object>
    Object& DesignNew()
    {
        DesignTab.SetSourceObject(nullptr);
        DesignTab.SetSourceClass(TClass::Of<Object>());
        return *CheckedCast<Object>(Designer().GetTarget());
    }
    /// The one that is shown.
    TTestDesigner& Designer();
    void Apply() { Designer().Apply(); }
    /// Applies a design that must fail with that text in its message, and leave everything as it was.
    void ExpectRefusal(const QString& reason);

private:
    QString Snapshot();

    TTempFolder FFolder;
    TStartup FStartup;

public:
    TTestEnvironment Environment;
    TMetadataList Databases{Environment};
    TLumbraDesignViewModel DesignTab;

private:
    TTestDesigner FTableDesigner{*DesignTab.GetTableDesignViewModel(), Databases};
    TTestDesigner FViewDesigner{*DesignTab.GetViewDesignViewModel(), Databases};
    TTestDesigner FVirtualTableDesigner{*DesignTab.GetVirtualTableDesignViewModel(), Databases};
};

/// As an item's dialog does it: the edit is made to a clone, which is copied back.
template <class Item, class Edit>
void EditInDialog(Item& item, Edit edit)
{
    const std::unique_ptr<Item> buffer = CloneObject(&item);
    edit(*buffer);
    CopyObjectProperties(buffer.get(), &item);
}

/// As the list editor does it: the item joins the list empty, before its dialog opens.
template <class Item>
Item& AddItem(TZentObjectListBase* list)
{
    Item* item = list->GetItemClass().CreateAs<Item>().release();
    list->Add(item);
    return *item;
}

TSQLiteFieldInfo& Column(const TSQLiteTableInfo& table, const QString& name);
TSQLiteFieldInfo& AddColumn(TSQLiteTableInfo& table, const QString& name, const QString& defaultValue = {});
void DeleteColumn(TSQLiteTableInfo& table, const QString& name);
/// One after the other, so that for a moment both have the same name.
void SwapNames(TSQLiteTableInfo& table, const QString& first, const QString& second);
void AddCheck(TSQLiteTableInfo& table, const QString& expression);
/// The names of a list of tables, views, indexes or triggers, joined by blanks.
QString NamesOf(const TObjectList* items);
