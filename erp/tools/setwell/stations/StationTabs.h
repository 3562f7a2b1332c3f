#pragma once

#include "erp/tools/setwell/stations/StationFields.h"
#include "erp/tools/setwell/stations/StationRules.h"

#include <QTabWidget>

enum class TEditState { Browse, Edit, Insert };

/// The tabs on which one station is shown and edited. It holds the station as the user has changed it, and switches
/// fields and tabs by the kind of station; it stores nothing. The main window owns it.
class TStationTabs : public QTabWidget {
public:
    /// It takes the two pages over. `checkConnection` tells the user when the station's database cannot be opened, and
    /// answers false.
    TStationTabs(const TSettings& settings, TLogTorvale& log, QWidget* schedules, QWidget* timers,
                 std::function<bool(const TModelEstacao&)> checkConnection);

    const TModelEstacao& Get() const { return FFields.Get(); }
    void Show(const TModelEstacao& estacao, TEditState state);
    /// Makes "Estação" the active tab. While a station is being edited, a new one gets the cursor, and else the tab.
    void GoToFirstPage();
    /// Opens the dialog for that path.
    void Choose(TObjecao::TCampo campo);
    /// That folder if the services can work in it, or else one in their home, if the user takes that. Empty when he
    /// doesn't. An inactive station may have any folder.
    std::optional<QString> FolderForServices(const QString& folder, const QString& placeInHome = "backups") const;

protected:
    void changeEvent(QEvent* event) override;
    void keyPressEvent(QKeyEvent* event) override;

private:
    using TCondition = std::function<bool(const TModelEstacao&)>;

    QWidget* Identification();
    QWidget* Directories();
    QWidget* RepresentativeOptions();
    QWidget* FinancialOptions();
    TEditField* Bounded(int TModelEstacao::*member, int digits, int lowest, int highest, int replacement);
    /// A page whose fields can be changed only while the station is being edited.
    void AddFieldsPage(const QString& title, QLayout* content, const TCondition& isShown);
    void AddPage(const QString& title, QWidget* page, const TCondition& isShown);
    QWidget* EnabledWhen(QWidget* control, const TCondition& condition);
    /// A check box, and below it a panel that shows while it is ticked.
    QLayout* FlagWithPanel(const QString& caption, QString TModelEstacao::*member, QWidget* panel);

    void AjustarCampos();
    void Change(const std::function<void(TModelEstacao&)>& change);
    void PlatformChosen();
    void ChooseDatabase();
    void ChooseBackupFolder();
    void ChooseOutsideFolder();
    void OpenRepresentativeServer();

    const TSettings& FSettings;
    TLogTorvale& FLog;
    const std::function<bool(const TModelEstacao&)> FCheckConnection;
    TStationFields FFields;
    TEditState FState = TEditState::Browse;
    /// Each sets one control or tab as the station and the state demand.
    QList<THandler> FAdjustments;
    QWidget* FContract = nullptr;
};
