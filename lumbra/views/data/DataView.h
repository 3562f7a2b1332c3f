#pragma once

#include "lumbra/ui/controls/UxGuide.h"
#include "lumbra/ui/controls/ViewPanel.h"
#include "lumbra/views/data/ResultsPanel.h"

class TZentButton;

/// The visible half of the Data tab: a navigator and a Refresh button above the rows of the current table or view.
/// It owns no dataset. Its tab owns it. Main thread only.
class TLumbraDataView : public TViewPanel {
    Q_OBJECT
    Q_PROPERTY(TDataSource* DataSource READ GetDataSource)
public:
    explicit TLumbraDataView(QWidget* parent);

    TDataSource* GetDataSource() const { return FDataSource; }
    TResultsPanel& Results() const { return *FResults; }
    TZentButton& RefreshButton() const { return *FRefreshButton; }

protected:
    QWidget* GetFirstInputControl() const override { return FResults->focusProxy(); }

private:
    void ApplyMetrics(QObject* sender);

    TDataSource* FDataSource = new TDataSource(this);
    QWidget* FTopPanel;
    TResultsPanel* FResults;
    TZentButton* FRefreshButton;
    TUxGuideNotify FMetrics;
};
