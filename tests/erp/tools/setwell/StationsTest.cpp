#include "platform/system/Machine.h"
#include "tests/erp/tools/setwell/SetwellFixture.h"
#include "tests/support/firebird/TestFirebird.h"

#include <QApplication>
#include <QCheckBox>
#include <QClipboard>
#include <QComboBox>
#include <QDir>
#include <QLineEdit>
#include <QTest>
#include <QTimer>
#include <QWheelEvent>

#include <unistd.h>

namespace {

constexpr uid_t Nobody = 65534;

class Stations : public TSetwellFixture {
protected:
    /// Its database is some file that exists.
    TModelEstacao AddStation(const QVariantMap& columns = {})
    {
        QVariantMap all = {
            {"ARQ_FDB", Home.Path("torvale.ini")}, {"DIR_BKP", Home.Path("backups/1/2")}, {"MAQUINA", HostName()}};
        all.insert(columns);
        TModelEstacao estacao = Home.AddStation(all);
        EXPECT_TRUE(Home.DM().Arquivos.inserirAtualizar({.Estacao = estacao, .Nome = "WAITING.ZIP"}));
        return estacao;
    }

    /// Machine and state of each record that the central service got.
    QStringList Sent() const
    {
        QStringList records;
        for (const TCentralCall& call : Central.Calls(Registration)) {
            const auto record = call.Parameter<AzureEstacaoBackup>("parametro");
            EXPECT_EQ(record.token, TFakeCentralService::Token);
            records << record.maquina.value() + ' ' + record.situacao.value();
        }
        return records;
    }

    /// The wheel, with the mouse over the control.
    static void Turn(QWidget& control, int delta)
    {
        const QPointF middle = control.rect().center();
        QWheelEvent event(middle, control.mapToGlobal(middle), {}, {0, delta}, {}, {}, Qt::NoScrollPhase, false);
        QApplication::sendEvent(&control, &event);
    }

