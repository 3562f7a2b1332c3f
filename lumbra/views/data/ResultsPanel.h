#pragma once

#include "lumbra/core/threads/Async.h"
#include "lumbra/ui/settings/SettingsInterfaces.h"
#include "platform/data/DataSource.h"
#include "platform/ui/Control.h"

#include <QWidget>

class QStackedLayout;
class TSQLiteDBGrid;
class TZentDBNavigator;
class TZentRichEdit;

/// The rows of a Data or SQL tab, in the grid or as plain text. The text follows the rows while it can be seen, and
/// never moves the cursor. Its parent owns it, and the main window's popup menus exist by then. Main thread only.
class TResultsPanel : public TControl<QWidget> {
    Q_OBJECT
    PUBLISHED_CONTROL
    Q_PROPERTY(SettingTypes::TShowResults ShowResults READ GetShowResults WRITE SetShowResults)
    Q_PROPERTY(int MaxTextSize READ GetMaxTextSize WRITE SetMaxTextSize)
    Q_PROPERTY(bool Shown READ GetShown)
    Q_PROPERTY(TNotifyEvent OnShownChange MEMBER OnShownChange)
public:
    TResultsPanel(TDataSource& dataSource, QWidget* parent);
    ~TResultsPanel() override;

    TSQLiteDBGrid& Grid() const { return *FGrid; }
    TZentRichEdit& TextResults() const { return *FTextResults; }
    /// For the view to place.
    TZentDBNavigator* CreateNavigator(QWidget* parent);
    /// Hides the control whenever the text takes the grid's place.
    void ShowWithGrid(QWidget& control);

    TShowResults GetShowResults() const;
    void SetShowResults(TShowResults value);
    /// In MiB.
    int GetMaxTextSize() const { return FMaxTextSize; }
    void SetMaxTextSize(int value);

    TNotifyEvent OnShownChange;
    /// False behind another tab.
    bool GetShown() const { return FShown; }

protected:
    void showEvent(QShowEvent* event) override;
    void hideEvent(QHideEvent* event) override;

private:
    class TLink;

    void NavigatorButtonClick(QObject* sender, int button, bool& act);
    bool PrepareButton(int button, TDataSet& rows);
    void RefreshRows(TDataSet& rows);
    void RowsChanged();
    void UpdateText();
    void SetShown(bool value);

    QStackedLayout* FPages;
    TSQLiteDBGrid* FGrid;
    TZentRichEdit* FTextResults;
    QPointer<QWidget> FGridCompanion;
    int FMaxTextSize = 1;
    bool FTextOutdated = true;
    bool FShown = false;
    std::unique_ptr<IAsync> FAsync = CreateAsync();
    std::unique_ptr<TLink> FLink;
};
