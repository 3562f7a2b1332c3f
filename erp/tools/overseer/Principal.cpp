#include "erp/tools/overseer/Principal.h"

#include "erp/tools/overseer/MostraLog.h"
#include "platform/rtl/Format.h"
#include "platform/rtl/Guard.h"
#include "platform/ui/Pictures.h"

#include <QBoxLayout>
#include <QEvent>
#include <QLabel>
#include <QMenu>
#include <QPainter>
#include <QTimer>

namespace {

const QString Title = "Torvale Sync Overseer";
const QString ActionCaption = "Ação";
const QString LogCaption = "F5 - Log";

TCell RunningPicture(bool running)
{
    return running ? TCell{"Executando", "pngRunning"} : TCell{"Parado", "pngStopped"};
}

TCell LogPicture(bool hasLog)
{
    return hasLog ? TCell{"Com Log", "pngLog"} : TCell{"Sem Log", "pngNoLog"};
}

QList<TListGrid<TProgramState>::TColumn> Columns()
{
    const auto flag = [](QString TModelServico::*member) {
        return [member](const TProgramState& row) { return YesNoPicture(row.Servico.*member == "S"); };
    };
    return {{{.Caption = "Código", .Alignment = Qt::AlignRight},
             [](const auto& row) { return TCell{QString::number(row.Servico.Codigo)}; }},
            {{.Caption = "Sistema", .Stretches = true}, [](const auto& row) { return TCell{row.Servico.Descricao}; }},
            {{"Serviço"}, flag(&TModelServico::Servico)},
            {{"Executa"}, flag(&TModelServico::Executar)},
            {{"Atualiza"}, flag(&TModelServico::Atualizar)},
            {{"Monitora"}, flag(&TModelServico::Monitorar)},
            {{"Versão"}, [](const auto& row) { return TCell{VersaoToString(row.Servico.Versao)}; }},
            {{ActionCaption}, [](const auto& row) { return RunningPicture(row.Running); }},
            {{LogCaption}, [](const auto& row) { return LogPicture(row.HasLog); }}};
}

/// A label's pixmap would keep its colours when the desktop turns dark.
class TPicture : public QWidget {
public:
    explicit TPicture(const QString& name) : FIcon(FindPicture(name)) { setFixedSize(16, 16); }

protected:
    void paintEvent(QPaintEvent*) override
    {
        QPainter painter(this);
        FIcon.paint(&painter, rect());
    }

private:
    const QIcon FIcon;
};

QWidget* Legend()
{
    QBoxLayout* row = Row({});
    for (const auto cellFor : {YesNoPicture, RunningPicture, LogPicture}) {
        for (const TCell& cell : {cellFor(true), cellFor(false)}) {
            row->addWidget(new TPicture(cell.Picture));
            row->addWidget(new QLabel(cell.Text), 1);
        }
    }
    return Group("Legenda", row);
}

} // namespace

TFrmPrincipal::TFrmPrincipal(const TSettings& settings, const TToolVersion& version, std::function<bool()> hasTray)
    : FHome(settings, TEnumSistema::Overseer), FHasTray(std::move(hasTray)),
      FGrid(new TListGrid<TProgramState>(Columns())), FTray(new QSystemTrayIcon(FindPicture("pngMonitor"), this))
{
    SetCaption(Format("%s Versão: %s Revisão: %s", Title, version.Versao, version.Revisao));
    setLayout(Column({Group("Serviços e Vezovuvo", Column({FGrid})), Legend()}));
    resize(780, 440);
    FGrid->OnDoubleClick = [this](int column) { CellDoubleClicked(column); };
    AddShortcut(Qt::Key_F5, [this] { ShowLog(); });
    AddShortcut(Qt::Key_Escape, [this] { Close(); });
    SetUpTray();

    FHome.Check(FHome.DM.Servicos.atualizarVersaoServico(TEnumSistema::Overseer, version.Versao));
    FHome.Log.Registra(GetCaption());
    AtualizarGrade();
    auto* timer = new QTimer(this);
    ConnectGuarded(timer, &QTimer::timeout, this, [this] { TimerTimer(); });
    if (const std::chrono::milliseconds interval = FHome.DM.Temporizadores.obterPor("OVERSEER"); interval.count() > 0)
        timer->start(interval);
}

void TFrmPrincipal::SetUpTray()
{
    auto* menu = new QMenu(this);
    AddCommand(*menu, "Monitor", [this] { ComeBack(); });
    AddCommand(*menu, "Sair", [this] {
        FLeaving = true;
        Close();
    });
    FTray->setContextMenu(menu);
    FTray->setToolTip(Title);
    // Many desktops tell of single clicks only.
    ConnectGuarded(FTray, &QSystemTrayIcon::activated, this, [this](QSystemTrayIcon::ActivationReason reason) {
        if (reason == QSystemTrayIcon::DoubleClick || reason == QSystemTrayIcon::Trigger)
            ComeBack();
    });
    if (FHasTray())
        ShowTrayIcon();
}

void TFrmPrincipal::ShowTrayIcon()
{
    FTray->show();
    FTray->showMessage(Title, "Monitorando os serviços.");
}

void TFrmPrincipal::GoToTray()
{
    hide();
    ShowTrayIcon();
}

void TFrmPrincipal::ComeBack()
{
    showNormal();
    BringToFront();
    FTray->hide();
}

bool TFrmPrincipal::CloseQuery()
{
    if (FLeaving || !FHasTray())
        return true;
    GoToTray();
    return false;
}

void TFrmPrincipal::changeEvent(QEvent* event)
{
    TForm::changeEvent(event);
    if (event->type() != QEvent::WindowStateChange)
        return;
    // Not in the middle of the change, whose rest would show the window again.
    QTimer::singleShot(0, this, [this] {
        Guard([this] {
            if (isMinimized() && isVisible() && FHasTray())
                GoToTray();
        });
    });
}

void TFrmPrincipal::AtualizarGrade()
{
    const std::optional<TProgramState> current = FGrid->Current();
    const int column = FGrid->currentIndex().column();
    FGrid->SetRows(FPrograms.Look());
    if (current && FGrid->GoTo([&](const TProgramState& row) { return row.Servico.Codigo == current->Servico.Codigo; }))
        FGrid->setCurrentIndex(FGrid->currentIndex().siblingAtColumn(column));
}

void TFrmPrincipal::TimerTimer()
{
    try {
        AtualizarGrade();
        FPrograms.KeepWatchpostRunning();
        FLastTickFailure.clear();
    } catch (const Exception& failure) {
        if (std::exchange(FLastTickFailure, failure.Message()) != failure.Message())
            throw;
    }
}

void TFrmPrincipal::CellDoubleClicked(int column)
{
    const QString caption = FGrid->model()->headerData(column, Qt::Horizontal).toString();
    const TProgramState row = FGrid->Current().value();
    if (caption == ActionCaption && row.Running)
        FPrograms.Stop(row.Servico);
    else if (caption == ActionCaption)
        FPrograms.Start(row.Servico);
    else if (caption == LogCaption)
        ShowLog();
    AtualizarGrade();
}

void TFrmPrincipal::ShowLog()
{
    if (const std::optional<TProgramState> row = FGrid->Current(); row && row->HasLog)
        TFrmMostraLog(row->Servico.Descricao, FPrograms.LogFile(row->Servico), this).ShowModal();
}
