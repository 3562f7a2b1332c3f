#pragma once

#include "lumbra/schema/viewmodels/DataViewModel.h"
#include "lumbra/views/data/DataView.h"
#include "lumbra/views/data/SQLiteDBGrid.h"
#include "platform/rtl/Format.h"
#include "tests/support/program/TestProgram.h"

#include <QTest>

/// The program with its Data tab in front, and the sqlite3 shell as the witness of what is stored.
struct TDataTabFixture : testing::Test {
    void Open(const QString& script, const QString& table = "t")
    {
        File = Program.OpenNew(script, Format("test%d.db", ++Opened));
        Browse(table);
    }

    void Browse(const QString& table) const
    {
        ShowActive(Program.Form());
        Program.Select(table);
        Program.Trigger("acViewDataTab");
        ASSERT_TRUE(WaitUntil([this] { return Rows().GetActive() && !Grid().GetColumns().isEmpty(); }));
    }

    void BrowseAttached(const QString& file, const QString& table) const
    {
        Program.RunSQL(Format("attach '%s' as aux", file));
        ASSERT_TRUE(WaitUntil([&] { return Program.Main().GetCurrentMetadata()->FindObject("aux." + table); }));
        Browse("aux." + table);
    }

    TLumbraDataViewModel& Tab() const { return *Program.Tabs<TLumbraDataViewModel>().at(0); }
    TLumbraDataView& View() const { return Program.ViewOf<TLumbraDataView>(Tab()); }
    TSQLiteDBGrid& Grid() const { return View().Results().Grid(); }
    TDLTable& Rows() const { return *Tab().GetDataSet(); }
    TField& Field(const QString& name) const { return Rows().FieldByName(name); }

    const TGridColumn& Column(const QString& name) const
    {
        Grid().ProcessMessageLoop();
        return *std::ranges::find_if(Grid().GetColumns(),
                                     [&](const auto& column) { return column.Field == &Field(name); });
    }

    /// The "…" button of that column in the current row.
    void PressEditButton(const QString& name) const
    {
        Grid().GetView().SetCurrentColumn(Column(name).Index);
        QTest::keyClick(&Grid().GetView(), Qt::Key_Return, Qt::ControlModifier);
    }

    /// Posts first.
    QStringList Stored(const QString& query) const
    {
        Rows().CheckBrowseMode();
        return RunShell(File, query + ';');
    }

    TTestProgram Program;
    QString File;
    int Opened = 0;
};
