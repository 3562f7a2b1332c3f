#include "erp/tools/linkprobe/Principal.h"

#include "erp/foundation/DadosComputador.h"
#include "erp/foundation/Paths.h"
#include "erp/foundation/webservice/CentralService.h"
#include "erp/tools/common/Dialogs.h"
#include "platform/firebird/Backups.h"
#include "platform/firebird/Connection.h"
#include "platform/rtl/Format.h"
#include "platform/rtl/Guard.h"

#include <QBoxLayout>
#include <QCheckBox>
#include <QElapsedTimer>
#include <QPlainTextEdit>
#include <QTimer>

namespace {

constexpr std::chrono::seconds LinesStayFor(5);
constexpr int WindowWidth = 680;
constexpr int LinesHeight = 220;

/// "01:02:03.4560000", with "1." before it for a day.
QString TimeSpanText(qint64 milliseconds)
{
    constexpr qint64 day = 24 * 60 * 60 * 1000;
    const QString time =
        QTime::fromMSecsSinceStartOfDay(static_cast<int>(milliseconds % day)).toString("HH:mm:ss.zzz0000");
    return milliseconds < day ? time : Format("%d.%s", milliseconds / day, time);
}

AzureTorvaleBackup TestRecord(const TSettings& settings)
{
    const QDateTime now = QDateTime::currentDateTime();
    return {.token = settings.Get(Setting::WebServiceToken),
            .filial = AzureFilial{.codigo = 1, .contrato = settings.Get(Setting::TestContract)},
            .sistema = 5,
            .log = "Teste Conexao AZURE - CRM aplicativo TESTE",
            .dataTransmissao = {now},
            .caminhoBanco = "Teste Conexao AZURE",
            .maquina = "127.0.0.1",
            .localBackup = "A",
            .dataValidacao = {now},
            .versaoFirebirdBasica = "2.5",
            .versaoFirebirdCompleta = ""};
}

void ClearWhenTicked(QCheckBox* box, QCheckBox* other)
{
    ConnectGuarded(box, &QCheckBox::toggled, other, [other](bool ticked) {
        if (ticked)
            other->setChecked(false);
    });
}

} // namespace

TForm1::TForm1(TSettings settings)
    : TToolForm("Testar conexão", nullptr), FSettings(std::move(settings)), FComIP(new QCheckBox("Conectar com IP")),
      FLocal(new QCheckBox("Local")), FCollapse(new QTimer(this))
{
    QWidget* tests = Panel(Column(
        {ConnectionGroup(), Row({Group("Versão", Row({NewButton("Identificar", [this] { Identificar(); })})),
                                 Group("Azure", Row({NewButton("Verificar CRM", [this] { VerificarCRM(); })}))})}));
    QAbstractButton* execute = NewButton("Executar", [this] { ExecutarBackup(); });
    setLayout(Column({tests, Group("Backup", Column({Row({execute, TStretch()}), FLines})), ProgressBar()}));
    SwitchOffWhileBusy({tests, execute});
    FLines->setMinimumHeight(LinesHeight);
    FCollapse->setSingleShot(true);
    ConnectGuarded(FCollapse, &QTimer::timeout, this, [this] { ShowBackupLines(false); });
    resize(WindowWidth, 0);
    ShowBackupLines(false);
}

