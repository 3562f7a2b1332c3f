#include "lumbra/views/startup/Program.h"

#include "lumbra/core/Exceptions.h"
#include "lumbra/core/logging/Logging.h"
#include "lumbra/dataio/Services.h"
#include "lumbra/schema/Startup.h"
#include "lumbra/schema/WaitCursor.h"
#include "lumbra/shell/MainViewModel.h"
#include "lumbra/shell/run/ProgramRun.h"
#include "lumbra/shell/run/Splash.h"
#include "lumbra/shell/tools/Startup.h"
#include "lumbra/shell/tools/repair/RepairPause.h"
#include "lumbra/sqlite/Startup.h"
#include "lumbra/ui/forms/DialogServices.h"
#include "lumbra/ui/forms/MessageDlg.h"
#include "lumbra/ui/forms/OpenDialog.h"
#include "lumbra/ui/objecteditor/Startup.h"
#include "lumbra/ui/options/SettingsViewModels.h"
#include "lumbra/ui/settings/Settings.h"
#include "lumbra/ui/settings/SettingsStartup.h"
#include "lumbra/views/about/HelpAboutView.h"
#include "lumbra/views/builder/QueryBuilderViewFactory.h"
#include "lumbra/views/completion/CompletionProposal.h"
#include "lumbra/views/data/DataViewFactory.h"
#include "lumbra/views/database/DbPropertiesViewFactory.h"
#include "lumbra/views/design/DesignViewFactory.h"
#include "lumbra/views/design/ItemViewModels.h"
#include "lumbra/views/extensions/ExtensionsViewFactory.h"
#include "lumbra/views/log/LogView.h"
#include "lumbra/views/records/RecordEditor.h"
#include "lumbra/views/sql/SQLViewFactory.h"
#include "lumbra/views/text/TextViewFactories.h"
#include "lumbra/views/tree/MetadataAdapter.h"
#include "lumbra/views/window/MainViewFactory.h"
#include "platform/system/Termination.h"
#include "platform/ui/ComposedWords.h"
#include "platform/ui/KeysBehindFailures.h"
#include "platform/ui/LookAndFeel.h"
#include "platform/ui/Modal.h"

#include <QApplication>
#include <QScopeGuard>

namespace {

void StartDialogServices(TStartup& startup)
{
    for (TServiceRegistration& service : RegisterUIServices())
        startup.Keep(std::move(service));
}

void StartWaitCursor(TStartup& startup)
{
    WaitCursorHook().Redirect([](bool waiting) {
        waiting ? QGuiApplication::setOverrideCursor(Qt::WaitCursor) : QGuiApplication::restoreOverrideCursor();
    });
    startup.OnShutdown([] { WaitCursorHook().Restore(); });
}

/// What the shell asks for; a command whose service is not here stays hidden.
void RegisterShellServices(TStartup& startup)
{
    startup.Keep(RegisterServiceClass<TTreeViewAdapterSQLiteMetadata, ITreeViewAdapter>());
    startup.Keep(RegisterServiceClass<TRecordEditors, IRecordEditors>());
    TCompletionProposal& proposal = startup.Keep(std::make_unique<TCompletionProposal>());
    startup.Keep(RegisterService<TCompletionProposal, ICompletionProposal>(&proposal));
}

/// A tab whose factory is not here is never created.
void RegisterViewFactories(TViewFactories& views, TLookAndFeel& look)
{
    views.RegisterViewFactoryClass(std::make_unique<TLumbraDataViewFactory>());
    views.RegisterViewFactoryClass(std::make_unique<TLumbraHelpAboutViewFactory>());
    views.RegisterViewFactoryClass(std::make_unique<TLumbraDbPropertiesViewFactory>());
    views.RegisterViewFactoryClass(std::make_unique<TLumbraLogViewFactory>());
    views.RegisterViewFactoryClass(std::make_unique<TLumbraMainViewFactory>(look));
    views.RegisterViewFactoryClass(std::make_unique<TLumbraSQLViewFactory>());
    views.RegisterViewFactoryClass(std::make_unique<TLumbraDDLViewFactory>());
    views.RegisterViewFactoryClass(std::make_unique<TLumbraDesignViewFactory>(views));
    views.RegisterViewFactoryClass(std::make_unique<TLumbraTableDesignViewFactory>());
    views.RegisterViewFactoryClass(std::make_unique<TLumbraViewDesignViewFactory>());
    views.RegisterViewFactoryClass(std::make_unique<TLumbraVirtualTableDesignViewFactory>());
    views.RegisterViewFactoryClass(std::make_unique<TLumbraSchemaViewFactory>());
    views.RegisterViewFactoryClass(std::make_unique<TLumbraQueryBuilderViewFactory>());
    views.RegisterViewFactoryClass(std::make_unique<TLumbraExtensionsViewFactory>());
}

} // namespace

