#include "erp/tools/common/ToolMain.h"

#include "erp/desktop/StartUp.h"
#include "erp/foundation/Sistema.h"
#include "erp/tools/common/Dialogs.h"
#include "platform/firebird/FirebirdClient.h"
#include "platform/rtl/Format.h"
#include "platform/rtl/Guard.h"
#include "platform/system/Termination.h"
#include "platform/ui/Form.h"
#include "platform/ui/LookAndFeel.h"
#include "platform/ui/Pictures.h"

#include <QApplication>

#include <iostream>

namespace {

int RunUntilClosed(TForm& form)
{
    // The last window that closes may be a message, while the main one rests in the tray.
    QApplication::setQuitOnLastWindowClosed(false);
    ConnectGuarded(&form, &QDialog::finished, &form, [] { QCoreApplication::exit(); });
    form.MakeMainForm();
    form.show();
    return QApplication::exec();
}

} // namespace

int RunTool(int argc, char** argv, const QString& picture,
            const std::function<std::unique_ptr<TForm>(const TSettings&)>& createMainForm)
{
    const std::unique_ptr<QApplication> application = CreateApplication(argc, argv);
    if (!application)
        return EXIT_FAILURE;
    const QString name = TSistema::GetInstance().GetNomeSistema();
    const TLookAndFeel look;
    QApplication::setDesktopFileName("torvale-" + name);
    QApplication::setWindowIcon(FindPicture(picture));
    SetExceptionHandler([](const Exception& failure) { ShowError(failure.Message()); });
    TTermination termination;
    try {
        // SIGTERM does not shorten the wait for a server: a restore goes on to its end.
        const TFirebirdClient firebird([] { return false; });
        return RunUntilClosed(*createMainForm(OpenHomeFolder()));
    } catch (const std::exception& failure) {
        std::cerr << Format("%s: %s\n", name, ExceptionMessage(failure)).toStdString();
        ShowError(ExceptionMessage(failure));
        return EXIT_FAILURE;
    }
}
