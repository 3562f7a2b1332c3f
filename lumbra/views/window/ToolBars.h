#pragma once

#include "lumbra/core/objects/NotifyProperty.h"
#include "lumbra/core/threads/Async.h"

class TBarManager;
class TLookAndFeel;
class TLumbraSettings;
class TToolBar;
class TZentComboBox;

/// Keeps the tool bars of the main window in step with the settings: which of them show, and the choice of the
/// look at their end. A bar shows unless the user has hidden it, or all bars, or it has nothing to offer.
/// All three arguments outlive it. Main thread only.
class TToolBars : public TNotifyPropertyChanged {
    Q_OBJECT
    PUBLISHED(bool, ShowToolbar)
    PUBLISHED(QString, LookAndFeel)
public:
    /// Takes the bars that exist by now.
    TToolBars(TBarManager& bars, TLumbraSettings& settings, TLookAndFeel& look);

private:
    void CreateLookAndFeelCombo(TToolBar& bar);
    void Changed(QObject* sender, const QString& propertyName);
    void SetHidden(const TToolBar& bar, bool hidden);
    void UpdateVisibility();
    void ApplyLookAndFeel();

    TLumbraSettings& FSettings;
    TLookAndFeel& FLook;
    QList<TToolBar*> FBars;
    TZentComboBox* FCombo = nullptr;
    std::unique_ptr<IAsync> FAsync = CreateAsync();
};
