#include "tests/lumbra/schema/Workbench.h"

#include "lumbra/binding/ActionBinding.h"
#include "lumbra/binding/PropertyBinding.h"
#include "lumbra/schema/Startup.h"

TTestDesigner::TTestDesigner(TObjectDesignViewModel& viewModel, TMetadataList& databases)
{
    PropertyBinding().Add(&viewModel, "SourceClass", this, "SourceClass");
    SetSource(nullptr);
    PropertyBinding().Add(&viewModel, "Source", this, "Source");
    PropertyBinding().Add(this, "Target", &viewModel, "Target", "OnChange");
    PropertyBinding().Add(&databases, "CurrentMetadata", &viewModel, "CurrentMetadata");
    ActionBinding().Add(this, "BeforeApplyChanges", &databases, "EditorBeforeApplyChanges");
    ActionBinding().Add(this, "OnApplyChanges", &viewModel, "EditorApply");
    ActionBinding().Add(this, "AfterApplyChanges", &databases, "EditorAfterApplyChanges");
}

void TTestDesigner::SetSource(QObject* source)
{
    if (source == FSource && FBuffer)
        return;
    FSource = source;
    FBuffer = source ? CloneObject(source) : FSourceClass.Create();
    OnChange(this);
}

void TTestDesigner::Apply()
{
    BeforeApplyChanges(this, FSource, FBuffer.get());
    try {
        OnApplyChanges(this, FSource, FBuffer.get());
    } catch (...) {
        AfterApplyChanges(this, FSource, FBuffer.get());
        throw;
    }
    AfterApplyChanges(this, FSource, FBuffer.get());
    QObject* source = FSource;
    SetSource(nullptr);
    SetSource(source);
}

TWorkbench::TWorkbench(const QString& script)
{
    SystemDriver();
    StartSchema(FStartup);
    PropertyBinding().Add(&Databases, "CurrentObject", &DesignTab, "SourceObject");
    RunShell(Path(), "pragma synchronous = off; pragma user_version = 1;\n" + script + ';');
    Databases.OpenDatabase(Path(), "test");
    Connection().Execute("pragma synchronous = off");
}

void TWorkbench::Attach(const QString& script)
{
    RunShell(Path("aux.db"), script + ';');
    Connection().Attach(Path("aux.db"), "aux");
}

QString TWorkbench::Rows(const QString& query)
{
    QStringList rows;
    for (const TRecordSet result = Connection().GetRecordSet(query); const QStringList& row : result.GetRecs())
        rows.append(row.join(u'|'));
    return rows.join(u' ');
}

TTestDesigner& TWorkbench::Designer()
{
    if (DesignTab.GetViewDesignViewModel()->GetVisible())
        return FViewDesigner;
    return DesignTab.GetVirtualTableDesignViewModel()->GetVisible() ? FVirtualTableDesigner : FTableDesigner;
}

QString TWorkbench::Snapshot()
{
    return Shell(".dump\n") + Rows("select * from sqlite_master union all select * from sqlite_temp_master") +
           Rows("pragma foreign_keys") + Rows("pragma legacy_alter_table") +
           QString::number(Connection().GetInTransaction()) + QString::number(Connection().GetSavepointCount());
}

void TWorkbench::ExpectRefusal(const QString& reason)
{
    const QString before = Snapshot();
    const QString message = RaisedMessage([this] { Apply(); });
    EXPECT_TRUE(message.contains(reason) && message != "(no failure)") << message;
    EXPECT_EQ(Snapshot(), before);
}

TSQLiteFieldInfo& Column(const TSQLiteTableInfo& table, const QString& name)
{
    auto* column = CheckedCast<TSQLiteFieldInfo>(table.FieldByName(name));
    Assert(column != nullptr, "No such column: " + name);
    return *column;
}

TSQLiteFieldInfo& AddColumn(TSQLiteTableInfo& table, const QString& name, const QString& defaultValue)
{
    auto& column = AddItem<TSQLiteFieldInfo>(table.GetFields());
    EditInDialog(column, [&](TSQLiteFieldInfo& buffer) {
        buffer.SetFieldName(name);
        buffer.SetDefaultValue(defaultValue);
    });
    return column;
}

void DeleteColumn(TSQLiteTableInfo& table, const QString& name)
{
    table.GetFields()->Remove(&Column(table, name));
}

void SwapNames(TSQLiteTableInfo& table, const QString& first, const QString& second)
{
    TSQLiteFieldInfo& secondColumn = Column(table, second);
    Column(table, first).SetFieldName(second);
    secondColumn.SetFieldName(first);
}

void AddCheck(TSQLiteTableInfo& table, const QString& expression)
{
    AddItem<TSQLiteCheckConstraintInfo>(table.GetCheckConstraints()).SetExpression(expression);
}

QString NamesOf(const TObjectList* items)
{
    QStringList names;
    for (const TMetadataBaseItem* item : ItemsAs<TMetadataBaseItem>(items))
        names.append(item->GetName());
    return names.join(u' ');
}
