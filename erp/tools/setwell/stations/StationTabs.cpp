#include "erp/tools/setwell/stations/StationTabs.h"

#include "erp/foundation/Paths.h"
#include "erp/tools/common/Dialogs.h"
#include "erp/tools/setwell/stations/ClosedFolders.h"
#include "platform/rtl/Format.h"
#include "platform/rtl/Guard.h"
#include "platform/system/SharedFiles.h"

#include <QBoxLayout>
#include <QCheckBox>
#include <QComboBox>
#include <QDesktopServices>
#include <QKeyEvent>
#include <QTabBar>
#include <QUrl>

namespace {

bool Always(const TModelEstacao&)
{
    return true;
}

bool IsOfTheErp(const TModelEstacao& estacao)
{
    return !IsEstacaoRepresentante(estacao);
}

bool IsHeadOffice(const TModelEstacao& estacao)
{
    return estacao.Filial == HeadOffice;
}

bool IsOutside(const TModelEstacao& estacao)
{
    return estacao.Plataforma >= PlataformaTerceiros;
}

QList<std::pair<QString, int>> PlatformChoices()
{
    QList<std::pair<QString, int>> choices;
    for (const QString& name : Plataformas())
        choices.append({name, int(choices.size())});
    return choices;
}

QList<std::pair<QString, int>> PartSizeChoices()
{
    QList<std::pair<QString, int>> choices;
    for (const int megabytes : {1, 2, 4, 8, 16, 32, 64})
        choices.append({QString::number(megabytes), megabytes});
    return choices;
}

/// The pages are how a station is read, also while they cannot be edited.
QPalette LegibleWhenDisabled(const QPalette& usual)
{
    QPalette legible;
    for (const QPalette::ColorRole role : {QPalette::WindowText, QPalette::Text, QPalette::ButtonText})
        legible.setColor(QPalette::Disabled, role, usual.color(QPalette::Active, role));
    return legible;
}

} // namespace

TStationTabs::TStationTabs(const TSettings& settings, TLogTorvale& log, QWidget* schedules, QWidget* timers,
                           std::function<bool(const TModelEstacao&)> checkConnection)
    : FSettings(settings), FLog(log), FCheckConnection(std::move(checkConnection))
{
    FFields.OnChanged = [this] { AjustarCampos(); };
    const auto onlyFlag = [this](const QString& caption, QString TModelEstacao::*member) {
        return Column({FFields.Flag(caption, member), TStretch()});
    };
    AddFieldsPage("Estação", Column({Identification(), Directories(), TStretch()}), Always);
    AddPage("Horários", schedules, IsOfTheErp);
    AddFieldsPage("Business", onlyFlag("Integrado com Torvale Business", &TModelEstacao::Business), IsOfTheErp);
    AddFieldsPage(
        "Representante",
        FlagWithPanel("Integrado com Torvale Representante", &TModelEstacao::Representante, RepresentativeOptions()),
        IsHeadOffice);
    AddFieldsPage("E-Commerce", onlyFlag("Integrado com Torvale E-Commerce", &TModelEstacao::Ecommerce), IsOfTheErp);
    AddFieldsPage("Integrador", Column({FinancialOptions(), TStretch()}), IsOfTheErp);
    AddFieldsPage("Deps", onlyFlag("Integrado com Deps Tecnologia", &TModelEstacao::DEPS), IsHeadOffice);
    AddPage("Temporizador", timers, Always);

    ConnectGuarded(this, &QTabWidget::currentChanged, this, [this](int index) {
        if (FState != TEditState::Browse && QStringList{"Representante", "Integrador"}.contains(tabText(index)))
            currentWidget()->findChild<QCheckBox*>()->setFocus();
    });
}

QWidget* TStationTabs::Identification()
{
    const auto isNew = [this](const TModelEstacao&) { return FState == TEditState::Insert; };
    // A branch may be typed after the box was ticked, and must then be able to clear it.
    const auto mayReportAddress = [](const TModelEstacao& estacao) {
        return IsOfTheErp(estacao) && (IsHeadOffice(estacao) || estacao.isTorvaleIP());
    };
    QComboBox* platform = FFields.Choice(&TModelEstacao::Plataforma, PlatformChoices());
    ConnectGuarded(platform, &QComboBox::activated, this, [this] { PlatformChosen(); });
    EnabledWhen(platform, IsOfTheErp);
    FContract = EnabledWhen(FFields.Contract(), isNew);
    QWidget* branch = EnabledWhen(FFields.Number(&TModelEstacao::Filial, 4, HeadOffice), isNew);
    QWidget* reserve = EnabledWhen(Bounded(&TModelEstacao::ReservaHD, 2, 5, 90, 10), HasOwnBackups);
    QWidget* partSize = EnabledWhen(FFields.Choice(&TModelEstacao::Divisao, PartSizeChoices()), HasOwnBackups);
    QWidget* retention = EnabledWhen(Bounded(&TModelEstacao::ExcluirApos, 3, 7, 999, 7), IsOfTheErp);
    QWidget* active = FFields.Flag("Ativo", &TModelEstacao::Situacao, "A", "I");
    QWidget* address = EnabledWhen(FFields.Flag("Torvale IP", &TModelEstacao::TorvaleIP), mayReportAddress);
    QWidget* port = FFields.Number(&TModelEstacao::Porta, 5, TFirebirdServer::DefaultPort);
    QWidget* group =
        Group("Identificação ", Table({{"Contrato", FContract, TStretch(), "Plataforma", platform, "", TStretch(),
                                        "Reservar HD", reserve, "%", TStretch(), active},
                                       {"Filial", branch, TStretch(), "Partes de", partSize, "MB", TStretch(),
                                        "Excluir após", retention, "dias", TStretch(), address},
                                       {"Porta", port}}));
    // Contract and branch name the station, and are typed one after the other.
    SetTabOrder({FContract, branch, port, platform, partSize, reserve, retention, active, address});
    return group;
}

