// Each measurement starts this program once more, because much of a start happens only once in a process.

#include "bench/support/Comparison.h"
#include "lumbra/binding/PropertyBinding.h"
#include "lumbra/core/Startup.h"
#include "lumbra/ui/controls/UxGuide.h"
#include "lumbra/ui/forms/DialogServices.h"
#include "lumbra/ui/settings/Settings.h"
#include "lumbra/ui/settings/SettingsStartup.h"
#include "platform/ui/LookAndFeel.h"
#include "platform/ui/Pictures.h"

#include <QApplication>
#include <QMenuBar>
#include <QProcess>
#include <QTemporaryDir>

namespace {

constexpr int ToolButtons = 25;

void ShowAndPaint(QWidget& window)
{
    window.resize(1000, 700);
    window.show();
    KeepResult(window.grab());
}

void ShowMainForm()
{
    TStartup startup;
    StartCore(startup);
    TLumbraSettings& settings = StartSettings(startup);
    SetupLanguage(startup);
    const auto services = RegisterUIServices();
    TLookAndFeel look;
    look.SetName(settings.GetLookAndFeel());

    TViewForm form;
    form.MakeMainForm();
    GetUxGuide().SetMainForm(&form);
    PropertyBinding().Add(&settings, "ApplicationFont", &form, "Font");
    auto* bars = new TBarManager(form);
    QMenu* menu = bars->menuBar()->addMenu("&File");
    for (const QString& name : PictureNames())
        menu->addAction(FindPicture(name), name);
    bars->AddToolBar("bar_File", "File", 1)->addActions(menu->actions().first(ToolButtons));
    ShowAndPaint(form);
}

void ShowBareWindow()
{
    QMainWindow window;
    window.menuBar()->addMenu("&File");
    ShowAndPaint(window);
}

} // namespace

int main(int argc, char** argv)
{
    qputenv("QT_QPA_PLATFORM", "offscreen");
    qputenv("QT_LOGGING_RULES", "default.warning=false");
    const QApplication application(argc, argv);
    if (argc > 1) {
        QApplication::arguments().last() == "ours" ? ShowMainForm() : ShowBareWindow();
        return 0;
    }

    const QTemporaryDir home;
    qputenv("XDG_DATA_HOME", home.path().toUtf8());
    const auto start = [](const QString& side) {
        Assert(QProcess::execute(QApplication::applicationFilePath(), {side}) == 0, "The start failed");
    };
    // The first start writes the settings file that the measured ones read.
    start("ours");
    Compare({.Name = "start: to a painted main form and back",
             .Ours = [&] { start("ours"); },
             .Reference = [&] { start("bare"); },
             .Rounds = 11});
}
