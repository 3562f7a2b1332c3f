#include "erp/tools/setwell/Principal.h"

#include "erp/foundation/Geral.h"
#include "erp/foundation/Paths.h"
#include "erp/foundation/Sistema.h"
#include "erp/tools/common/Dialogs.h"
#include "erp/tools/setwell/backups/ListaBackup.h"
#include "erp/tools/setwell/backups/ListaBackupMongo.h"
#include "erp/tools/setwell/backups/RestauraBackup.h"
#include "erp/tools/setwell/stations/SchedulePage.h"
#include "erp/tools/setwell/stations/TimerPage.h"
#include "platform/firebird/Connection.h"
#include "platform/rtl/Format.h"
#include "platform/rtl/Guard.h"

#include <QFile>
#include <QMenuBar>
#include <QTabBar>

namespace {

using TStationColumn = TListGrid<TModelEstacao>::TColumn;

QString ContratoExibido(const TModelEstacao& estacao)
{
    return estacao.Contrato.left(4) + '/' + estacao.Contrato.mid(4);
}

QString NomePlataforma(int plataforma)
{
    return Plataformas().value(plataforma, Plataformas().last());
}

TStationColumn SwitchColumn(const QString& caption, QString TModelEstacao::*member)
{
    return {{caption}, [member](const TModelEstacao& row) { return TCell{row.*member == "S" ? "Sim" : "Não"}; }};
}

TStationColumn NumberColumn(const QString& caption, int TModelEstacao::*member)
{
    return {{.Caption = caption, .Alignment = Qt::AlignRight},
            [member](const TModelEstacao& row) { return TCell{QString::number(row.*member)}; }};
}

QList<TStationColumn> StationColumns()
{
    return {{{"Contrato"}, [](const auto& row) { return TCell{ContratoExibido(row)}; }},
            NumberColumn("Filial", &TModelEstacao::Filial),
            {{"Plataforma"}, [](const auto& row) { return TCell{NomePlataforma(row.Plataforma)}; }},
            {{"Ativo"}, [](const auto& row) { return YesNoPicture(row.isSituacaoAtiva()); }},
            NumberColumn("Divisão", &TModelEstacao::Divisao),
            {{.Caption = "Arquivo banco", .Stretches = true}, [](const auto& row) { return TCell{row.ArquivoFDB}; }},
            SwitchColumn("Business", &TModelEstacao::Business),
            SwitchColumn("Representante", &TModelEstacao::Representante),
            SwitchColumn("Ecommerce", &TModelEstacao::Ecommerce),
            SwitchColumn("Financeiro", &TModelEstacao::ChequeReceber),
            SwitchColumn("Integrador", &TModelEstacao::WebServiceLantix),
            SwitchColumn("Deps", &TModelEstacao::DEPS)};
}

QString Descricao(const TModelEstacao& estacao)
{
    return Format("%s, filial %d, plataforma %s", ContratoExibido(estacao), estacao.Filial,
                  NomePlataforma(estacao.Plataforma));
}

QString JaCadastrada(const TModelEstacao& estacao)
{
    return Format("A estação %s já está cadastrada, favor verificar!", Descricao(estacao));
}

bool HasMarker(const QString& folder, const QString& name)
{
    return FindFileIgnoringCase(folder + name).has_value();
}

} // namespace

