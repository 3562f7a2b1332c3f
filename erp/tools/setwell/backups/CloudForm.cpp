#include "erp/tools/setwell/backups/CloudForm.h"

#include "erp/foundation/cloud/StorageSettings.h"
#include "erp/tools/common/Dialogs.h"
#include "erp/tools/setwell/backups/Downloads.h"

#include <QStackedWidget>

namespace {

using TCloudColumn = TListGrid<TCloudFile>::TColumn;

TCell KindPicture(const TCloudFile& entry)
{
    if (entry.FileType == cftFile)
        return {"Backup", "pngArchive"};
    return entry.FileType == cftFolder ? TCell{"Pasta", "pngFolder"} : TCell{"Contrato", "pngCloudFolder"};
}

QList<TCloudColumn> WithPictureAndDate(QList<TCloudColumn> columns)
{
    columns.prepend({{" "}, KindPicture});
    columns.append({{"Data (Brasília)"}, [](const TCloudFile& entry) {
                        return TCell{.Text = entry.DateTime.toString("dd/MM/yyyy HH:mm:ss"), .SortKey = entry.DateTime};
                    }});
    return columns;
}

QList<TCloudColumn> ContractColumns()
{
    return {{{" "}, KindPicture},
            {{.Caption = "Nome", .Stretches = true}, [](const TCloudFile& entry) { return TCell{entry.Name}; }}};
}

} // namespace

TCloudForm::TCloudForm(const QString& caption, TSettings settings, QList<TCloudGrid::TColumn> backupColumns,
                       QWidget* owner)
    : TToolForm(caption, owner), FContrato((new TEditField)->WithWidth(8)), FGrids(new QStackedWidget),
      FBackups(new TCloudGrid(WithPictureAndDate(std::move(backupColumns)))), FSettings(std::move(settings)),
      FContratos(new TCloudGrid(ContractColumns()))
{
    FGrids->addWidget(FContratos);
    FGrids->addWidget(FBackups);
    FGrids->setCurrentWidget(FBackups);
    FContratos->AddPopupCommand("Refresh", [this] { ShowContracts(); });
    FContratos->OnDoubleClick = [this](int) { Later([this] { OpenContract(FContratos->Current().value().Name); }); };
    AddShortcut(Qt::Key_Escape, [this] { Close(); });
}

void TCloudForm::OpenContract(const QString& contrato)
{
    FContrato->setText(contrato);
    ListarBackups();
}

void TCloudForm::ListarContratos()
{
    FListedAccount = Account();
    FContrato->clear();
    ShowContracts();
}

void TCloudForm::ShowContracts()
{
    FContratos->SetRows(List({}, {}, {}));
    FContratos->OrdenarGrade(1, Qt::AscendingOrder);
    FGrids->setCurrentWidget(FContratos);
}

void TCloudForm::ShowBackups(const QString& path, const QString& prefix)
{
    const QString contrato = FContrato->text().trimmed();
    if (contrato.isEmpty())
        return ListarContratos();
    FListedAccount = Account();
    // After a failure the grid must not pass another contract's backups for this one's.
    FBackups->SetRows({});
    FGrids->setCurrentWidget(FBackups);
    FBackups->SetRows(List(contrato, path, prefix));
    FBackups->OrdenarGrade(FBackups->model()->columnCount() - 1, Qt::DescendingOrder);
}

QList<TCloudFile> TCloudForm::List(const QString& container, const QString& path, const QString& prefix)
{
    QList<TCloudFile> entries;
    UseStorage([&](TAzure& azure) { entries = azure.GetFilesPrefixo(container, path, prefix).values(); });
    return entries;
}

std::optional<TCloudFile> TCloudForm::SelectedBackup() const
{
    return FGrids->currentWidget() == FBackups ? FBackups->Current() : std::nullopt;
}

void TCloudForm::UseStorage(const std::function<void(TAzure&)>& work)
{
    RunOnWorker([&] {
        TAzure azure([this](TContainer container) {
            TCloudConnection account = StorageAccount(FSettings, container);
            account.Transfer = Cancellable(account.Transfer);
            return account;
        });
        azure.Container = FListedAccount;
        work(azure);
    });
}

bool TCloudForm::Download(const std::function<void(TAzure&)>& work)
{
    try {
        UseStorage(work);
        return true;
    } catch (const EAbort&) {
        throw;
    } catch (const EBackupIncompleto& incomplete) {
        Inform(incomplete.Message());
    } catch (const Exception& failure) {
        ShowError("Download incompleto. Verifique!\r" + failure.Message());
    }
    return false;
}
