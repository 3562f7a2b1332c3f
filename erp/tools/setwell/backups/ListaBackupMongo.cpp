#include "erp/tools/setwell/backups/ListaBackupMongo.h"

#include "erp/foundation/Paths.h"
#include "erp/tools/common/Dialogs.h"
#include "erp/tools/setwell/backups/Downloads.h"
#include "erp/tools/setwell/backups/MongoRestore.h"
#include "platform/rtl/Guard.h"

#include <QBoxLayout>
#include <QCheckBox>
#include <QPlainTextEdit>
#include <QStackedWidget>

namespace {

constexpr int ContractLength = 8;

QList<TListGrid<TCloudFile>::TColumn> FileColumns()
{
    return {{{.Caption = "Nome", .Stretches = true}, [](const TCloudFile& file) { return TCell{file.Name}; }}};
}

bool NamesFolder(const QLineEdit& field)
{
    return QFileInfo(field.text()).isDir();
}

} // namespace

TFrmListaBackupMongo::TFrmListaBackupMongo(const TSettings& settings, QWidget* owner)
    : TCloudForm("Lista backups MongoDB", settings, FileColumns(), owner),
      FDownload(new QCheckBox("Realizar download do azure"))
{
    QWidget* controls = Panel(Column(
        {Row({NewPictureButton("pngHome", "Todos os Contratos", [this] { ListarContratos(); }), "Contrato", FContrato,
              NewPictureButton("pngFind", "Backups do contrato", [this] { ListarBackups(); }), TStretch()}),
         FGrids, RestoreOptions()}));
    FOutput->setMaximumHeight(FOutput->fontMetrics().height() * 8);
    setLayout(Column({controls, FOutput, ProgressBar()}));
    SwitchOffWhileBusy({controls});
    MoveOnWithEnter();
    resize(760, 600);
    FBackups->AddPopupCommand("Refresh", [this] { ListarBackups(); });
}

QLayout* TFrmListaBackupMongo::RestoreOptions()
{
    FNovoContrato->setMaxLength(ContractLength);
    FDownload->setChecked(true);
    FBackupFolder->setReadOnly(true);
    if (const QString usual = JoinPath(QDir::homePath(), "MongoDb/"); QDir().mkpath(usual))
        FBackupFolder->setText(usual);
    FToolsFolder->setText(FindMongoTools());
    ConnectGuarded(FToolsFolder, &QLineEdit::editingFinished, this, [this] {
        if (!NamesFolder(*FToolsFolder))
            Later([this] { Choose(*FToolsFolder); });
    });
    FNovoContrato->setObjectName("Novo contrato");
    return Table({{"Novo contrato",
                   Row({FNovoContrato, FDownload, TStretch(), NewButton("Restaurar", [this] { Restaurar(); })})},
                  {"Caminho do backup", FBackupFolder,
                   NewBrowseButton("Escolher o caminho do backup", [this] { Choose(*FBackupFolder); })},
                  {"Caminho de arquivos de configuração", FToolsFolder,
                   NewBrowseButton("Escolher a pasta do mongorestore", [this] { Choose(*FToolsFolder); })}});
}

void TFrmListaBackupMongo::DoShow()
{
    FGrids->currentWidget()->setFocus();
    Later([this] { ListarContratos(); });
}

void TFrmListaBackupMongo::Choose(TEditField& folder)
{
    if (const std::optional<QString> chosen = ChooseFolder(NamesFolder(folder) ? folder.text() : QString()))
        folder.setText(JoinPath(*chosen, {}));
}

bool TFrmListaBackupMongo::CheckFields()
{
    const std::tuple<bool, QWidget*, const char*> checks[] = {
        {FNovoContrato->text().size() == ContractLength, FNovoContrato, "Contrato inválido."},
        {NamesFolder(*FBackupFolder), FBackupFolder, "Caminho do backup não foi encontrado."},
        {NamesFolder(*FToolsFolder), FToolsFolder, "Caminho de arquivos de configuração do backup não foi encontrado."},
        {!FDownload->isChecked() || SelectedBackup(), FGrids->currentWidget(), "Selecione o backup para download."}};
    for (const auto& [passes, control, message] : checks) {
        if (!passes) {
            Inform(message);
            control->setFocus();
            return false;
        }
    }
    return true;
}

void TFrmListaBackupMongo::Restaurar()
{
    if (!CheckFields())
        return;
    FOutput->clear();
    TMongoRestore restore{FToolsFolder->text(), FNovoContrato->text(), FBackupFolder->text()};
    const std::optional<TCloudFile> archive = FDownload->isChecked() ? SelectedBackup() : std::nullopt;
    if (archive) {
        restore.Gzip = !archive->Name.contains(".7z", Qt::CaseInsensitive);
        if (!Download([&](TAzure& azure) {
                restore.BackupFolder = BaixarEDescompactar(azure, *archive, restore.BackupFolder);
            }))
            return;
    }
    const auto run = [&] {
        restore.Run([this](const QString& line) { AppendLine(*FOutput, line); });
        if (archive && !QDir(restore.BackupFolder).removeRecursively())
            AppendLine(*FOutput, "Não foi possível apagar " + restore.BackupFolder);
    };
    RunOnWorker(run, TClosing::IsRefused);
    Inform("Download efetuado com sucesso!");
}
