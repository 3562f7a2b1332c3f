#pragma once

#include "erp/tools/common/ListGrid.h"
#include "erp/tools/common/ToolMain.h"
#include "erp/tools/overseer/Programs.h"
#include "platform/ui/Form.h"

#include <QSystemTrayIcon>

/// The main window of overseer: which programs run, a double click to start or stop one, and their logs. Where the
/// desktop has a tray, the window rests there when it is minimized or closed. Raises when the configuration database
/// cannot be opened.
class TFrmPrincipal : public TForm {
public:
    /// `hasTray` is asked each time: a desktop's tray may start later than this program.
    TFrmPrincipal(const TSettings& settings, const TToolVersion& version,
                  std::function<bool()> hasTray = QSystemTrayIcon::isSystemTrayAvailable);

protected:
    bool CloseQuery() override;
    void changeEvent(QEvent* event) override;

private:
    void SetUpTray();
    void ShowTrayIcon();
    void GoToTray();
    void ComeBack();

    void AtualizarGrade();
    void TimerTimer();
    void CellDoubleClicked(int column);
    void ShowLog();

    TToolHome FHome;
    TPrograms FPrograms{FHome};
    const std::function<bool()> FHasTray;
    TListGrid<TProgramState>* FGrid;
    QSystemTrayIcon* FTray;
    QString FLastTickFailure;
    bool FLeaving = false;
};