QWidget* TStationTabs::Directories()
{
    TEditField* database = FFields.Text(&TModelEstacao::ArquivoFDB);
    database->setReadOnly(true);
    // Its path can be copied, but not typed.
    FAdjustments << [=, this] {
        QPalette closed;
        closed.setBrush(QPalette::Base, palette().window());
        database->setPalette(closed);
    };
    const auto browse = [this](const QString& name, TObjecao::TCampo campo, const TCondition& enabled) {
        return EnabledWhen(NewBrowseButton(name, [this, campo] { Choose(campo); }), enabled);
    };
    using enum TObjecao::TCampo;
    QWidget* chooseDatabase =
        browse("Escolher o banco", ArquivoBanco, [this](const TModelEstacao&) { return FState == TEditState::Insert; });
    for (QWidget* place : {chooseDatabase, static_cast<QWidget*>(database)})
        place->setToolTip("O banco de uma estação gravada só muda quando o arquivo antigo não abre mais.\n"
                          "Se ele foi copiado para outro lugar, pare os serviços e renomeie o antigo:\n"
                          "depois, F3 e F8 perguntam onde o banco está agora.");
    return Group("Diretórios ",
                 Table({{"Arquivo banco", database, chooseDatabase},
                        {"Diretório backup", EnabledWhen(FFields.Text(&TModelEstacao::DiretorioBKP), IsOfTheErp),
                         browse("Escolher o diretório de backup", DiretorioBackup, IsOfTheErp)},
                        {"Diretório terceiros", EnabledWhen(FFields.Text(&TModelEstacao::DiretorioNVM), IsOutside),
                         browse("Escolher o diretório de terceiros", DiretorioTerceiros, IsOutside)}}));
}

QWidget* TStationTabs::RepresentativeOptions()
{
    return Panel(Row({"Servidor", FFields.Text(&TModelEstacao::ServidorRepresentante)->WithWidth(30), "Porta",
                      FFields.Number(&TModelEstacao::PortaRepresentante, 5, 0),
                      NewButton("Verifica", [this] { OpenRepresentativeServer(); }), TStretch()}));
}

QWidget* TStationTabs::FinancialOptions()
{
    QWidget* limit = Panel(
        Row({"Limite de transmissão por vez", FFields.Number(&TModelEstacao::IntegradorMalote, 5, 0), TStretch()}));
    return Group("Financeiro ", FlagWithPanel("Sincronismo de cheques, receber, pagar, categorias e colaboradores",
                                              &TModelEstacao::ChequeReceber, limit));
}

TEditField* TStationTabs::Bounded(int TModelEstacao::*member, int digits, int lowest, int highest, int replacement)
{
    TEditField* field = FFields.Number(member, digits, 0);
    field->OnExit = [=] {
        if (const int value = field->text().toInt(); value >= lowest && value <= highest)
            return QString();
        field->setText(QString::number(replacement));
        return Format("Informar um valor entre %d e %d, favor verificar!", lowest, highest);
    };
    return field;
}

void TStationTabs::AddFieldsPage(const QString& title, QLayout* content, const TCondition& isShown)
{
    QWidget* page = Page(content);
    FAdjustments << [=, this] {
        page->setEnabled(FState != TEditState::Browse);
        page->setPalette(FState == TEditState::Browse ? LegibleWhenDisabled(palette()) : QPalette());
    };
    AddPage(title, page, isShown);
}

void TStationTabs::AddPage(const QString& title, QWidget* page, const TCondition& isShown)
{
    const int index = addTab(page, title);
    FAdjustments << [=, this] {
        if (isTabVisible(index) != isShown(Get()))
            setTabVisible(index, isShown(Get()));
    };
}

QWidget* TStationTabs::EnabledWhen(QWidget* control, const TCondition& condition)
{
    FAdjustments << [=, this] { control->setEnabled(condition(Get())); };
    return control;
}

