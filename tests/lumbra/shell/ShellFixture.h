#pragma once

#include "lumbra/core/Startup.h"
#include "lumbra/shell/MainViewModel.h"
#include "lumbra/shell/commands/ActionStates.h"
#include "lumbra/shell/sql/SQLViewModel.h"
#include "lumbra/shell/tabs/Tabs.h"
#include "lumbra/ui/forms/ViewFactory.h"
#include "lumbra/ui/settings/Settings.h"
#include "tests/support/dialogs/DialogDriver.h"
#include "tests/support/sqlite/TestDatabase.h"

/// The program without its window: a main view model whose SQL tabs are bound as their views would do it.
/// Settings and files last from one Start to the next.
class TShellFixture : public testing::Test {
protected:
    TShellFixture();
    ~TShellFixture() override;

    /// Ends a run that is under way, without questions, and begins the next.
    void Start();
    /// As the window's close box: true when the run has ended.
    bool Close();
    /// Before Start.
    void UseCipherLibrary();

    /// Up to date.
    TZentAction& Action(const QString& name);
    /// As a click on the command, which has to be on offer.
    void Execute(const QString& actionName);
    /// In the selected SQL tab.
    void RunSQL(const QString& sql);

    /// A new file that another program has filled by the script.
    QString MakeFile(const QString& name, const QString& script = "create table t(a)");
    QString MakeEncryptedFile(const QString& name, const QByteArray& key);
    void Open(const QString& fileName) { Main->OpenRecentDatabase(nullptr, fileName); }

    TMetadataList& Databases() { return *Main->GetMetadataList(); }
    TDLSQLiteDatabaseExt& Database() { return *Main->CurrentDatabase(); }
    QStringList Aliases();
    TLumbraSQLViewModel& Tab() { return *Main->Tabs().SQLTabOnShow(); }
    QStringList Scripts();

    TTempFolder Folder;
    TStartup Startup;
    TLumbraSettings Settings;
    TViewFactories Views;
    std::vector<TServiceRegistration> Services;
    std::unique_ptr<TLumbraMainViewModel> Main;
};

/// Types into the dialog's first edit and presses OK.
TDialogDriver::TStep Typing(const QString& text);
/// In a file dialog.
TDialogDriver::TStep Choosing(const QString& fileName);
