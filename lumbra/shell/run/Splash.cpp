#include "lumbra/shell/run/Splash.h"

#include "lumbra/shell/MainViewModel.h"
#include "lumbra/shell/dialogs/HelpAboutViewModel.h"
#include "lumbra/ui/forms/ViewFactory.h"
#include "lumbra/ui/forms/ViewForm.h"
#include "platform/ui/Placement.h"

#include <QGuiApplication>
#include <QScreen>

namespace {

QPointer<TViewForm> SplashForm;

} // namespace

void ShowSplash(TViewFactories& views)
{
    TViewModelAndView about = views.CreateServiceClasses(TClass::Of<TLumbraHelpAboutViewModel>());
    SplashForm = CheckedCast<TViewForm>(about.View.release());
    SplashForm->setWindowFlag(Qt::WindowStaysOnTopHint);
    SplashForm->SetPersistPlacement(false);
    CenterSplashOnLastMonitor(*SplashForm);
}

void DisplaySplash()
{
    if (!SplashForm)
        return;
    SplashForm->show();
    QCoreApplication::processEvents(QEventLoop::ExcludeUserInputEvents);
}

void FreeSplash()
{
    delete SplashForm;
}

void CenterSplashOnLastMonitor(TForm& form)
{
    const std::optional<TWindowPlacement> last = FindStoredPlacement(TClass::Of<TLumbraMainViewModel>().Name());
    QList<QRect> monitors;
    for (const QScreen* screen : QGuiApplication::screens())
        monitors.append(screen->geometry());
    if (!last || monitors.isEmpty())
        return;
    const QRect monitor = monitors[NearestMonitor(last->NormalGeometry, monitors)];
    form.SetPosition(TFormPosition::Designed);
    form.move(monitor.x() + (monitor.width() - form.width()) / 2, monitor.y() + (monitor.height() - form.height()) / 2);
}
