#include "erp/tools/setwell/backups/ListaBackup.h"

#include "erp/foundation/Paths.h"
#include "erp/tools/common/Dialogs.h"
#include "erp/tools/setwell/backups/Downloads.h"
#include "erp/tools/setwell/backups/LocalBrowser.h"
#include "platform/rtl/Guard.h"

#include <QAbstractButton>
#include <QBoxLayout>
#include <QSplitter>
#include <QStackedWidget>
#include <QTabWidget>

namespace {

TCell Sistema(const TCloudFile& manifest)
{
    for (const char* edition : {"LANTIX", "MERRANT"}) {
        if (manifest.Name.contains(edition))
            return {edition};
    }
    return {"OUTRO"};
}

QList<TListGrid<TCloudFile>::TColumn> BackupColumns()
{
    return {{{"Filial"}, [](const TCloudFile& manifest) { return TCell{manifest.Path.section('/', 0, 0)}; }},
            {{.Caption = "Sistema", .Stretches = true}, Sistema},
            {{"Dia da semana"}, [](const TCloudFile& manifest) { return TCell{manifest.DiaSemana}; }}};
}

} // namespace

TFrmListaBackup::TFrmListaBackup(const TSettings& settings, TBackupAccount account, const TModelEstacao& estacao,
                                 QWidget* owner)
    : TCloudForm(account == TBackupAccount::HQBird ? "Lista backups" : "Lista backups novos locais", settings,
                 BackupColumns(), owner),
      FAccount(account), FLocal(new TLocalBrowser)
{
    FFilial->setObjectName("Filial");
    QWidget* cloud =
        Panel(Column({Row({NewPictureButton("pngHome", "Todos os Contratos", [this] { TodosOsContratos(); }),
                           "Contrato", FContrato, TStretch(), "Filial",
                           NewPictureButton("pngNavPrior", "Voltar",
                                            [this] {
                                                if (Filial() > 1)
                                                    ListarFilial(Filial() - 1);
                                            }),
                           FFilial, NewPictureButton("pngNavNext", "Avançar", [this] { ListarFilial(Filial() + 1); })}),
                      FGrids}));
    auto* sides = new QSplitter;
    sides->addWidget(FLocal);
    sides->addWidget(cloud);
    sides->setSizes({440, 520});
    auto* tabs = new QTabWidget;
    tabs->addTab(Page(Column({sides})), "Arquivos");
    setLayout(Column({tabs, ProgressBar()}));
    SwitchOffWhileBusy({tabs});
    resize(960, 540);

    FBackups->AddPopupCommand("Download", [this] { BaixarSelecionado(); });
    FBackups->AddPopupCommand("Refresh", [this] { ListarBackups(); });
    FBackups->OnDoubleClick = [this](int) { Later([this] { BaixarSelecionado(); }); };
    const auto listSoon = [this] {
        if (!IsBusy())
            Later([this] { ListarBackups(); });
    };
    ConnectGuarded(FContrato, &QLineEdit::returnPressed, this, listSoon);
    ConnectGuarded(FFilial, &QLineEdit::editingFinished, this, listSoon);

    const QString folder = ExtractFilePath(estacao.ArquivoFDB);
    FLocal->ListarPasta(QFileInfo(folder).isDir() ? folder : QString());
    if (!estacao.Contrato.isEmpty()) {
        FContrato->setText(estacao.Contrato);
        FFilial->setText(QString::number(estacao.Filial));
    }
}

void TFrmListaBackup::DoShow()
{
    FBackups->setFocus();
    if (!FContrato->text().isEmpty())
        Later([this] { ListarBackups(); });
}

TContainer TFrmListaBackup::Account() const
{
    return FAccount == TBackupAccount::HQBird
               ? TContainer::ctBackupHQBird
               : TModelEstacao{.Contrato = FContrato->text().trimmed()}.identificarContainerAzure();
}

int TFrmListaBackup::Filial() const
{
    return FFilial->text().isEmpty() ? 1 : FFilial->text().toInt();
}

void TFrmListaBackup::ListarFilial(int filial)
{
    const QString folder = QString::number(filial);
    FFilial->setText(folder);
    ShowBackups(folder + '/', folder + "/FMD_");
}

void TFrmListaBackup::ListarBackups()
{
    ListarFilial(Filial());
}

void TFrmListaBackup::OpenContract(const QString& contrato)
{
    FFilial->setText("1");
    TCloudForm::OpenContract(contrato);
}

void TFrmListaBackup::TodosOsContratos()
{
    FFilial->setText("1");
    ListarContratos();
}

void TFrmListaBackup::BaixarSelecionado()
{
    const std::optional<TCloudFile> manifest = SelectedBackup();
    const QString folder = FLocal->GetPath();
    if (!manifest)
        return;
    if (folder.isEmpty()) {
        Inform("Informe uma pasta para download!");
        return FLocal->FocusPath();
    }
    const bool arrived = Download([&](TAzure& azure) {
        BaixarBackup(azure, *manifest, folder, [this](qsizetype done, qsizetype total) { ShowProgress(done, total); });
    });
    FLocal->AtualizarLocal();
    if (arrived)
        Inform("Download efetuado com sucesso!");
    ListarBackups();
}
