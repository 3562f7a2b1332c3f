#pragma once

#include "erp/foundation/config/Estacao.h"
#include "erp/tools/setwell/backups/CloudForm.h"

class TLocalBrowser;

enum class TBackupAccount { HQBird, OfTheContract };

/// The browser of Firebird backups: a local folder on the left, a branch's backups in the cloud on the right, and a
/// double click brings one from there to here.
class TFrmListaBackup : public TCloudForm {
public:
    /// It begins with the station's contract and branch, and the folder of its database.
    TFrmListaBackup(const TSettings& settings, TBackupAccount account, const TModelEstacao& estacao, QWidget* owner);

protected:
    TContainer Account() const override;
    void ListarBackups() override;
    void OpenContract(const QString& contrato) override;
    void DoShow() override;

private:
    int Filial() const;
    void ListarFilial(int filial);
    void TodosOsContratos();
    void BaixarSelecionado();

    const TBackupAccount FAccount;
    TLocalBrowser* FLocal;
    TEditField* FFilial = (new TEditField)->ForDigits(4);
};
