#include "tests/lumbra/shell/ShellFixture.h"

#include "lumbra/binding/ActionBinding.h"
#include "lumbra/binding/PropertyBinding.h"
#include "lumbra/schema/Startup.h"
#include "lumbra/shell/databases/DatabaseOpener.h"
#include "lumbra/shell/tools/Startup.h"
#include "lumbra/sqlite/Startup.h"
#include "lumbra/ui/forms/DialogServices.h"
#include "lumbra/ui/objecteditor/Startup.h"
#include "lumbra/ui/options/SettingsViewModels.h"

#include <QFileDialog>
#include <QLineEdit>

namespace {

class TSQLTabBinder : public TViewFactoryVcl {
public:
    TClass ViewModelClass() const override { return TClass::Of<TLumbraSQLViewModel>(); }

    void BindViewModelToView(TViewModel& tab, TViewModel* main, QObject&) const override
    {
        PropertyBinding().Add(main, "CurrentMetadata", &tab, "Metadata");
        for (const char* name : {"SQL", "SelectedSQL", "CurrentSQLLine"})
            PropertyBinding().Add(&tab, name, main, name);
    }
};

} // namespace

TShellFixture::TShellFixture() : Services(RegisterUIServices())
{
    // An earlier test of this process may have used the driver without starting the room, and so without ending it.
    SQLite3Drivers().Clear();
    StartSQLite(Startup);
    StartSchema(Startup);
    StartObjectEditor(Startup);
    StartOptions(Startup);
    StartTools(Startup);
    Services.push_back(
        RegisterService<TLumbraSettings, ILumbraBaseSettings, IKeyValueSettings, IUISettings>(&Settings));
    Views.RegisterViewFactoryClass(std::make_unique<TSQLTabBinder>());
    Settings.SetSQLiteLibrary("libsqlite3.so.0");
    Settings.SetAutoSaveFiles(false);
}

TShellFixture::~TShellFixture()
{
    Main.reset();
    for (const QString& file : ListUntitledScripts())
        QFile::remove(file);
}

void TShellFixture::Start()
{
    Main.reset();
    SQLite3Drivers().Clear();
    Main = std::make_unique<TLumbraMainViewModel>(Settings, Views);
    const auto addPage = [this](QObject*, QObject* item, TZentCollectionNotification action) {
        if (action != vnAdded)
            return;
        auto& tab = *CheckedCast<TViewModel>(item);
        tab.SetViewContainer(new QObject(&tab));
        TSQLTabBinder().BindViewModelToView(tab, Main.get(), tab);
    };
    for (TViewModel* tab : *Main->GetViewModels())
        addPage(nullptr, tab, vnAdded);
    Main->GetViewModels()->AddObserver(TZentCollectionNotifyEvent(addPage));
    ActionBinding().Add(&Databases(), "AfterExecute", Main.get(), "AfterExecuteSQL");
    PropertyBinding().Add(&Settings, "SQLiteLibrary", Main.get(), "SQLiteLibrary");

    Main->Tabs().ShowTab(TClass::Of<TLumbraSQLViewModel>());
    Main->MainViewAfterInitialization(nullptr);
    Main->MainViewAfterLoadSettings(nullptr);
}

bool TShellFixture::Close()
{
    bool canClose = true;
    Main->ViewCloseQuery(nullptr, canClose);
    if (canClose) {
        Main->ViewClose(nullptr);
        Main.reset();
    }
    return canClose;
}

void TShellFixture::UseCipherLibrary()
{
    Settings.SetSQLiteLibrary(CipherDriver()->GetDLLFileName());
}

TZentAction& TShellFixture::Action(const QString& name)
{
    ProcessEvents();
    return Main->ActionStates().Action(name);
}

void TShellFixture::Execute(const QString& actionName)
{
    TZentAction& action = Action(actionName);
    // Behind a command with a dialog, the states follow a little later.
    ASSERT_TRUE(WaitUntil([&] { return action.GetEnabled() && action.GetVisible(); })) << actionName;
    action.GetOnExecute()(&action);
    ProcessEvents();
}

void TShellFixture::RunSQL(const QString& sql)
{
    Tab().SetSelectedSQL(sql);
    Execute("acExecuteSQL");
}

QString TShellFixture::MakeFile(const QString& name, const QString& script)
{
    RunShell(Folder.Write(name, {}), script + ";");
    return Folder.Path(name);
}

QString TShellFixture::MakeEncryptedFile(const QString& name, const QByteArray& key)
{
    TDLSQLiteDatabase database;
    database.SetSQLite3Driver(CipherDriver());
    database.SetFileName(Folder.Path(name));
    database.CreateDatabase(0, 1024, {}, key);
    database.Execute("create table secret(a); insert into secret values ('hidden')");
    return Folder.Path(name);
}

QStringList TShellFixture::Aliases()
{
    return Main->Opener().GetAliases();
}

QStringList TShellFixture::Scripts()
{
    QStringList texts;
    for (const TLumbraSQLViewModel* tab : Main->Tabs().SQLTabs())
        texts.append(tab->GetSQL());
    return texts;
}

TDialogDriver::TStep Typing(const QString& text)
{
    return [text](QDialog& dialog) {
        dialog.findChild<QLineEdit*>()->setText(text);
        PressButton(dialog, "OK");
    };
}

TDialogDriver::TStep Choosing(const QString& fileName)
{
    return [fileName](QDialog& dialog) {
        dialog.findChild<QLineEdit*>("fileNameEdit")->setText(fileName);
        dialog.accept();
    };
}