TFrmPrincipal::TFrmPrincipal(const TSettings& settings, const TToolVersion& version)
    : TToolForm(Format("Setwell Versão: %s revisão: %s", version.Versao, version.Revisao), nullptr),
      FHome(settings, TEnumSistema::Setwell), FVersao(version.Versao),
      FGrid(new TListGrid<TModelEstacao>(StationColumns())), FSchedules(new TSchedulePage(FHome)),
      FTimers(new TTimerPage(FHome)),
      FTabs(new TStationTabs(FHome.Settings, FHome.Log, FSchedules, FTimers,
                             [this](const TModelEstacao& estacao) { return CheckConnection(estacao); })),
      FButtons(new TEditButtons(QBoxLayout::LeftToRight, {.Insert = [this] { Incluir(); },
                                                          .Edit = [this] { Alterar(); },
                                                          .Delete = [this] { Excluir(); },
                                                          .Save = [this] { Gravar(); },
                                                          .Cancel = [this] { Cancelar(); }}))
{
    FHome.Log.Registra(settings.GetHome());
    FHome.Log.Attempt([&] { TSettings(settings).ProtectSecrets(); }, "Não foi possível proteger as senhas --> ");

    QBoxLayout* gridAndTabs = Column({FGrid, FTabs});
    gridAndTabs->setStretchFactor(FGrid, 1);
    QWidget* stations = Panel(gridAndTabs);
    QWidget* menu = NewMenuBar();
    setLayout(Column({stations, Row({FButtons, ProgressBar()})}));
    layout()->setMenuBar(menu);
    SwitchOffWhileBusy({menu, stations, FButtons});
    resize(1000, 640);

    for (const Qt::Key key : {Qt::Key_F2, Qt::Key_F3, Qt::Key_F4, Qt::Key_F8})
        AddShortcut(key, [this, key] { PressKey(key); });
    FGrid->OnCurrentChanged = [this] { ShowCurrent(); };
    FGrid->OnDoubleClick = [this](int) { Later([this] { AlternarAtivo(); }); };
    FSchedules->OnStateChanged = FTimers->OnStateChanged = [this] { UpdateControls(); };
    ConnectGuarded(FTabs, &QTabWidget::currentChanged, this, [this] { FSchedules->AtualizarHorarios(FTabs->Get()); });
    Reload();
}

QWidget* TFrmPrincipal::NewMenuBar()
{
    auto* bar = new QMenuBar;
    QMenu& menu = *bar->addMenu("&Ferramentas");
    AddCommand(menu, "Restaurar banco", [this] { RestaurarBanco(); });
    menu.addSeparator();
    if (HasMarker(FHome.Settings.GetHome(), "acessowebservice.dsm")) {
        AddCommand(menu, "Download banco", [this] { DownloadBanco(TBackupAccount::HQBird); });
        AddCommand(menu, "Download novo", [this] { DownloadBanco(TBackupAccount::OfTheContract); });
    }
    if (HasMarker(TSistema::GetInstance().GetPathGeral(), "DownloadBackupMongoDB.dsm"))
        AddCommand(menu, "Mongo DB", [this] { TFrmListaBackupMongo(FHome.Settings, this).ShowModal(); });
    menu.addSeparator();
    AddCommand(menu, "Sair", [this] { Close(); });
    return bar;
}

void TFrmPrincipal::PressKey(Qt::Key key)
{
    for (TEditButtons* buttons : {FButtons, &FSchedules->Buttons(), &FTimers->Buttons()}) {
        if (buttons->Press(key))
            return;
    }
}

void TFrmPrincipal::DoShow()
{
    FGrid->setFocus();
    Later([this] { FinishStart(); });
}

bool TFrmPrincipal::CloseQuery()
{
    const bool hasChanges =
        FSchedules->IsEditing() || FTimers->IsEditing() || (FState != TEditState::Browse && FTabs->Get() != FInicial);
    return TToolForm::CloseQuery() && (!hasChanges || ConfirmCancelling("Deseja cancelar as alterações e sair?"));
}

void TFrmPrincipal::FinishStart()
{
    if (ReadProgramList())
        FHome.Check(AtualizarMonitoramento(FHome.DM));
    FHome.Check(FHome.DM.Servicos.atualizarVersaoServico(TEnumSistema::Setwell, FVersao));
    FHome.Log.Registra(GetCaption());
    IniciarServico(TEnumSistema::Watchpost, FHome.DM.Servicos, *CreateServiceManager(FHome.Settings));
}

