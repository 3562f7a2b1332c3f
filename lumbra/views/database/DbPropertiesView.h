#pragma once

#include "lumbra/ui/controls/UxGuide.h"
#include "lumbra/ui/controls/ViewPanel.h"
#include "platform/data/DataSource.h"

class QHBoxLayout;
class TZentButton;
class TZentDBGrid;
class TZentSplitter;

/// The visible half of the Database tab: the schemas above two lists of pragmas, and a bar of buttons.
/// It does no work on any database. Its tab owns it. Main thread only.
class TLumbraDbPropertiesView : public TViewPanel {
    Q_OBJECT
    Q_PROPERTY(TDataSource* DbDataSource MEMBER DbDataSource CONSTANT)
    Q_PROPERTY(TDataSource* DbPropertiesDataSource MEMBER DbPropertiesDataSource CONSTANT)
    Q_PROPERTY(TDataSource* LibPropertiesDataSource MEMBER LibPropertiesDataSource CONSTANT)
    Q_PROPERTY(int DbGridHeight READ GetDbGridHeight WRITE SetDbGridHeight)
    Q_PROPERTY(TNotifyEvent OnDbGridResize MEMBER OnDbGridResize)
    Q_PROPERTY(TNotifyEvent OnEditDbProperties MEMBER OnEditDbProperties)
    Q_PROPERTY(TNotifyEvent OnEditLibProperties MEMBER OnEditLibProperties)
public:
    explicit TLumbraDbPropertiesView(QWidget* parent);

    /// The user has moved the splitter.
    TNotifyEvent OnDbGridResize;
    /// By a double click or Enter.
    TNotifyEvent OnEditDbProperties, OnEditLibProperties;

    // The view owns them all.
    TDataSource* DbDataSource = new TDataSource(this);
    TDataSource* DbPropertiesDataSource = new TDataSource(this);
    TDataSource* LibPropertiesDataSource = new TDataSource(this);
    TZentButton *ApplyButton, *CancelButton, *RefreshButton, *IntegrityCheckButton, *VacuumButton, *ReindexButton;
    TZentButton *RepairButton, *BackupButton;

    /// Of the group of the schemas, which keeps it when the window is sized.
    int GetDbGridHeight() const { return FDbGridHeight; }
    void SetDbGridHeight(int value);

protected:
    void showEvent(QShowEvent* event) override;
    void resizeEvent(QResizeEvent* event) override;

private:
    TZentDBGrid& CreateGrid(QWidget& parent, const QString& caption, TDataSource* source, int stretchColumn);
    void CreatePragmaGrid(QWidget& parent, const QString& caption, TDataSource* source, const TNotifyEvent& onEdit);
    void CreateButtonBar();
    void WrapButtonBar();
    void ApplyMetrics(QObject* sender);

    TZentSplitter* FSplitter;
    /// Two rows of buttons, side by side where there is room.
    QHBoxLayout* FButtonBar = nullptr;
    int FDbGridHeight = 0;
    TUxGuideNotify FMetrics;
};
