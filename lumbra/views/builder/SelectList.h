#pragma once

#include "lumbra/ui/controls/UxGuide.h"
#include "lumbra/views/builder/SelectListModel.h"
#include "platform/ui/Control.h"

#include <QTableView>

/// The list below the diagram: result columns, their order and groups, and conditions.
/// The widths of its columns are remembered between runs. Main thread only.
class TSelectList : public TControl<QTableView> {
    Q_OBJECT
    PUBLISHED_CONTROL
public:
    explicit TSelectList(QWidget* parent);

    TSelectListModel& Model() const { return *FModel; }
    /// Gives each column its remembered width, but room for its caption.
    void ResizeColumns();

    using QTableView::edit;

protected:
    bool edit(const QModelIndex& index, EditTrigger trigger, QEvent* event) override;
    void keyPressEvent(QKeyEvent* event) override;

private:
    TSelectListModel* FModel = new TSelectListModel(this);
    bool FResizing = false;
    TUxGuideNotify FMetrics;
};
