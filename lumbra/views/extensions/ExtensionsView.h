#pragma once

#include "lumbra/ui/controls/Containers.h"
#include "lumbra/ui/controls/UxGuide.h"
#include "lumbra/ui/controls/ViewPanel.h"
#include "platform/data/DataSource.h"

class TPopupMenu;
class TZentDBGrid;

/// The Extensions tab: the list of extensions, and below it the functions and collations of the selected one.
/// The height of the list is remembered between runs. Its tab owns it. Main thread only.
class TLumbraExtensionsView : public TViewPanel {
    Q_OBJECT
    Q_PROPERTY(TDataSource* ExtensionsDataSource READ GetExtensionsDataSource)
    Q_PROPERTY(TDataSource* FunctionsDataSource READ GetFunctionsDataSource)
    Q_PROPERTY(TDataSource* CollationsDataSource READ GetCollationsDataSource)
public:
    explicit TLumbraExtensionsView(QWidget* parent);

    TDataSource* GetExtensionsDataSource() const { return FExtensionsDataSource; }
    TDataSource* GetFunctionsDataSource() const { return FFunctionsDataSource; }
    TDataSource* GetCollationsDataSource() const { return FCollationsDataSource; }
    TPopupMenu& ExtensionPopupMenu() const { return *FExtensionPopupMenu; }

private:
    /// In a group box of its own.
    TZentDBGrid& AddGrid(const QString& caption, TDataSource& source, QWidget& parent);
    void RememberHeight();
    void ApplyMetrics(QObject* sender);

    TDataSource* FExtensionsDataSource = new TDataSource(this);
    TDataSource* FFunctionsDataSource = new TDataSource(this);
    TDataSource* FCollationsDataSource = new TDataSource(this);
    TPopupMenu* FExtensionPopupMenu;
    TZentSplitter* FHorzSplitter;
    TUxGuideNotify FMetrics;
};
