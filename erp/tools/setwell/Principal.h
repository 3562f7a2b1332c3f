#pragma once

#include "erp/tools/common/ListGrid.h"
#include "erp/tools/common/ToolForm.h"
#include "erp/tools/common/ToolHome.h"
#include "erp/tools/common/ToolMain.h"
#include "erp/tools/setwell/stations/StationTabs.h"

class TEditButtons;
class TSchedulePage;
class TTimerPage;
enum class TBackupAccount;

/// The main window of setwell: all stations in a grid, the current one on the tabs below, and the menu of tools for
/// their backups. Raises when the configuration database cannot be opened.
class TFrmPrincipal : public TToolForm {
public:
    TFrmPrincipal(const TSettings& settings, const TToolVersion& version);

protected:
    void DoShow() override;
    bool CloseQuery() override;

private:
    QWidget* NewMenuBar();
    void PressKey(Qt::Key key);
    void FinishStart();
    /// Asks the central service for it. True when programs have come that were not known; a failure is in the log.
    bool ReadProgramList();

    /// Reads all stations again and goes to that one; false when it is gone.
    bool Reload(const std::optional<TChaveEstacao>& chave = {});
    /// The current station as it is stored now. Empty, after a message, when another program has deleted it.
    std::optional<TModelEstacao> ReadCurrentAgain();
    void ShowCurrent();
    void BeginEditing(const TModelEstacao& estacao, const std::optional<TModelEstacao>& gravada);
    void EndEditing(const std::optional<TChaveEstacao>& chave);
    void UpdateControls();

    void Incluir();
    void Alterar();
    void AlternarAtivo();
    void Gravar();
    /// Whether the user wants to say where the database of a stored station is now, since it cannot be opened.
    bool WasDatabaseMoved(const TModelEstacao& estacao);
    /// False when the user wants to keep the scheduled backups that the station's new platform doesn't make.
    bool AceitarPlataforma(const TModelEstacao& estacao);
    /// The station may get the folder that the user takes in place of one that is closed to the services. False when he
    /// has to choose another.
    bool AceitarDiretorioBackup(TModelEstacao& estacao);
    void Excluir();
    void Cancelar();
    /// The question also says which changes are stored already, and stay.
    bool ConfirmCancelling(QString question) const;
    /// False, after the service's own message, when it refuses.
    bool CallCentral(const std::function<void(TRegistroCentral&)>& call);
    void TestConnection(const TModelEstacao& estacao);
    /// False, after a message, when the station's database cannot be opened.
    bool CheckConnection(const TModelEstacao& estacao);
    void Refuse(const QString& message);

    void RestaurarBanco();
    void DownloadBanco(TBackupAccount account);

    TToolHome FHome;
    const QString FVersao;
    TEditState FState = TEditState::Browse;
    /// The station that is being edited, as it is stored; empty for a new one.
    std::optional<TModelEstacao> FGravada;
    /// As the editor showed it first.
    TModelEstacao FInicial;
    TListGrid<TModelEstacao>* FGrid;
    TSchedulePage* FSchedules;
    TTimerPage* FTimers;
    TStationTabs* FTabs;
    TEditButtons* FButtons;
};
