#pragma once

#include "erp/tools/common/Controls.h"
#include "platform/ui/Form.h"

/// Shows the log file of one program with its newest lines in view, and reads it again at F5 and every ten seconds, but
/// not while the user reads or copies older lines. Modal; Esc closes it.
class TFrmMostraLog : public TForm {
public:
    TFrmMostraLog(const QString& program, QString logFile, QWidget* owner);

private:
    void CarregarLog();
    void AcompanharLog();

    const QString FLogFile;
    QString FShown;
    int FLastLine = 0;
    QPlainTextEdit* FText = NewOutputBox();
};
