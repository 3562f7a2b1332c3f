#pragma once

#include "lumbra/ui/forms/ViewForm.h"

#include <functional>

class TBarManager;
class TLookAndFeel;
class TZentPageControl;

struct TSampleDialog {
    QString Name;
    std::function<void()> Show;
};

/// One of each kind of dialog.
QList<TSampleDialog> SampleDialogs();

/// A main form with bars, tree and tabs that holds every control and every picture, to be looked at.
class TGalleryForm : public TViewForm {
public:
    explicit TGalleryForm(TLookAndFeel& look);

    TZentPageControl& Pages() const { return *FPages; }

private:
    void AddCommands(TBarManager& bars, TLookAndFeel& look);

    TZentPageControl* FPages;
};
