#pragma once

#include "erp/tools/setwell/backups/CloudForm.h"

class QCheckBox;

/// Lists the MongoDB backups in the cloud, and restores one of them, or a dump that lies here, under a new contract.
class TFrmListaBackupMongo : public TCloudForm {
public:
    TFrmListaBackupMongo(const TSettings& settings, QWidget* owner);

protected:
    TContainer Account() const override { return TContainer::ctBackupMongo; }
    void ListarBackups() override { ShowBackups("/", {}); }
    void DoShow() override;

private:
    QLayout* RestoreOptions();
    void Choose(TEditField& folder);
    /// Tells the user what is missing.
    bool CheckFields();
    void Restaurar();

    TEditField* FNovoContrato = (new TEditField)->WithWidth(8);
    QCheckBox* FDownload;
    TEditField* FBackupFolder = new TEditField;
    TEditField* FToolsFolder = new TEditField;
    QPlainTextEdit* FOutput = NewOutputBox();
};
