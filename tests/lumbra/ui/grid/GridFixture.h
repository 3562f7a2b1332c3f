#pragma once

#include "lumbra/ui/grid/DBGrid.h"
#include "tests/lumbra/sqlite/Fixtures.h"
#include "tests/support/dialogs/DialogDriver.h"

#include <QLineEdit>
#include <QTest>

/// A grid on the screen, with filter row and sorting, and a user who works it.
template <class Grid = TZentDBGrid>
struct TShown : Grid {
    explicit TShown(TDataSet& dataSet)
    {
        Source.SetDataSet(&dataSet);
        this->SetDataSource(&Source);
        this->SetShowFilter(true);
        this->SetSorting(true);
        this->SetImmediateEditor(false);
        this->resize(700, 400);
        ShowActive(*this);
        this->setFocus();
        ProcessEvents();
    }

    void Click(int row, int column, Qt::KeyboardModifiers modifiers = {})
    {
        QTest::mouseClick(View.viewport(), Qt::LeftButton, modifiers, View.CellRect(row, column).center());
        ProcessEvents();
    }

    void ClickTitle(int column, Qt::KeyboardModifiers modifiers = {})
    {
        const QHeaderView& header = View.GetHeader();
        const QPoint title(header.sectionViewportPosition(column) + header.sectionSize(column) / 2, 5);
        // Through the window, as only then the application learns of the modifiers.
        QTest::mouseClick(this->windowHandle(), Qt::LeftButton, modifiers, header.mapTo(this, title));
        ProcessEvents();
    }

    void Press(Qt::Key key, Qt::KeyboardModifiers modifiers = {})
    {
        PressKey(*this, key, modifiers);
        ProcessEvents();
    }

    void Type(const QString& text)
    {
        for (const QChar character : text)
            QTest::keyClicks(this->focusWidget(), character);
    }

    QLineEdit& FilterEdit(int column) const
    {
        QList<QLineEdit*> edits = View.template findChildren<QLineEdit*>();
        edits.removeIf([this](QLineEdit* edit) { return View.viewport()->isAncestorOf(edit); });
        return *edits.at(column);
    }

    void Filter(int column, const QString& text)
    {
        FilterEdit(column).setFocus();
        FilterEdit(column).selectAll();
        Press(Qt::Key_Delete);
        Type(text);
        Press(Qt::Key_Return);
    }

    QString Cell(int row, int column) const { return View.model()->index(row, column).data().toString(); }

    QStringList Cells(int column) const
    {
        QStringList texts;
        for (int row = 0; row < View.RowCount(); ++row)
            texts.append(Cell(row, column));
        return texts;
    }

    TDataSource Source;
    TGridView& View = this->GetView();
};

using TShownGrid = TShown<>;
