#include "erp/desktop/StartUp.h"

#include "erp/foundation/Sistema.h"
#include "platform/rtl/Format.h"
#include "platform/system/Machine.h"
#include "platform/ui/Display.h"

#include <QDir>

#include <iostream>
#include <unistd.h>

namespace {

void ReportNoDisplay()
{
    std::cerr << TSistema::GetInstance().GetNomeSistema().toStdString()
              << " precisa de um ambiente gráfico, e não há nenhum.\n";
}

/// Of what Qt says while it starts, a user needs only the cause of a failure. Its own end would be an abort, with the
/// advice to install the program again.
void HearQtStart(QtMsgType type, const QMessageLogContext& context, const QString& message)
{
    static QString cause;
    if (cause.isEmpty() && QByteArrayView(context.category).startsWith("qt.qpa"))
        cause = message;
    if (type != QtFatalMsg)
        return;
    ReportNoDisplay();
    std::cerr << cause.toStdString() << std::endl;
    std::_Exit(EXIT_FAILURE);
}

} // namespace

std::unique_ptr<QApplication> CreateApplication(int& argc, char** argv)
{
    if (!HasDisplay()) {
        ReportNoDisplay();
        return nullptr;
    }
    // The environment may name a display that nobody can reach.
    const QtMessageHandler usual = qInstallMessageHandler(HearQtStart);
    auto application = std::make_unique<QApplication>(argc, argv);
    qInstallMessageHandler(usual);
    return application;
}

TSettings OpenHomeFolder()
{
    const QString home = TSistema::GetInstance().GetPathSistema();
    if (!QDir().mkpath(home) || access(QFile::encodeName(home).constData(), R_OK | W_OK | X_OK) != 0) {
        throw ESettingError(Format("O usuário %s não pode usar a pasta %s.\nEle deve pertencer ao grupo torvale, e "
                                   "entrar novamente no sistema depois de incluído.",
                                   UserName(), home));
    }
    return TSettings::Load(home);
}
