#pragma once

#include "erp/foundation/Settings.h"
#include "erp/tools/common/ToolForm.h"
#include "platform/firebird/Server.h"

class QCheckBox;
class QTimer;

namespace Setting {
/// A contract that the central web service keeps for tests.
inline const TSettingKey TestContract{"WebService", "TestContract", "00002000"};
} // namespace Setting

/// The one window of linkprobe: four tests of the ways to a Firebird server and to the central web service. It stores
/// and logs nothing.
class TForm1 : public TToolForm {
public:
    explicit TForm1(TSettings settings);

private:
    QWidget* ConnectionGroup();
    /// Raises EConvertError for a port that is no number.
    TFirebirdServer Server() const;
    void ShowBackupLines(bool shown);
    /// Answers the message of the test's failure.
    std::optional<QString> FailureOf(const THandler& test);

    void Conectar();
    void Identificar();
    void ExecutarBackup();
    void VerificarCRM();

    const TSettings FSettings;
    TEditField* FBanco = new TEditField;
    TEditField* FMaquina = new TEditField;
    TEditField* FIP = new TEditField;
    TEditField* FPorta = new TEditField("3050");
    TEditField* FUsuario = new TEditField("SYSDBA");
    TEditField* FSenha = new TEditField;
    QCheckBox* FComIP;
    QCheckBox* FLocal;
    QPlainTextEdit* FLines = NewOutputBox();
    QTimer* FCollapse;
};
