#include "bench/lumbra/views/BenchWindow.h"

#include "bench/support/Comparison.h"
#include "lumbra/shell/MainViewModel.h"
#include "lumbra/shell/tabs/QueryBuilderViewModel.h"
#include "lumbra/shell/tabs/SchemaViewModel.h"
#include "lumbra/shell/tools/SchemaReport.h"
#include "lumbra/ui/objecteditor/lists/ListGrid.h"
#include "lumbra/views/design/DesignView.h"

namespace {

QString CreateTable(const QString& name, qint64 columns)
{
    QString sql = "create table " + name + "(id integer primary key";
    for (qint64 column = 1; column < columns; ++column)
        sql += QString(", c%1 text default 'x'").arg(column);
    return sql + ");";
}

/// It becomes the current database.
TDLSQLiteMetadata& OpenWith(const TWindow& window, const QString& alias, const QString& script)
{
    window.Main.GetMetadataList()->OpenDatabase(":memory:", alias);
    TDLSQLiteMetadata& model = *window.Main.GetCurrentMetadata();
    model.BeginUpdate();
    for (const QString& statement : script.split(u';', Qt::SkipEmptyParts))
        model.GetDatabase()->Execute(statement);
    model.EndUpdate();
    Settle();
    return model;
}

TDLSQLiteMetadata& OpenWithTables(const TWindow& window, qint64 tables)
{
    QString script;
    for (qint64 table = 0; table < tables; ++table)
        script += CreateTable(QString("t%1").arg(table), 8);
    return OpenWith(window, QString("tables%1").arg(tables), script);
}

void CompareDesigns(const TWindow& window)
{
    OpenWith(window, "wide", CreateTable("wide", 1000) + CreateTable("narrow", 100) + CreateTable("tiny", 1));
    const auto show = [&](const QString& table) {
        window.Main.GetMetadataList()->SelectItem("wide", table);
        Settle();
    };
    show("tiny");
    window.Trigger("acViewDesignTab");
    auto& designer = *window.Program.MainForm().findChild<TLumbraObjectDesignView*>();
    designer.EditorHelper().SetTabIndex(1);
    Compare({.Name = "tabs: design, showing 1,000 columns against 100",
             .Ours = [&] { show("wide"); },
             .Reference = [&] { show("narrow"); },
             .Prepare = [&] { show("tiny"); }});

    const auto changeCell = [&] {
        TDataSet& columns = *designer.findChild<TZentListGrid*>("Fields")->GetDataSet();
        columns.Edit();
        columns.FieldByName("DefaultValue").SetAsString("1");
        columns.Post();
        Settle();
    };
    // The sides take turns, and each needs its own table on show.
    bool wideIsNext = true;
    const auto changeThen = [&](bool wide) {
        Assert(wideIsNext != wide, "The sides did not take turns");
        changeCell();
        wideIsNext = wide;
    };
    Compare({.Name = "tabs: design, changing a cell among 1,000 columns against 100",
             .Ours = [&] { changeThen(false); },
             .Reference = [&] { changeThen(true); },
             .Prepare = [&] { show(wideIsNext ? "wide" : "narrow"); }});
    show("tiny");
}

void CloseTab(const TWindow& window, TClass tabClass)
{
    TViewModelList& tabs = *window.Main.GetViewModels();
    if (TViewModel* open = tabs.FindFirst([&](const TViewModel* tab) { return ClassOf(tab) == tabClass; }))
        tabs.Remove(open);
    window.Trigger("acViewSQLTab");
}

void CompareFurtherTabs(const TWindow& window)
{
    TDLSQLiteMetadata& small = OpenWithTables(window, 20);
    TDLSQLiteMetadata& large = OpenWithTables(window, 2000);
    Compare({.Name = "tabs: schema, 2,000 tables against the report alone",
             .Ours = [&] { window.Trigger("acViewSchemaTab"); },
             .Reference = [&] { KeepResult(BuildSchemaReport(large)); },
             .Prepare = [&] { CloseTab(window, TClass::Of<TLumbraSchemaViewModel>()); }});
    CloseTab(window, TClass::Of<TLumbraSchemaViewModel>());

    TDLSQLiteMetadata* next = &large;
    const auto openBuilder = [&](const TDLSQLiteMetadata& in, TDLSQLiteMetadata& then) {
        Assert(std::exchange(next, &then) == &in, "The sides did not take turns");
        window.Trigger("acViewQueryBuilderTab");
    };
    Compare({.Name = "tabs: builder, opening with 2,000 tables against 20",
             .Ours = [&] { openBuilder(large, small); },
             .Reference = [&] { openBuilder(small, large); },
             .Prepare =
                 [&] {
                     window.Main.GetMetadataList()->SetCurrentMetadata(next);
                     CloseTab(window, TClass::Of<TLumbraQueryBuilderViewModel>());
                 }});
    CloseTab(window, TClass::Of<TLumbraQueryBuilderViewModel>());
}

} // namespace

void CompareDesignViews(const TWindow& window)
{
    CompareDesigns(window);
    CompareFurtherTabs(window);
}
