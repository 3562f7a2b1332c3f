#pragma once

#include "erp/tools/common/ToolHome.h"
#include "erp/tools/setwell/stations/RowsPage.h"

class QLabel;

/// The tab "Temporizador": the intervals of all programs, which read them when they start.
class TTimerPage : public TRowsPage {
public:
    explicit TTimerPage(TToolHome& home);

private:
    void Alterar();
    void GravarTempo();

    TToolHome& FHome;
    TListGrid<TModelTemporizador>* FGrid;
    QLabel* FCaption;
    TEditField* FSeconds = new TEditField;
};