bool TFrmPrincipal::ReadProgramList()
{
    const qsizetype known = FHome.DM.Servicos.listagemVezovuvo().size();
    const auto read = [this] {
        const TFrmDM dm(FHome.Settings, [this](const QString& message) { FHome.Log.Registra(message); });
        const auto webService = GetservicowebSoap(FHome.Settings, Cancellable({.Timeout = ShortWebServiceTimeout}));
        TListagemSistemas listagem(*webService, FHome.Settings);
        // A list that was not stored is in the log, and the one of the last start serves.
        std::ignore = dm.Servicos.buscarVezovuvoAzure(listagem);
    };
    FHome.Log.Attempt([&] { RunOnWorker(read); });
    return FHome.DM.Servicos.listagemVezovuvo().size() > known;
}

bool TFrmPrincipal::Reload(const std::optional<TChaveEstacao>& chave)
{
    QList<TModelEstacao> estacoes = FHome.DM.Estacoes.listagem();
    std::ranges::sort(estacoes, std::less(), &TModelEstacao::Chave);
    FGrid->SetRows(estacoes);
    return FGrid->GoTo([&](const TModelEstacao& row) { return row.Chave() == chave; });
}

std::optional<TModelEstacao> TFrmPrincipal::ReadCurrentAgain()
{
    if (Reload(FGrid->Current().value().Chave()))
        return FGrid->Current();
    Inform("A estação foi excluída por outro programa.");
    return std::nullopt;
}

void TFrmPrincipal::ShowCurrent()
{
    if (FState != TEditState::Browse)
        return;
    FTabs->Show(FGrid->Current().value_or(TModelEstacao()), FState);
    FSchedules->AtualizarHorarios(FTabs->Get());
    UpdateControls();
}

void TFrmPrincipal::BeginEditing(const TModelEstacao& estacao, const std::optional<TModelEstacao>& gravada)
{
    FGravada = gravada;
    FInicial = estacao;
    FState = gravada ? TEditState::Edit : TEditState::Insert;
    FTabs->Show(estacao, FState);
    UpdateControls();
    FTabs->GoToFirstPage();
}

void TFrmPrincipal::EndEditing(const std::optional<TChaveEstacao>& chave)
{
    FState = TEditState::Browse;
    Reload(chave);
    FTabs->GoToFirstPage();
    FGrid->setFocus();
}

void TFrmPrincipal::UpdateControls()
{
    const bool editing = FState != TEditState::Browse;
    const bool editingRow = FSchedules->IsEditing() || FTimers->IsEditing();
    const bool hasStation = FGrid->Current().has_value();
    FGrid->setEnabled(!editing);
    FTabs->setVisible(editing || hasStation);
    FTabs->tabBar()->setEnabled(!editingRow);
    FButtons->Allow(
        {.Insert = !editing, .EditAndDelete = !editing && hasStation, .SaveAndCancel = editing && !editingRow});
    FSchedules->Allow(editing, FState == TEditState::Edit);
    FTimers->Allow(editing, /*adding=*/false);
}

void TFrmPrincipal::Incluir()
{
    BeginEditing(NovaEstacao(FHome.Settings), std::nullopt);
}

void TFrmPrincipal::Alterar()
{
    const std::optional<TModelEstacao> gravada = ReadCurrentAgain();
    if (!gravada)
        return;
    TModelEstacao estacao = *gravada;
    if (estacao.Filial != HeadOffice)
        estacao.TorvaleIP = "N";
    BeginEditing(estacao, gravada);
}

void TFrmPrincipal::AlternarAtivo()
{
    // The user asks for the opposite of what the grid shows, even if that is stored already.
    const TModelEstacao shown = FGrid->Current().value();
    const bool shownActive = shown.isSituacaoAtiva();
    if (shownActive && !Confirm(Format("Deseja desativar a estação %s?\rEla deixará de ter backups, e nenhum serviço "
                                       "trabalhará para ela.",
                                       Descricao(shown))))
        return;
    const std::optional<TModelEstacao> gravada = ReadCurrentAgain();
    if (!gravada)
        return;
    TModelEstacao estacao = *gravada;
    estacao.Situacao = shownActive ? "I" : "A";
    BeginEditing(estacao, gravada);
    Gravar();
}

