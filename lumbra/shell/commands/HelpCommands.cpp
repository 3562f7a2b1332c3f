#include "lumbra/shell/commands/HelpCommands.h"

#include "lumbra/shell/MainViewModel.h"
#include "lumbra/shell/common/Installation.h"
#include "lumbra/shell/dialogs/HelpAboutViewModel.h"
#include "lumbra/ui/forms/ViewFactory.h"
#include "platform/rtl/Localize.h"

#include <QDesktopServices>
#include <QUrl>

namespace {

void OpenShellItem(const QUrl& address)
{
    if (!QDesktopServices::openUrl(address))
        throw Exception(Localize("Could not open file: %s.", address.toDisplayString()));
}

} // namespace

THelpCommands::THelpCommands(TLumbraMainViewModel& main) : TCommandGroup(main)
{
    AnswerWithAddress("acHelpContents", QUrl::fromLocalFile(FindInstalledFile("Lumbra.html")));
    AnswerWithAddress("acLumbraHomepage", GetAddress("HomePage"));
    AnswerWithAddress("acSQLiteOnlineHelp", GetAddress("SQLiteHelp", "https://www.sqlite.org/docs.html"));
    AnswerWithAddress("acSQLiteHomepage", GetAddress("SQLiteHomePage", "https://www.sqlite.org/"));
    if (const QString support = GetAddress("Support"); !support.isEmpty())
        AnswerWithAddress("acSendFeedback", "mailto:" + support);
    if (main.Views().GetViewFactoryClass(TClass::Of<TLumbraHelpAboutViewModel>()))
        Answer("acHelpAbout", [this] { ShowAboutBox(); });
}

void THelpCommands::AnswerWithAddress(const QString& actionName, const QUrl& address)
{
    if (!address.isEmpty())
        Answer(actionName, [address] { OpenShellItem(address); });
}

void THelpCommands::ShowAboutBox()
{
    TLumbraHelpAboutViewModel about;
    const std::unique_ptr<QObject> view = FMain.Views().CreateView(about);
    about.Execute();
}
