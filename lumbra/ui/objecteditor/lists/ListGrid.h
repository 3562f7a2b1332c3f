#pragma once

#include "lumbra/ui/grid/DBGrid.h"
#include "lumbra/ui/objecteditor/ObjectViewModel.h"

class TDLObjectDataSet;

/// The grid over an object dataset. The view model of the items says which cells are lists, and a cell's value
/// reaches its object at once; one that the object refuses is reported, and the row is as before.
class TZentListGrid : public TZentDBGrid {
    Q_OBJECT
public:
    explicit TZentListGrid(QWidget* parent);

    /// The user may have selected other rows.
    TNotifyEvent OnSelecting;

    /// Comes before the dataset opens.
    void SetViewModel(std::unique_ptr<TObjectViewModel> value) { FViewModel = std::move(value); }

protected:
    void InitColumn(TGridColumn& column) override;
    bool eventFilter(QObject* watched, QEvent* event) override;

private:
    TDLObjectDataSet& Objects() const;
    void InitPickList(TGridColumn& column, const TPickListProperty& descriptor);
    void PostRow(QObject* sender);

    std::unique_ptr<TObjectViewModel> FViewModel;
};