void TFrmPrincipal::Gravar()
{
    FTabs->setCurrentIndex(0);
    TModelEstacao estacao = FTabs->Get();
    if (const std::optional<TObjecao> objecao = VerificarEstacao(estacao, FGravada)) {
        Refuse(objecao->Mensagem);
        return FTabs->Choose(objecao->Falta);
    }
    const bool newKey = !FGravada || FGravada->Chave() != estacao.Chave();
    if (newKey && FHome.DM.Estacoes.totalRegistroPorID(estacao.Chave()) > 0)
        return Refuse(JaCadastrada(estacao));
    if (!AceitarPlataforma(estacao))
        return;
    if (WasDatabaseMoved(estacao))
        return FTabs->Choose(TObjecao::TCampo::ArquivoBanco);
    if (!AceitarDiretorioBackup(estacao))
        return;
    try {
        CriarDiretorioBackup(estacao, FHome.Settings);
        if (CallCentral([&](TRegistroCentral& central) { estacao = central.Registrar(estacao); })) {
            FHome.Check(GravarEstacao(FHome.DM, estacao, FGravada));
            EndEditing(estacao.Chave());
        }
    } catch (const EAbort&) {
        throw;
    } catch (const Exception& failure) {
        return Refuse(failure.Message().contains("UNIQUE constraint failed") ? JaCadastrada(estacao)
                                                                             : "Erro: " + failure.Message());
    }
    // The first start may have been without the central service.
    if (FHome.DM.Servicos.listagemVezovuvo().isEmpty())
        ReadProgramList();
    FHome.Check(AtualizarMonitoramento(FHome.DM));
    const bool isNewOnPlatform = newKey && FState == TEditState::Browse;
    if (isNewOnPlatform && estacao.isPlataformaGeraFBKeZIP() && !IsEstacaoRepresentante(estacao) &&
        FHome.DM.Horarios.listagem(estacao).isEmpty())
        Inform("A estação foi gravada, mas ainda não tem horário, e sem ele nenhum backup é feito.\r"
               "Para incluir um horário: F3-Altera, aba Horários, F2-Inclui.");
    // Only the services' logs would tell of a mistyped port. One that stays may belong to a server that is down.
    if (FState == TEditState::Browse && estacao.Porta != FInicial.Porta)
        CheckConnection(estacao);
}

bool TFrmPrincipal::WasDatabaseMoved(const TModelEstacao& estacao)
{
    if (!FGravada || !estacao.isSituacaoAtiva() || QFile::exists(estacao.ArquivoFDB))
        return false;
    try {
        // It may lie where only its server can look.
        TestConnection(estacao);
        return false;
    } catch (const EFirebirdError& failure) {
        const QString message =
            Format("Não foi possível abrir o banco da estação, %s:\r%s", estacao.ArquivoFDB, failure.Message());
        FHome.Log.Registra(message);
        return Confirm(message + "\r\rSe ele foi movido, deseja indicar onde está agora?\r"
                                 "Os horários da estação continuam. Depois, grave outra vez com F8.");
    }
}

bool TFrmPrincipal::AceitarPlataforma(const TModelEstacao& estacao)
{
    const bool losesBackups = FGravada && FGravada->isPlataformaGeraFBKeZIP() && !estacao.isPlataformaGeraFBKeZIP() &&
                              estacao.isSituacaoAtiva() && !FHome.DM.Horarios.listagem(estacao).isEmpty();
    return !losesBackups || Confirm(Format("Na plataforma %s, a estação deixará de ter os backups dos seus horários.\r"
                                           "Deseja gravar assim mesmo?",
                                           NomePlataforma(estacao.Plataforma)));
}

