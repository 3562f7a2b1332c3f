#include "lumbra/schema/viewmodels/DDLViewModel.h"
#include "tests/lumbra/schema/Workbench.h"

#include "lumbra/binding/ActionBinding.h"
#include "lumbra/binding/PropertyBinding.h"

#include <QFile>

namespace {

void OpenAnother(TWorkbench& bench, const QString& alias)
{
    RunShell(bench.Path(alias), "create table o(a);");
    bench.Databases.OpenDatabase(bench.Path(alias), alias);
}

TEST(MetadataList, AFileIsOpenOnceWhateverItsPath)
{
    TWorkbench bench("create table t(a)");
    TMetadataList& list = bench.Databases;
    OpenAnother(bench, "MAIN.db");
    ASSERT_TRUE(QFile::link(bench.Path(), bench.Path("link.db")));
    list.OpenDatabase(bench.Path("link.db"), "again");
    EXPECT_EQ(list.Count(), 2);
    EXPECT_EQ(list.GetCurrentMetadata(), list.FindAlias("TEST"));
}

TEST(MetadataList, OnlyAFatalFailureLeavesNothingBehind)
{
    TWorkbench bench("create table t(a)");
    TMetadataList& list = bench.Databases;
    const TTempFolder folder;
    EXPECT_THROW(list.OpenDatabase(folder.Write("text.db", QByteArray(4096, 'x')), "text"), ESQLiteException);
    EXPECT_EQ(list.Count(), 1);

    EXPECT_THROW(list.OpenDatabase(folder.Path("missing"), "missing"), ESQLiteException);
    EXPECT_THROW(list.OpenDatabase(folder.Path("absent"), "absent"), ESQLiteException);
    EXPECT_EQ(list.GetCurrentMetadata(), &bench.Model());
    list.OpenDatabase(":memory:", "memory");
    EXPECT_EQ(list.Count(), 4);
    EXPECT_EQ(list.FindAlias("missing")->GetStatus(), dsUnavailable);
}

TEST(MetadataList, ClosingSelectsTheNeighbour)
{
    TWorkbench bench("create table t(a)");
    TMetadataList& list = bench.Databases;
    OpenAnother(bench, "second");
    OpenAnother(bench, "third");
    GetLayoutCache()->SetLayout("third", "layout");
    list.SelectItem("third", "o");
    list.CloseCurrentDatabase();
    EXPECT_EQ(list.GetCurrentItem(), list.FindAlias("second"));
    EXPECT_EQ(list.GetLayout("third"), "");

    list.SetCurrentItem(&Column(bench.Stored("t"), "a"));
    list.CloseCurrentDatabase();
    EXPECT_EQ(list.GetCurrentMetadata(), list.FindAlias("second"));
    list.CloseCurrentDatabase();
    EXPECT_FALSE(list.GetCurrentItem() || list.GetCurrentObject() || list.GetCurrentMetadata());
}

TEST(MetadataList, AnItemSelectsItsObjectAndDatabase)
{
    TWorkbench bench("create table t(a); create index i on t(a)");
    TMetadataList& list = bench.Databases;
    OpenAnother(bench, "other");
    TSQLiteTableInfo& table = bench.Stored("t");
    const std::pair<QObject*, QObject*> cases[] = {
        {table.SQLiteIndexes().front()->GetIndexFields()->GetItem(0), &table},
        {table.GetForeignKeys(), &table},
        {bench.Model().GetSystemTables(), nullptr}};
    for (const auto& [item, object] : cases) {
        list.SelectItem("other", "o");
        list.SetCurrentItem(item);
        EXPECT_EQ(list.GetCurrentObject(), object);
        EXPECT_EQ(list.GetCurrentMetadata(), &bench.Model());
    }
}

TEST(MetadataList, TheSelectionOutlivesRefreshes)
{
    TWorkbench bench("create table t(a)");
    TMetadataList& list = bench.Databases;
    OpenAnother(bench, "other");
    QList<QObject*> modified;
    list.AddObserver([&](QObject*, QObject* model, TZentCollectionNotification) { modified.append(model); });

    list.SetCurrentItem(&Column(bench.Stored("t"), "a"));
    bench.Connection().Execute("alter table t add b");
    list.FindAlias("other")->GetDatabase()->Execute("drop table o");
    QString alias, name;
    list.GetCurrentItemName(alias, name);
    EXPECT_EQ(alias + '.' + name, "test.t");
    EXPECT_EQ(modified, (QList<QObject*>{&bench.Model(), list.FindAlias("other")}));

    bench.Connection().Execute("drop table t");
    EXPECT_EQ(list.GetCurrentItem(), &bench.Model());
}

TEST(MetadataList, ForwardedStatementsShowNoKey)
{
    TWorkbench bench("create table t(a)");
    QString forwarded;
    bench.Databases.AfterExecute = [&](QObject*, const QString& sql) { forwarded += sql; };
    bench.Connection().Execute("pragma key = 'secret'");
    EXPECT_EQ(forwarded, "pragma key = '***'");
}

TEST(DDLTab, FollowsTheSelectionAndShowsWhatDoesNotParseAsItIsStored)
{
    TWorkbench bench("create table t(a); create table g(a int) strict");
    TLumbraDDLViewModel tab;
    PropertyBinding().Add(&bench.Databases, "CurrentMetadata", &tab, "CurrentMetadata");
    PropertyBinding().Add(&bench.Databases, "CurrentObject", &tab, "CurrentObject");
    ActionBinding().Add(&bench.Databases, "AfterRefresh", &tab, "MetadataAfterRefresh");
    EXPECT_EQ(tab.GetDDL().simplified(), "CREATE TABLE g(a int) strict; CREATE TABLE t(a);");

    bench.Databases.SelectItem("test", "t");
    tab.SetShowFormatted(true);
    bench.Connection().Execute("create index i on t(a)");
    EXPECT_EQ(tab.GetDDL().simplified(), "CREATE TABLE [t]([a]); CREATE INDEX [i] ON [t]([a]);");
    bench.Databases.SelectItem("test", "g");
    EXPECT_EQ(tab.GetDDL(), "CREATE TABLE g(a int) strict;\r\n");
    bench.Databases.CloseAllDatabases();
    EXPECT_EQ(tab.GetDDL(), "");
}

} // namespace
