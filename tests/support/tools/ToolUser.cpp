#include "tests/support/tools/ToolUser.h"

#include <QAbstractButton>
#include <QAction>
#include <QComboBox>
#include <QLineEdit>
#include <QMessageBox>
#include <QTabWidget>
#include <QTest>

namespace {

template <class TControl>
TControl& EnabledControl(const QWidget& form, const QString& name)
{
    TControl& control = Control<TControl>(form, name);
    Assert(control.isEnabled(), name + " is switched off");
    return control;
}

int ColumnNumber(const QTableView& grid, const QString& caption)
{
    for (int column = 0; column < grid.model()->columnCount(); ++column) {
        if (grid.model()->headerData(column, Qt::Horizontal).toString() == caption)
            return column;
    }
    throw Exception("No column " + caption);
}

} // namespace

void TypeInto(QWidget& form, const QString& field, const QString& text)
{
    ShowActive(form);
    auto& edit = EnabledControl<QLineEdit>(form, field);
    edit.setFocus();
    edit.clear();
    edit.setCursorPosition(0);
    QTest::keyClicks(&edit, text);
}

void ClickNamed(QWidget& form, const QString& name)
{
    EnabledControl<QAbstractButton>(form, name).click();
}

void ChooseItem(QWidget& form, const QString& list, const QString& item)
{
    auto& box = EnabledControl<QComboBox>(form, list);
    const int wanted = box.findText(item);
    Assert(wanted >= 0, "No item " + item);
    while (box.currentIndex() != wanted)
        QTest::keyClick(&box, box.currentIndex() < wanted ? Qt::Key_Down : Qt::Key_Up);
}

void GoToTab(QWidget& form, const QString& title)
{
    auto& tabs = Control<QTabWidget>(form);
    for (int index = 0; index < tabs.count(); ++index) {
        if (tabs.tabText(index) == title && tabs.isTabVisible(index))
            return tabs.setCurrentIndex(index);
    }
    throw Exception("No tab " + title);
}

void RunCommand(QWidget& form, const QString& caption)
{
    for (QAction* action : form.findChildren<QAction*>()) {
        if (action->text() == caption)
            return action->trigger();
    }
    throw Exception("No command " + caption);
}

QStringList ColumnTexts(const QTableView& grid, const QString& caption)
{
    QStringList texts;
    for (int row = 0; row < grid.model()->rowCount(); ++row)
        texts << grid.model()->index(row, ColumnNumber(grid, caption)).data(Qt::AccessibleTextRole).toString();
    return texts;
}

void DoubleClick(QTableView& grid, int row, const QString& caption)
{
    const QModelIndex cell = grid.model()->index(row, ColumnNumber(grid, caption));
    Assert(cell.isValid() && grid.isEnabled(), "The grid has no such cell, or is switched off");
    QTest::mouseClick(grid.viewport(), Qt::LeftButton, {}, grid.visualRect(cell).center());
    QTest::mouseDClick(grid.viewport(), Qt::LeftButton, {}, grid.visualRect(cell).center());
    ProcessEvents();
}

TDialogDriver::TStep Choosing(const QString& path)
{
    return [path](QDialog& dialog) {
        Control<QLineEdit>(dialog, "fileNameEdit").setText(path);
        dialog.accept();
    };
}

TDialogDriver::TStep Reading(const QString& text, const QString& answer)
{
    return [=](QDialog& dialog) {
        EXPECT_THAT(dynamic_cast<QMessageBox&>(dialog).text(), Says(text));
        PressButton(dialog, answer);
    };
}
