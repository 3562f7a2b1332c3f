#pragma once

#include "lumbra/binding/ViewModel.h"

/// What the about box and the splash screen say. Its form never becomes the main form.
/// Whoever creates it owns it. Main thread only.
class TLumbraHelpAboutViewModel : public TViewModel {
    Q_OBJECT
    PUBLISHED(QString, Version)
    Q_PROPERTY(TNotifyEvent OnExecute MEMBER OnExecute)
public:
    Q_INVOKABLE TLumbraHelpAboutViewModel();

    TNotifyEvent OnExecute;

    bool IsSplashScreen() const override { return true; }
    /// Shows the box, and returns when it has been closed.
    void Execute() { OnExecute(this); }
};