QWidget* TForm1::ConnectionGroup()
{
    const TDadosComputador computador;
    FMaquina->setText(computador.getNomeMaquinaGStack());
    FIP->setText(computador.getIPMaquina());
    FSenha->setEchoMode(QLineEdit::Password);
    FSenha->setText(FSettings.Get(Setting::FirebirdAdminPassword));
    auto* tcpIp = new QCheckBox("TCPIP");
    FComIP->setChecked(true);
    FLocal->setChecked(true);
    ClearWhenTicked(FLocal, tcpIp);
    ClearWhenTicked(tcpIp, FLocal);
    // Who types a machine's name or address means that machine.
    for (const TEditField* typed : {FMaquina, FIP}) {
        ConnectGuarded(typed, &QLineEdit::textEdited, this, [this, typed] {
            FLocal->setChecked(false);
            FComIP->setChecked(typed == FIP);
        });
    }
    const auto choose = [this] {
        FBanco->setText(ChooseFile(FirebirdDatabaseFile, "/var/lib/firebird").value_or(FBanco->text()));
    };
    return Group("Conexão",
                 Column({Row({"Banco", FBanco, NewBrowseButton("Escolher o banco", choose)}),
                         Table({{"Máquina", FMaquina, "IP", FIP, "Porta", FPorta->WithWidth(5)},
                                {"Usuário", FUsuario, "Senha", FSenha}}),
                         Row({FComIP, FLocal, tcpIp, TStretch(), NewButton("Conectar", [this] { Conectar(); })})}));
}

TFirebirdServer TForm1::Server() const
{
    bool isNumber = false;
    const int port = FPorta->text().toInt(&isNumber);
    if (!isNumber)
        throw EConvertError(Format("'%s' não é um número de porta válido", FPorta->text()));
    return {.Protocol = FLocal->isChecked() ? TFirebirdProtocol::Local : TFirebirdProtocol::TcpIp,
            .Host = (FComIP->isChecked() ? FIP : FMaquina)->text(),
            .Port = port,
            .User = FUsuario->text(),
            .Password = FSenha->text()};
}

void TForm1::ShowBackupLines(bool shown)
{
    FCollapse->stop();
    FLines->setVisible(shown);
    // Each layout around the box must learn its new size before the window asks for its own.
    for (QWidget* container = FLines->parentWidget(); container; container = container->parentWidget())
        container->layout()->activate();
    resize(width(), minimumSizeHint().height());
}

std::optional<QString> TForm1::FailureOf(const THandler& test)
{
    try {
        test();
        return std::nullopt;
    } catch (const EAbort&) {
        throw;
    } catch (const Exception& failure) {
        return failure.Message();
    }
}

void TForm1::Conectar()
{
    RunOnWorker(
        [server = Server(), database = FBanco->text()] { const TFirebirdConnection connection(server, database); });
    Inform("FDConnection1.State = csConnected");
}

void TForm1::Identificar()
{
    QString version;
    const std::optional<QString> failure = FailureOf(
        [&] { RunOnWorker([&version, server = Server()] { version = TFirebirdServices(server).ServerVersion(); }); });
    Inform(failure ? *failure + "\nErro ao obter versão Firebird!" : version);
}

void TForm1::ExecutarBackup()
{
    QElapsedTimer stopwatch;
    stopwatch.start();
    FLines->clear();
    ShowBackupLines(true);
    const auto onLine = [this](const QString& line) {
        if (IsCancelled())
            throw EAbort();
        AppendLine(*FLines, line);
    };
    const std::optional<QString> failure = FailureOf([&] {
        RunOnWorker([&onLine, server = Server(), database = FBanco->text()] {
            TFirebirdServices(server).BackupOnServer(database, ExtractFilePath(database) + "BACKUP_TESTE.FBK", onLine);
        });
    });
    const qint64 elapsed = stopwatch.elapsed();
    if (failure)
        Inform(*failure);
    Inform("Tempo Decorrido -> " + TimeSpanText(elapsed));
    FCollapse->start(LinesStayFor);
}

void TForm1::VerificarCRM()
{
    const std::optional<QString> failure = FailureOf([this] {
        RunOnWorker([this] {
            GetservicowebSoap(FSettings, Cancellable(TWebServiceSettings().Transfer))
                ->SetTorvaleBackup(TestRecord(FSettings));
        });
    });
    Inform(failure ? "Azure Error --> " + *failure
                   : "Azure OK --> Contrato ***FIXO*** " + FSettings.Get(Setting::TestContract).insert(4, '/'));
}