QLayout* TStationTabs::FlagWithPanel(const QString& caption, QString TModelEstacao::*member, QWidget* panel)
{
    QCheckBox* box = FFields.Flag(caption, member);
    FAdjustments << [=] { panel->setVisible(box->isChecked()); };
    ConnectGuarded(box, &QCheckBox::clicked, panel, [panel](bool ticked) {
        if (ticked)
            panel->findChild<QLineEdit*>()->setFocus();
    });
    return Column({box, panel, TStretch()});
}

void TStationTabs::Show(const TModelEstacao& estacao, TEditState state)
{
    FState = state;
    FFields.Show(estacao);
    AjustarCampos();
}

void TStationTabs::AjustarCampos()
{
    for (const THandler& adjust : std::as_const(FAdjustments))
        adjust();
}

void TStationTabs::changeEvent(QEvent* event)
{
    QTabWidget::changeEvent(event);
    if (event->type() == QEvent::PaletteChange)
        Guard([this] { AjustarCampos(); });
}

// Qt would turn the page at Ctrl+Tab even while the tab bar is off, and no click could turn it back.
void TStationTabs::keyPressEvent(QKeyEvent* event)
{
    if (tabBar()->isEnabled())
        QTabWidget::keyPressEvent(event);
    else
        event->ignore();
}

void TStationTabs::GoToFirstPage()
{
    setCurrentIndex(0);
    // In a field of a stored station, a key that was meant for the list of stations would change it.
    if (FState != TEditState::Browse)
        (FState == TEditState::Insert ? FContract : tabBar())->setFocus(Qt::TabFocusReason);
}

void TStationTabs::Change(const std::function<void(TModelEstacao&)>& change)
{
    TModelEstacao estacao = Get();
    change(estacao);
    Show(estacao, FState);
}

void TStationTabs::PlatformChosen()
{
    Change([](TModelEstacao& estacao) { (IsOutside(estacao) ? estacao.DiretorioBKP : estacao.DiretorioNVM).clear(); });
}

void TStationTabs::Choose(TObjecao::TCampo campo)
{
    if (campo == TObjecao::TCampo::ArquivoBanco)
        ChooseDatabase();
    else if (campo == TObjecao::TCampo::DiretorioBackup)
        ChooseBackupFolder();
    else if (campo == TObjecao::TCampo::DiretorioTerceiros)
        ChooseOutsideFolder();
}

void TStationTabs::ChooseDatabase()
{
    const std::optional<QString> file = ChooseFile(FirebirdDatabaseFile);
    if (!file)
        return;
    Change([&](TModelEstacao& estacao) {
        estacao.ArquivoFDB = *file;
        // A database that was moved keeps its backups where they are.
        if (FState == TEditState::Insert)
            estacao.DiretorioBKP.clear();
    });
    if (!FCheckConnection(Get()))
        return;
    Change([this](TModelEstacao& estacao) {
        if (TemBancoRepresentante(estacao))
            estacao.DiretorioBKP = FSettings.GetHome() + QString::number(estacao.Filial);
        if (TemBancoRepresentante(estacao) || estacao.Filial > HeadOffice)
            estacao.TorvaleIP = "N";
    });
}

std::optional<QString> TStationTabs::FolderForServices(const QString& folder, const QString& placeInHome) const
{
    const QString closed = Get().isSituacaoAtiva() ? FolderClosedToServices(folder, FSettings.GetHome()) : QString();
    if (closed.isEmpty())
        return folder;
    const QString open = Format("%s%s/%s/%d", FSettings.GetHome(), placeInHome, Get().Contrato, Get().Filial);
    const QString message = Format("A pasta %s está fechada para os serviços que fazem os backups.", closed);
    FLog.Registra(message);
    return Confirm(Format("%s\rDeseja usar a pasta %s?", message, open)) ? std::optional(open) : std::nullopt;
}

void TStationTabs::ChooseBackupFolder()
{
    const std::optional<QString> chosen = ChooseFolder();
    if (!chosen)
        return;
    if (const std::optional<QString> folder = FolderForServices(JoinPath(*chosen, QString::number(Get().Filial))))
        Change([&](TModelEstacao& estacao) {
            estacao.DiretorioBKP = *folder;
            if (estacao.isSituacaoAtiva())
                CreateSharedFolder(estacao.diretorioFragmento(), FSettings.GetHome());
        });
}

void TStationTabs::ChooseOutsideFolder()
{
    const std::optional<QString> chosen = ChooseFolder();
    if (!chosen)
        return;
    if (const std::optional<QString> folder = FolderForServices(*chosen, "terceiros"))
        Change([&](TModelEstacao& estacao) {
            estacao.DiretorioNVM = *folder;
            CreateSharedFolder(*folder, FSettings.GetHome());
        });
}

void TStationTabs::OpenRepresentativeServer()
{
    const QString address = Format("http://%s:%d/datasnap/rest/tservermethods1/torvale", Get().ServidorRepresentante,
                                   Get().PortaRepresentante);
    if (QDesktopServices::openUrl(QUrl(address)))
        return;
    const QString message = "Não foi possível abrir " + address;
    FLog.Registra(message);
    Inform(message);
}