bool TFrmPrincipal::AceitarDiretorioBackup(TModelEstacao& estacao)
{
    if (IsEstacaoRepresentante(estacao))
        return true;
    if (estacao.isPlataformaGeraFBKeZIP()) {
        const std::optional<QString> folder = FTabs->FolderForServices(estacao.DiretorioBKP);
        if (!folder)
            return false;
        estacao.DiretorioBKP = *folder;
    }
    const bool isStored = FGravada && FGravada->DiretorioBKP == estacao.DiretorioBKP;
    const std::optional<TModelEstacao> outra = isStored ? std::nullopt : OutraNoDiretorioBackup(FHome.DM, estacao);
    if (outra)
        Refuse(Format("O diretório de backup já é o da estação %s, favor escolher outro!", Descricao(*outra)));
    return !outra;
}

void TFrmPrincipal::Excluir()
{
    FTabs->GoToFirstPage();
    if (!Confirm(Format("Confirma a Exclusão?\rA estação %s será excluída com todos os seus horários.",
                        Descricao(FGrid->Current().value()))))
        return;
    const std::optional<TModelEstacao> estacao = ReadCurrentAgain();
    if (estacao && CallCentral([&](TRegistroCentral& central) { central.Remover(*estacao); })) {
        FHome.Check(ExcluirEstacao(FHome.DM, estacao->Chave()));
        EndEditing(std::nullopt);
    }
    FHome.Check(AtualizarMonitoramento(FHome.DM));
    FHome.Log.Registra("BtnExcluiClick();");
}

void TFrmPrincipal::Cancelar()
{
    if (ConfirmCancelling("Deseja cancelar?"))
        EndEditing(FGravada ? std::optional(FGravada->Chave()) : std::nullopt);
}

bool TFrmPrincipal::ConfirmCancelling(QString question) const
{
    QStringList stored;
    if (FSchedules->HasStored())
        stored << "horários";
    if (FTimers->HasStored())
        stored << "temporizadores";
    if (!stored.isEmpty())
        question += Format("\rAs alterações nos %s já foram gravadas e não serão desfeitas.", stored.join(" e nos "));
    return Confirm(question);
}

bool TFrmPrincipal::CallCentral(const std::function<void(TRegistroCentral&)>& call)
{
    try {
        RunOnWorker([&] {
            TRegistroCentral central(FHome.Settings, Cancellable(TWebServiceSettings().Transfer), FHome.Log);
            call(central);
        });
        return true;
    } catch (const ERegistroRecusado& refusal) {
        Inform(refusal.Message());
        return false;
    }
}

void TFrmPrincipal::TestConnection(const TModelEstacao& estacao)
{
    TFirebirdServer server = estacao.getServidor();
    server.Host = "127.0.0.1";
    RunOnWorker([&] {
        try {
            TFirebirdConnection(server, estacao.ArquivoFDB);
        } catch (const EFirebirdError&) {
            FHome.Log.Registra("Erro na primeira conexão.");
            server.Protocol = TFirebirdProtocol::Local;
            TFirebirdConnection(server, estacao.ArquivoFDB);
        }
    });
}

bool TFrmPrincipal::CheckConnection(const TModelEstacao& estacao)
{
    try {
        TestConnection(estacao);
        return true;
    } catch (const EFirebirdError& failure) {
        Refuse("Erro ao se conectar ao Banco Firebird.\r\rVerifique a PORTA do Firebird!!! \r\r" + failure.Message());
        return false;
    }
}

void TFrmPrincipal::Refuse(const QString& message)
{
    FHome.Log.Registra(message);
    Inform(message);
}

void TFrmPrincipal::RestaurarBanco()
{
    FHome.Log.Registra("RestaurarbancoClick");
    TFrmRestoreBackup(FHome.Settings, FTabs->Get(), this).ShowModal();
}

void TFrmPrincipal::DownloadBanco(TBackupAccount account)
{
    const TModelEstacao estacao = FTabs->Get();
    FHome.Log.RegistraTodas({"DownloadbancoClick", ExtractFilePath(estacao.ArquivoFDB), estacao.Contrato});
    TFrmListaBackup(FHome.Settings, account, estacao, this).ShowModal();
}
