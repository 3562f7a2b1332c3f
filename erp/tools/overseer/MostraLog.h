#pragma once

#include "erp/tools/common/Controls.h"
#include "platform/ui/Form.h"

/// Shows the log file of one program with its newest lines in view, and reads it again every ten seconds and at F5.
/// Modal; Esc closes it.
class TFrmMostraLog : public TForm {
public:
    TFrmMostraLog(const QString& program, QString logFile, QWidget* owner);

private:
    void CarregarLog();

    const QString FLogFile;
    QPlainTextEdit* FText = NewOutputBox();
};