    void Break(const QString& statement)
    {
        Home.Column("CREATE TRIGGER BROKEN BEFORE " + statement + " BEGIN SELECT RAISE(ABORT, 'disk I/O error'); END");
    }
};

TEST_F(Stations, TheStartProtectsSecretsAndGoesOnWithoutTheCentralService)
{
    Home.Set(Setting::FirebirdAdminPassword, "sesame");
    Home.Set({"Storage", "BackupMongo.Key"}, "open-up");
    Home.AddProgram(TEnumSistema::Setwell);
    Central.SetAway(true);
    Window();

    const QString file = Home.Read("torvale.ini");
    EXPECT_THAT(file, AllOf(Not(Says("sesame")), Not(Says("open-up")), Not(Says(Central.Token)), Says(Central.Host)));
    EXPECT_EQ(Home.Settings().Get(Setting::FirebirdAdminPassword), "sesame");
    EXPECT_THAT(Home.Log(TEnumSistema::Setwell), Contains(Says("503")));
    EXPECT_THAT(Home.Column("SELECT VERSAO || SITUACAO FROM SERVICO"), ElementsAre("2100901A"));
}

TEST_F(Stations, ThereIsNothingToCopyInAnEmptyList)
{
    QApplication::clipboard()->setText("copied before");
    auto& list = Control<QTableView>(Window());
    ASSERT_FALSE(list.currentIndex().isValid());

    QTest::keyClick(&list, Qt::Key_C, Qt::ControlModifier);

    EXPECT_EQ(QApplication::clipboard()->text(), "copied before");
}

TEST_F(Stations, AWrongStationIsNotSaved)
{
    using TChange = std::function<void(TModelEstacao&)>;
    const std::pair<TChange, const char*> cases[] = {
        {[](auto& it) { it.ArquivoFDB.clear(); }, "o arquivo do banco"},
        {[](auto& it) { it.DiretorioBKP.clear(); }, "localizar o diretório de backup"},
        {[](auto& it) { it.Plataforma = 2; }, "diretório de terceiros"},
        {[](auto& it) { it.Contrato = "00002000"; }, "0000/2000"},
        {[](auto& it) { it.Contrato = "001220"; }, "oito dígitos"},
        {[](auto& it) { it.Filial = 3; }, "identificação da filial"}};
    const TModelEstacao sound = AddStation();
    EXPECT_FALSE(VerificarEstacao(sound, std::nullopt));
    for (const auto& [spoil, message] : cases) {
        TModelEstacao estacao = sound;
        spoil(estacao);
        EXPECT_THAT(VerificarEstacao(estacao, std::nullopt).value_or(TObjecao()).Mensagem, Says(message));
    }
}

TEST_F(Stations, AStationThatExistsIsNamedWhenItIsEnteredAgain)
{
    AddStation();
    AddStation({{"PLATAFORMA", 0}});
    Press(Qt::Key_F3);
    ChooseItem(Window(), "Plataforma", "Própria");
    const TDialogDriver user({Reading("A estação 1234/2019, filial 1, plataforma Própria já está cadastrada")});
    Press(Qt::Key_F8);
    EXPECT_THAT(Home.Column("SELECT PLATAFORMA FROM ESTACAO ORDER BY 1"), ElementsAre("0", "1"));
}

TEST_F(Stations, AnEditWritesOnlyWhatTheUserChanged)
{
    AddStation({{"SENHA", "own"}, {"DIVISAO", 3}});
    Window();
    Home.Column("UPDATE ESTACAO SET PORTA = 3051");
    Press(Qt::Key_F3);
    EXPECT_EQ(Control<QLineEdit>(Window(), "Porta").text(), "3051");
    Home.Column("UPDATE ESTACAO SET RESERVA_HD = 33");
    GoToTab(Window(), "Business");
    PressButton(Window(), "Integrado com Torvale Business");
    Press(Qt::Key_F8);

    EXPECT_THAT(Home.Column("SELECT BUSINESS || RESERVA_HD || SENHA || DIVISAO FROM ESTACAO"), ElementsAre("S33own3"));
    EXPECT_THAT(Home.Column("SELECT SINCRONIZADO FROM ARQUIVO"), ElementsAre("N"));
    EXPECT_THAT(Monitored(), ElementsAre("SETWELL", "CORVANE"));
}

TEST_F(Stations, ANewPartSizeAbandonsThatStationsArchivesTogetherWithItsRow)
{
    AddStation();
    AddStation({{"FILIAL", 2}});
    Press(Qt::Key_F3);
    ChooseItem(Window(), "Partes de", "16");
    Break("UPDATE ON ESTACAO");
    const TDialogDriver user({Reading("disk I/O error")});
    Press(Qt::Key_F8);
    EXPECT_THAT(Home.Column("SELECT SINCRONIZADO FROM ARQUIVO"), ElementsAre("N", "N"));

    Home.Column("DROP TRIGGER BROKEN");
    Press(Qt::Key_F8);
    EXPECT_THAT(Home.Column("SELECT SINCRONIZADO FROM ARQUIVO"), ElementsAre("I", "N"));
    EXPECT_THAT(ColumnTexts(Control<QTableView>(Window()), "Divisão"), ElementsAre("16", "4"));
}

TEST_F(Stations, TabLeadsFromTheContractToTheBranch)
{
    Press(Qt::Key_F2);
    TypeInto(Window(), "Contrato", "12342019");
    Press(Qt::Key_Tab);
    QWidget* focused = Window().focusWidget();
    ASSERT_TRUE(focused);
    EXPECT_EQ(focused->objectName(), "Filial");
}

TEST_F(Stations, AFieldThatKeepsTheFocusBlocksTheSave)
{
    AddStation({{"RESERVA_HD", 20}});
    Press(Qt::Key_F3);
    TypeInto(Window(), "Reservar HD", "91");
    const TDialogDriver user({Reading("entre 5 e 90")});
    Press(Qt::Key_F8);
    EXPECT_THAT(Sent(), IsEmpty());
    Press(Qt::Key_F8);
    EXPECT_THAT(Home.Column("SELECT RESERVA_HD FROM ESTACAO"), ElementsAre("10"));
}

TEST_F(Stations, OnlyWhoGoesToADropDownListChangesIt)
{
    AddStation();
    const QString stored = "SELECT PLATAFORMA || DIVISAO || PORTA || DIR_BKP FROM ESTACAO";
    const QStringList before = Home.Column(stored);
    for (const Qt::Key key : {Qt::Key_Up, Qt::Key_Down, Qt::Key_H, Qt::Key_7}) {
        Press(Qt::Key_F3);
        for (const char* name : {"Plataforma", "Partes de"}) {
            auto& list = Control<QComboBox>(Window(), name);
            for (const int turn : {120, -120})
                Turn(list, turn);
        }
        QTest::keyClick(Window().focusWidget(), key);
        Press(Qt::Key_F8);
        EXPECT_EQ(Home.Column(stored), before);
    }
    Press(Qt::Key_F2);
    for (int tabs = 0; tabs < 3; ++tabs)
        Press(Qt::Key_Tab);
    Press(Qt::Key_Down);
    EXPECT_EQ(Control<QComboBox>(Window(), "Plataforma").currentText(), "Terceiros");
}

TEST_F(Stations, OnlyAQuestionTakesAStationOffItsScheduledBackups)
{
    const TModelEstacao estacao = AddStation();
    ASSERT_TRUE(Home.DM().Horarios.inserir(estacao, {.Horario = "0800"}));
    Press(Qt::Key_F3);
    ChooseItem(Window(), "Plataforma", "HQBird");
    for (const auto& [answer, stored] : {std::pair("Não", "1"), {"Sim", "0"}}) {
        const TDialogDriver user({Reading("Na plataforma HQBird, a estação deixará de ter os backups", answer)});
        Press(Qt::Key_F8);
        EXPECT_THAT(Home.Column("SELECT PLATAFORMA FROM ESTACAO"), ElementsAre(stored));
    }
}

TEST_F(Stations, AStationOfAnotherMachineIsUnregisteredThereFirst)
{
    AddStation({{"MAQUINA", "OLD"}, {"SITUACAO", "I"}});
    DoubleClick(Control<QTableView>(Window()), 0, "Contrato");
    EXPECT_THAT(Sent(), ElementsAre("OLD I", HostName() + " A"));
    EXPECT_THAT(Home.Column("SELECT MAQUINA || SITUACAO FROM ESTACAO"), ElementsAre(HostName() + 'A'));
}

TEST_F(Stations, SomeStationsNeverReachTheCentralService)
{
    AddStation({{"CONTRATO", "00012000"}});
    AddStation({{"ARQ_FDB", "/erp/torvaleRepresentante.fdb"}});
    const TDialogDriver user({Pressing("Sim"), Pressing("Sim")});
    for (const int row : {0, 1})
        DoubleClick(Control<QTableView>(Window()), row, "Contrato");
    EXPECT_THAT(Sent(), IsEmpty());
    EXPECT_THAT(Home.Column("SELECT SITUACAO FROM ESTACAO"), ElementsAre("I", "I"));
}

TEST_F(Stations, OnlyAQuestionThatNamesItSwitchesAStationOffOrDeletesIt)
{
    AddStation({{"FILIAL", 2}});
    const TDialogDriver user({Reading("desativar a estação 1234/2019, filial 2, plataforma Própria", "Não"),
                              Reading("A estação 1234/2019, filial 2, plataforma Própria será excluída", "Não"),
                              Reading("desativar", "Sim")});
    DoubleClick(Control<QTableView>(Window()), 0, "Contrato");
    Press(Qt::Key_F4);
    EXPECT_THAT(Home.Column("SELECT SITUACAO FROM ESTACAO"), ElementsAre("A"));
    for (const char* state : {"I", "A"}) {
        DoubleClick(Control<QTableView>(Window()), 0, "Contrato");
        EXPECT_THAT(Home.Column("SELECT SITUACAO FROM ESTACAO"), ElementsAre(state));
    }
}

TEST_F(Stations, ABackupFolderThatWasTypedIsMadeOrTheStationRefused)
{
    AddStation();
    Press(Qt::Key_F3);
    const QString sound = Home.Path("typed/1"), tooLong = Home.Path(QString(NAME_MAX + 1, '1'));
    const TDialogDriver user({Reading("Erro: "), Reading("Erro: ")});
    for (const QString& folder : {tooLong, QString("C:\\BACKUP\\1"), sound + " "}) {
        TypeInto(Window(), "Diretório backup", folder);
        Press(Qt::Key_F8);
    }
    EXPECT_THAT(Home.Column("SELECT DIR_BKP FROM ESTACAO"), ElementsAre(sound));
    EXPECT_TRUE(QFileInfo(sound + "/fragmento").isDir());
}

TEST_F(Stations, EachShopHasABackupFolderOfItsOwn)
{
    const TModelEstacao estacao = AddStation();
    const QString taken = Home.Path("copias2026-1-2");
    ASSERT_TRUE(QDir().mkpath(taken));
    AddStation({{"FILIAL", 2}, {"ARQ_FDB", "/erp/2/loja.fdb"}, {"DIR_BKP", taken}});
    Press(Qt::Key_F3);
    TypeInto(Window(), "Diretório backup", taken + "//");
    const TDialogDriver user({Reading("já é o da estação 1234/2019, filial 2")});
    Press(Qt::Key_F8);
    EXPECT_THAT(Home.Column("SELECT DIR_BKP FROM ESTACAO WHERE FILIAL = 1"), ElementsAre(estacao.DiretorioBKP));
}

TEST_F(Stations, AFolderThatIsClosedToTheServicesStaysEmptyAndOneInTheirHomeIsProposed)
{
    if (geteuid() != 0)
        GTEST_SKIP() << "Only root can give the home folder to another account";
    ASSERT_EQ(chown(qPrintable(Home.Path()), Nobody, Nobody), 0);
    const TTempFolder own;
    const QString proposed = Home.Path("backups/12342019/1");
    const auto refusing = [&](const char* answer) {
        return Reading("A pasta " + own.Path() +
                           " está fechada para os serviços que fazem os backups.\n"
                           "Deseja usar a pasta " +
                           proposed,
                       answer);
    };
    const auto stored = [this] { return Home.Column("SELECT DIR_BKP FROM ESTACAO").first(); };
    const QString before = AddStation().DiretorioBKP;
    Press(Qt::Key_F3);
    {
        const TDialogDriver user({Choosing(own.Path()), refusing("Não")});
        ClickNamed(Window(), "Escolher o diretório de backup");
        EXPECT_EQ(Control<QLineEdit>(Window(), "Diretório backup").text(), before);
    }
    TypeInto(Window(), "Diretório backup", own.Path("1"));
    for (const auto& [answer, folder] : {std::pair("Não", before), {"Sim", proposed}}) {
        const TDialogDriver user({refusing(answer)});
        Press(Qt::Key_F8);
        EXPECT_EQ(stored(), folder);
    }
    EXPECT_TRUE(QFileInfo(proposed + "/fragmento").isDir());

    Press(Qt::Key_F3);
    PressButton(Window(), "Ativo");
    const TDialogDriver user({Choosing(own.Path())});
    ClickNamed(Window(), "Escolher o diretório de backup");
    Press(Qt::Key_F8);
    EXPECT_EQ(stored(), own.Path("1"));
    EXPECT_TRUE(QDir(own.Path()).isEmpty());
}

TEST_F(Stations, ServicesAreMonitoredAlsoWhenTheListOfProgramsComesLate)
{
    AddStation({{"BUSINESS", "S"}});
    Central.SetAway(true);
    Window();
    Central.SetAway(false);
    EXPECT_THAT(Monitored(), IsEmpty());
    Press(Qt::Key_F3);
    Press(Qt::Key_F8);
    EXPECT_THAT(Monitored(), ElementsAre("SETWELL", "CORVANE"));

    const auto startAgain = [this] {
        TFrmPrincipal next(Home.Settings(), {"21.009.01", "23556"});
        ShowActive(next);
        ProcessEvents();
        return Monitored();
    };
    Home.Column("UPDATE SERVICO SET MONITORAR = 'N'");
    EXPECT_THAT(startAgain(), IsEmpty());
    Home.Column("DELETE FROM SERVICO");
    EXPECT_THAT(startAgain(), ElementsAre("SETWELL", "CORVANE"));
}

TEST_F(Stations, ADatabaseThatWasMovedGetsItsNewPath)
{
    AddStation({{"ARQ_FDB", Home.Path("old/loja.fdb")}, {"PORTA", 1}});
    const QString moved = Home.Path("overseer.sqlite");
    Press(Qt::Key_F3);
    const TDialogDriver user({Reading("old/loja.fdb", "Sim"), Choosing(moved), Reading("Erro ao se conectar")});
    Press(Qt::Key_F8);
    Press(Qt::Key_F8);
    EXPECT_THAT(Home.Column("SELECT ARQ_FDB || DIR_BKP FROM ESTACAO"), ElementsAre(moved + Home.Path("backups/1/2")));
}

TEST_F(Stations, OnlyAChangedPortIsTriedAtASave)
{
    const TTestFirebird firebird(TFirebirdProtocol::Local);
    const TFirebirdServer& server = firebird.Server();
    AddStation({{"ARQ_FDB", firebird.Create(TTestDatabase::Empty)},
                {"USUARIO", server.User},
                {"SENHA", server.Password},
                {"PORTA", 2}});
    const TDialogDriver user({Reading("Verifique a PORTA")});
    for (const auto& [port, messages] : {std::pair(2, 0), {1, 1}, {server.Port, 1}}) {
        Press(Qt::Key_F3);
        TypeInto(Window(), "Porta", QString::number(port));
        Press(Qt::Key_F8);
        EXPECT_THAT(Home.Column("SELECT PORTA FROM ESTACAO"), ElementsAre(QString::number(port)));
        EXPECT_EQ(user.Texts().size(), messages);
    }
}

TEST_F(Stations, ClosingTheWindowAsksOnlyBeforeItDropsAnEdit)
{
    AddStation();
    Press(Qt::Key_F3);
    EXPECT_TRUE(Window().close());
    ChooseItem(Window(), "Partes de", "16");
    const TDialogDriver user({Reading("cancelar as alterações", "Não"), Reading("cancelar as alterações", "Sim")});
    EXPECT_FALSE(Window().close());
    EXPECT_TRUE(Window().close());
}

TEST_F(Stations, CancellingSaysWhichChangesAreStoredAlready)
{
    const TModelEstacao estacao = AddStation();
    ASSERT_TRUE(Home.DM().Horarios.inserir(estacao, {.Horario = "0800"}));
    const auto cancel = [this](const QString& question) {
        GoToTab(Window(), "Estação");
        const TDialogDriver user({Pressing("Sim")});
        PressButton(Window(), "Cancela");
        EXPECT_THAT(user.Texts().last(), Says(question));
        return user.Texts().last().contains("não serão desfeitas");
    };
    Press(Qt::Key_F3);
    GoToTab(Window(), "Horários");
    {
        const TDialogDriver user({Pressing("Sim")});
        Press(Qt::Key_F4);
    }
    EXPECT_TRUE(cancel("nos horários já"));
    Press(Qt::Key_F3);
    EXPECT_FALSE(cancel("Deseja cancelar?"));

    Press(Qt::Key_F3);
    ChooseItem(Window(), "Partes de", "16");
    for (const char* tab : {"Horários", "Temporizador"}) {
        GoToTab(Window(), tab);
        Press(tab == QString("Horários") ? Qt::Key_F2 : Qt::Key_F3);
        Press(Qt::Key_F8);
    }
    const TDialogDriver user({Reading("e sair?\nAs alterações nos horários e nos temporizadores já", "Sim")});
    EXPECT_TRUE(Window().close());
}

TEST_F(Stations, WhatIsTypedReplacesDigitsThatAreProposed)
{
    const TDialogDriver user({Choosing(Home.Settings().GetHome())});
    Press(Qt::Key_F2);
    ClickNamed(Window(), "Escolher o diretório de backup");
    QTest::keyClicks(Window().focusWidget(), "12352019");
    EXPECT_EQ(Control<QLineEdit>(Window(), "Contrato").text(), "1235/2019");
    for (const auto& [name, typed, text] :
         {std::tuple("Contrato", "12342019", "1234/2019"), {"Porta", "3051", "3051"}}) {
        auto& field = Control<QLineEdit>(Window(), name);
        QTest::mouseClick(&field, Qt::LeftButton);
        QTest::keyClicks(&field, typed);
        EXPECT_EQ(field.text(), text);
        QTest::mouseClick(&field, Qt::LeftButton, {}, {1, field.height() / 2});
        EXPECT_FALSE(field.hasSelectedText());
    }
    auto& contract = Control<QLineEdit>(Window(), "Contrato");
    const QPoint inYear = contract.rect().center() + QPoint(contract.width() / 4, 0);
    QTest::mouseDClick(&contract, Qt::LeftButton, {}, inYear);
    QTest::mouseMove(&contract, inYear + QPoint(1, 0));
    QTest::mouseRelease(&contract, Qt::LeftButton, {}, inYear);
    EXPECT_EQ(contract.selectedText(), contract.text());
    QTest::keyClicks(&contract, "56782020");
    EXPECT_EQ(contract.text(), "5678/2020");
}

TEST_F(Stations, ARefusalOrAnAbsentCentralServiceChangesNothing)
{
    AddStation();
    Central.Answer(Registration, AzureEstacaoBackup{.erro = "Contrato bloqueado", .situacao = "I"});
    const TDialogDriver user({Reading("Confirma a Exclusão?", "Sim"), Reading("Contrato bloqueado"),
                              Reading("Contrato bloqueado"), Reading("Erro: ")});
    Press(Qt::Key_F4);
    Press(Qt::Key_F3);
    ChooseItem(Window(), "Partes de", "16");
    Press(Qt::Key_F8);
    Central.SetAway(true);
    Press(Qt::Key_F8);
    EXPECT_THAT(Home.Column("SELECT SITUACAO || DIVISAO FROM ESTACAO"), ElementsAre("A4"));

    Central.SetAway(false);
    Central.Answer(Registration, AzureEstacaoBackup{.erro = "OK", .situacao = "?"});
    Press(Qt::Key_F8);
    EXPECT_THAT(Home.Column("SELECT SITUACAO || DIVISAO FROM ESTACAO"), ElementsAre("A16"));
}

TEST_F(Stations, ClosingTheWindowEndsACallThatHangs)
{
    static std::atomic<bool> Held;
    AddStation();
    Central.Handle(Registration, [](const TCentralCall&) {
        for (Held = true; Held;)
            std::this_thread::yield();
        return AzureEstacaoBackup{.erro = "OK"};
    });
    TFrmPrincipal& window = Window();
    QTimer closing;
    QObject::connect(&closing, &QTimer::timeout, [&] { Held&& window.close(); });
    closing.start(10);
    const TDialogDriver user({Reading("desativar", "Sim")});
    DoubleClick(Control<QTableView>(window), 0, "Contrato");
    Held = false;
    EXPECT_TRUE(WaitUntil([&] { return !window.isVisible(); }));
    EXPECT_THAT(Home.Column("SELECT SITUACAO FROM ESTACAO"), ElementsAre("A"));
}

TEST_F(Stations, AStationIsDeletedWholeOrNotAtAll)
{
    const TModelEstacao estacao = AddStation();
    ASSERT_TRUE(Home.DM().Horarios.inserir(estacao, {.Horario = "0800"}));
    ASSERT_TRUE(Home.DM().Execucoes.inserirAtualizar({.Estacao = estacao}));
    const QString rows =
        "SELECT 1 FROM HORARIO UNION ALL SELECT 2 FROM HORARIO_EXECUCAO UNION ALL SELECT 3 FROM ARQUIVO "
        "UNION ALL SELECT 4 FROM ESTACAO";
    const TDialogDriver user({Pressing("Sim"), Pressing("Sim")});
    const THandledFailures failures;
    Break("DELETE ON ARQUIVO");
    Press(Qt::Key_F4);
    EXPECT_THAT(failures.Messages(), ElementsAre(Says("disk I/O error")));
    EXPECT_EQ(Home.Column(rows).size(), 4);

    Home.Column("DROP TRIGGER BROKEN");
    Press(Qt::Key_F4);
    EXPECT_THAT(Home.Column(rows), IsEmpty());
    EXPECT_EQ(Sent().last(), HostName() + " I");
}

TEST_F(Stations, AScheduleNeedsATimeAndCountsAtOnce)
{
    AddStation({{"PLATAFORMA", 0}});
    Press(Qt::Key_F3);
    GoToTab(Window(), "Horários");
    Press(Qt::Key_F2);
    const TDialogDriver user({Reading("inválido"), Reading("inválido"), Reading("inválido"), Pressing("Sim")});
    PressKey(Window(), Qt::Key_Tab, Qt::ControlModifier);
    for (const char* time : {"2460", "081", "", "0830"}) {
        TypeInto(Window(), "Horário", time);
        Press(Qt::Key_F8);
    }
    EXPECT_THAT(Home.Column("SELECT PLATAFORMA || DOMINGO || HORA FROM HORARIO"), ElementsAre("1S0830"));
    EXPECT_THAT(Monitored(), ElementsAre("SETWELL", "VAULTKEEP"));

    Home.Column("UPDATE HORARIO SET HORA = '09:15'");
    Press(Qt::Key_F3);
    PressButton(Window(), "Domingo");
    Press(Qt::Key_F8);
    EXPECT_THAT(Home.Column("SELECT SABADO || DOMINGO || HORA FROM HORARIO"), ElementsAre("SN0915"));
    Press(Qt::Key_F3);
    auto& monday = Control<QCheckBox>(Window());
    QTest::mouseClick(&monday, Qt::LeftButton, {}, {5, monday.height() / 2});
    QTest::keyClicks(Window().focusWidget(), "7:15");
    Press(Qt::Key_F8);
    EXPECT_THAT(Home.Column("SELECT SEGUNDA || HORA FROM HORARIO"), ElementsAre("N0715"));
    Press(Qt::Key_F4);
    EXPECT_THAT(Monitored(), ElementsAre("SETWELL"));
}

TEST_F(Stations, TheKeyboardLeadsFromOneChangedDayToTheNext)
{
    AddStation();
    Press(Qt::Key_F3);
    GoToTab(Window(), "Horários");
    const auto storedAfter = [this](Qt::Key start, std::initializer_list<Qt::Key> keys) {
        Press(start);
        for (const Qt::Key key : keys)
            Press(key);
        Press(Qt::Key_F8);
        return Home.Column("SELECT SEXTA || SABADO || DOMINGO FROM HORARIO");
    };
    using enum Qt::Key;
    EXPECT_THAT(storedAfter(Key_F2, {Key_Backtab, Key_Space, Key_Backtab, Key_Space}), ElementsAre("SNN"));
    EXPECT_THAT(storedAfter(Key_F3, {Key_Backtab, Key_Backtab, Key_Space, Key_Tab, Key_Space}), ElementsAre("SSS"));
}

TEST_F(Stations, ATimerIsTypedInSeconds)
{
    AddStation();
    Press(Qt::Key_F3);
    GoToTab(Window(), "Temporizador");
    for (const auto& [typed, stored] : {std::pair("90", 90'000), {"", 60'000}, {"0", 0}}) {
        Press(Qt::Key_F3);
        TypeInto(Window(), "segundos", typed);
        Press(Qt::Key_F8);
        EXPECT_EQ(Home.DM().Temporizadores.obterPor("CORVANE").count(), stored);
    }
}

} // namespace
