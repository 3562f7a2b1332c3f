#pragma once

#include "erp/foundation/Settings.h"
#include "erp/foundation/cloud/Azure.h"
#include "erp/tools/common/ListGrid.h"
#include "erp/tools/common/ToolForm.h"

class QStackedWidget;

/// A window that browses a storage account with one container for each contract. Its grid shows either the contracts
/// or the backups of one. Modal; Esc closes it.
class TCloudForm : public TToolForm {
protected:
    using TCloudGrid = TListGrid<TCloudFile>;

    /// A picture is put before `backupColumns`, and the date after them.
    TCloudForm(const QString& caption, TSettings settings, QList<TCloudGrid::TColumn> backupColumns, QWidget* owner);

    /// The account in which the contract of the field is looked for.
    virtual TContainer Account() const = 0;
    virtual void ListarBackups() = 0;
    virtual void OpenContract(const QString& contrato);

    /// Those of the account of the field's contract, which it clears.
    void ListarContratos();
    /// Shows the entries of the field's contract that lie in `path` and begin with `prefix`, the newest first.
    void ShowBackups(const QString& path, const QString& prefix);
    /// Empty while the contracts are shown.
    std::optional<TCloudFile> SelectedBackup() const;
    /// Runs `work` on the worker, with a client of the account that was listed last.
    void UseStorage(const std::function<void(TAzure&)>& work);
    /// The same for a download. False, after a message, when it failed.
    bool Download(const std::function<void(TAzure&)>& work);

    TEditField* const FContrato;
    QStackedWidget* const FGrids;
    TCloudGrid* const FBackups;

private:
    void ShowContracts();
    QList<TCloudFile> List(const QString& container, const QString& path, const QString& prefix);

    const TSettings FSettings;
    TCloudGrid* const FContratos;
    TContainer FListedAccount = {};
};
