// Starts and ends as lumbra does, for tests that need several real processes. Its window starts minimized.
// Each line of input is "<setting>=<value>", or "question", which opens or closes a modal dialog.
// The end of the input closes the window.

#include "lumbra/core/Startup.h"
#include "lumbra/ui/forms/OneInstance.h"
#include "lumbra/ui/settings/Settings.h"
#include "lumbra/ui/settings/SettingsStartup.h"
#include "platform/rtl/Guard.h"

#include <QApplication>
#include <QSocketNotifier>

#include <iostream>
#include <unistd.h>

namespace {

void Say(const QString& line)
{
    std::cout << line.toStdString() << std::endl;
}

} // namespace

int main(int argc, char** argv)
{
    const QApplication application(argc, argv);
    TStartup startup;
    TLumbraSettings& settings = StartSettings(startup);

    TViewForm window;
    TOneInstance instance;
    instance.UseHaltToExit = true;
    if (const int timeout = qEnvironmentVariableIntValue("ANSWER_TIMEOUT"))
        instance.AnswerTimeout = std::chrono::milliseconds(timeout);
    instance.OnInstanceStarted = [&](QObject*, const QStringList& files) {
        Say((window.isMinimized() ? "minimized:" : "in front:") + files.join(u'|'));
    };
    if (settings.GetSingleInstance())
        instance.Init();

    window.MakeMainForm();
    window.showMinimized();
    TViewForm question;
    question.setModal(true);
    QSocketNotifier input(STDIN_FILENO, QSocketNotifier::Read);
    ConnectGuarded(&input, &QSocketNotifier::activated, &window, [&] {
        std::string line;
        if (!std::getline(std::cin, line))
            return window.Close();
        const QStringList parts = QString::fromStdString(line).split(u'=');
        if (line == "question")
            question.setVisible(!question.isVisible());
        else
            SetPropValue(&settings, parts.value(0), parts.value(1));
        Say("set");
    });
    Say(instance.IsFirstInstance() ? "first" : "running");
    return QApplication::exec();
}
