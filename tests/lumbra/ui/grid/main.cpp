// A window with a navigator and a grid, for tests on a real display: grid_window FILE TABLE [LOOK]
// It copies the current row, says "ready", and stays until it is closed.

#include "lumbra/core/dataset/DateTimeFields.h"
#include "lumbra/sqlite/dataset/Table.h"
#include "lumbra/ui/grid/DBGrid.h"
#include "lumbra/ui/grid/DBNavigator.h"
#include "platform/ui/LookAndFeel.h"
#include "tests/support/sqlite/TestDatabase.h"

#include <QApplication>
#include <QBoxLayout>

#include <iostream>

int main(int argc, char** argv)
{
    const QApplication application(argc, argv);
    const QStringList arguments = QApplication::arguments();
    TLookAndFeel look;
    look.SetName(arguments.value(3));
    InstallDateTimeFields();

    TDLSQLiteDatabaseExt database;
    database.SetSQLite3Driver(SystemDriver());
    database.SetFileName(arguments.value(1));
    TDLTable table;
    table.SetDatabase(&database);
    table.SetTableName(arguments.value(2));
    table.Open();
    TDataSource source;
    source.SetDataSet(&table);

    QWidget window;
    auto* navigator = new TZentDBNavigator;
    navigator->SetDataSource(&source);
    auto* grid = new TZentDBGrid;
    grid->SetDataSource(&source);
    grid->SetShowFilter(true);
    grid->SetSorting(true);
    grid->SetShowCellHints(true);
    grid->SetShowHyperlinks(true);
    auto* layout = new QVBoxLayout(&window);
    layout->addWidget(navigator, 0, Qt::AlignLeft);
    layout->addWidget(grid);
    window.resize(1100, 560);
    window.show();

    grid->CopySelection("ZENT_Private");
    QGuiApplication::sync();
    std::cout << "ready" << std::endl;
    return QApplication::exec();
}
