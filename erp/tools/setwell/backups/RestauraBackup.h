#pragma once

#include "erp/foundation/config/Estacao.h"
#include "erp/tools/common/ToolForm.h"

struct TFirebirdRestore;

/// The dialog that restores a Firebird backup and shows the server's messages. Modal; it closes after each attempt but
/// one that leaves indexes missing, and cannot be closed during one.
class TFrmRestoreBackup : public TToolForm {
public:
    /// It proposes a new database beside the station's.
    TFrmRestoreBackup(TSettings settings, const TModelEstacao& estacao, QWidget* owner);

private:
    void ChooseBackup();
    void ChooseTarget();
    /// Puts the user into the field when its text is not sound.
    static bool Check(bool sound, TEditField& field, const QString& complaint);
    /// Empty when the user must correct something first.
    std::optional<TFirebirdRestore> CheckedFields();
    void Restaurar();
    void OfferToDelete(const TFirebirdRestore& restore, const QString& backupFile);

    const TSettings FSettings;
    QString FStartFolder;
    TEditField* FServidor = new TEditField("localhost");
    TEditField* FPorta = (new TEditField("3050"))->ForDigits(5);
    TEditField* FBanco = new TEditField;
    TEditField* FArquivo = new TEditField;
    QPlainTextEdit* FMessages = NewOutputBox();
    QAbstractButton* FRestaura = NewButton("Restaura", [this] { Restaurar(); });
};