TLumbraProgram::TLumbraProgram()
{
    StartRooms();
    CreateMainWindow();
}

void TLumbraProgram::StartRooms()
{
    StartCore(FStartup);
    TLogging::Log("dpr start");
    StartSQLite(FStartup);
    StartSchema(FStartup);
    FSettings = &StartSettings(FStartup);
    SetupLanguage(FStartup);
    TLookAndFeel& look = FStartup.Keep(std::make_unique<TLookAndFeel>());
    look.SetName(FSettings->GetLookAndFeel());
    StartDialogServices(FStartup);
    StartWaitCursor(FStartup);
    FStartup.Keep(std::make_unique<TComposedWords>());
    FStartup.Keep(std::make_unique<TKeysBehindFailures>());
    StartObjectEditor(FStartup);
    StartOptions(FStartup);
    StartTools(FStartup);
    RegisterItemViewModels(FStartup);
    StartDataIO(FStartup);
    RegisterShellServices(FStartup);

    FViews = &FStartup.Keep(std::make_unique<TViewFactories>());
    RegisterViewFactories(*FViews, look);
}

void TLumbraProgram::CreateMainWindow()
{
    TLogging::Log("before ShowSplash");
    ShowSplash(*FViews);
    FStartup.OnShutdown(FreeSplash);

    TLogging::Log("before CreateServiceClasses");
    FMainViewModel = &FStartup.Keep(std::make_unique<TLumbraMainViewModel>(*FSettings, *FViews));
    FileInUseHook().Redirect(
        [this](const QString& fileName) { return !DatabasesUsing(*FMainViewModel, fileName).isEmpty(); });
    FStartup.OnShutdown([] { FileInUseHook().Restore(); });
    FMainForm = CheckedCast<TForm>(&FStartup.Keep(FViews->CreateView(*FMainViewModel)));
}

int TLumbraProgram::Run() const
{
    TProgramRun& run = FMainViewModel->ProgramRun();
    const TTermination termination([&run] { run.PrepareUnaskedEnd(); });
    FMainForm->show();
    TLogging::Log("before Application.Run");
    const int result = QApplication::exec();
    if (termination.IsAsked() && FMainForm->isVisible()) {
        // Nobody is there to answer a dialog, and the desktop waits only for a few seconds.
        const TDialogsRejected rejected;
        run.EndUnasked();
        FMainForm->Close();
    }
    return result;
}

void ReportFailure(const Exception& failure)
{
    QStringList report{failure.ClassName() + ": " + failure.Message()};
    if (const auto* detailed = dynamic_cast<const ECustomException*>(&failure))
        detailed->AddDataFields(report);
    TLogging::Log("Exception" + CrLf + report.join(CrLf));

    // Timers go on behind a message, and one that keeps failing would pile up boxes without end.
    static QStringList onShow;
    if (onShow.contains(failure.Message()))
        return;
    onShow.append(failure.Message());
    const auto closed = qScopeGuard([] { onShow.removeLast(); });
    // It would stay on top of the message.
    FreeSplash();
    ShowMessageDlg(failure.Message(), mtError);
}
