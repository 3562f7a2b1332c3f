#pragma once

#include "lumbra/shell/log/LogViewModel.h"
#include "lumbra/ui/controls/UxGuide.h"
#include "lumbra/views/common/TabViewFactory.h"
#include "lumbra/views/data/SQLiteDBGrid.h"
#include "platform/data/DataSource.h"

/// The visible half of the Log tab: a grid that can be sorted, above a button that clears it.
/// Its tab owns it. Main thread only.
class TLumbraLogView : public TViewPanel {
    Q_OBJECT
    Q_PROPERTY(TDataSource* DataSource READ GetDataSource)
    Q_PROPERTY(bool ShowCellHints READ GetShowCellHints WRITE SetShowCellHints)
    Q_PROPERTY(TNotifyEvent OnClear MEMBER OnClear)
public:
    explicit TLumbraLogView(QWidget* parent);

    TNotifyEvent OnClear;

    TDataSource* GetDataSource() const { return FDataSource; }
    bool GetShowCellHints() const { return FGrid->GetShowCellHints(); }
    void SetShowCellHints(bool value) { FGrid->SetShowCellHints(value); }

private:
    void ApplyMetrics(QObject* sender);

    TDataSource* FDataSource = new TDataSource(this);
    TSQLiteDBGrid* FGrid;
    TUxGuideNotify FMetrics;
};

/// Ties the Log tab's view to its view model.
/// From then on the statements of all open databases are logged.
class TLumbraLogViewFactory : public TTabViewFactory<TLumbraLogViewModel, TLumbraLogView> {
protected:
    void Bind(TLumbraLogViewModel& viewModel, TLumbraLogView& view, TLumbraMainViewModel& main) const override;
};
