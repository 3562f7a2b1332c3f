#pragma once

#include "erp/tools/common/Controls.h"

#include <QTableView>

/// What one cell shows: a text, or a picture that the text explains.
struct TCell {
    QString Text = {};
    QString Picture = {};
    /// Where the text does not sort as the value does.
    QVariant SortKey = {};
};

/// A tick or a cross.
TCell YesNoPicture(bool yes);

struct TColumnLook {
    QString Caption;
    /// It takes the room that the others leave, which are as wide as their contents.
    bool Stretches = false;
    Qt::Alignment Alignment = Qt::AlignLeft;
};

/// A read-only grid of cells with one current row. Rows keep the numbers that they were given in, however they are
/// sorted. Its window owns it; handlers run inside Guard.
class TCellGrid : public QTableView {
public:
    explicit TCellGrid(const QList<TColumnLook>& columns);

    /// Also after new rows have been set.
    THandler OnCurrentChanged;
    std::function<void(int column)> OnDoubleClick;

    /// Sorts now, and from now on at each click on a title.
    void OrdenarGrade(int column, Qt::SortOrder order);
    void AddPopupCommand(const QString& caption, THandler onTriggered);

protected:
    /// The current row stays at its place on the screen.
    void SetCells(const QList<QList<TCell>>& rows);
    /// -1 without rows.
    int CurrentNumber() const;
    void GoToNumber(int number);

    void currentChanged(const QModelIndex& current, const QModelIndex& previous) override;

private:
    class TModel;

    TModel* FModel;
    bool FFilling = false;
};

/// A grid over a list of structs.
template <class TRow>
class TListGrid : public TCellGrid {
public:
    struct TColumn {
        TColumnLook Look;
        std::function<TCell(const TRow&)> Cell;
    };

    explicit TListGrid(QList<TColumn> columns) : TCellGrid(LooksOf(columns)), FColumns(std::move(columns)) {}

    void SetRows(QList<TRow> rows)
    {
        FRows = std::move(rows);
        QList<QList<TCell>> cells;
        for (const TRow& row : std::as_const(FRows)) {
            QList<TCell>& line = cells.emplace_back();
            for (const TColumn& column : std::as_const(FColumns))
                line << column.Cell(row);
        }
        SetCells(cells);
    }

    /// A copy, which stays good when the rows are set again.
    std::optional<TRow> Current() const
    {
        return CurrentNumber() < 0 ? std::nullopt : std::optional(FRows[CurrentNumber()]);
    }

    /// Makes the first matching row the current one; false when there is none.
    bool GoTo(const std::function<bool(const TRow&)>& matches)
    {
        const auto found = std::find_if(FRows.cbegin(), FRows.cend(), matches);
        if (found != FRows.cend())
            GoToNumber(static_cast<int>(found - FRows.cbegin()));
        return found != FRows.cend();
    }

private:
    static QList<TColumnLook> LooksOf(const QList<TColumn>& columns)
    {
        QList<TColumnLook> looks;
        for (const TColumn& column : columns)
            looks << column.Look;
        return looks;
    }

    const QList<TColumn> FColumns;
    QList<TRow> FRows;
};
