#include "tests/support/program/TestProgram.h"

#include "lumbra/shell/run/Splash.h"
#include "lumbra/views/common/MenuBuilder.h"

#include <QDir>

TTestProgram::TTestProgram(const std::function<void(TLumbraSettings&)>& configure)
{
    // The process has a home of its own, but an earlier test may have lived there.
    QDir(GetUserDataFolder()).removeRecursively();
    Start(configure);
}

TTestProgram::~TTestProgram()
{
    FProgram.reset();
    SetApplicationTerminating(false);
}

void TTestProgram::Start(const std::function<void(TLumbraSettings&)>& configure)
{
    FProgram.emplace();
    if (configure)
        configure(Settings());
    ShowActive(Form());
    EXPECT_TRUE(WaitUntil([this] { return Main().GetQueryStatus() == "Ready"; }));
    FreeSplash();
    ShowActive(Form());
}

void TTestProgram::Restart(const std::function<void()>& meanwhile)
{
    EXPECT_TRUE(Form().close());
    FProgram.reset();
    if (meanwhile)
        meanwhile();
    Start({});
}

TAction& TTestProgram::Action(const QString& name) const
{
    ProcessEvents();
    Main().EnableActions();
    return FindAction(Form(), name);
}

void TTestProgram::Trigger(const QString& name) const
{
    TAction& action = Action(name);
    EXPECT_TRUE(action.isEnabled()) << name;
    action.trigger();
    ProcessEvents();
}

QString TTestProgram::OpenNew(const QString& script, const QString& name) const
{
    const QString file = FFolder.Path(name);
    RunShell(file, script + ';');
    Main().OpenRecentDatabase(nullptr, file);
    ProcessEvents();
    return file;
}

void TTestProgram::Select(const QString& objectName) const
{
    Main().GetMetadataList()->SelectItem(Main().GetCurrentMetadata()->GetAliasName(), objectName);
    ProcessEvents();
}

TLumbraSQLViewModel& TTestProgram::Script() const
{
    if (!qobject_cast<TLumbraSQLViewModel*>(Main().GetSelectedViewModel()))
        Trigger("acViewSQLTab");
    return *CheckedCast<TLumbraSQLViewModel>(Main().GetSelectedViewModel());
}

void TTestProgram::RunSQL(const QString& sql) const
{
    Script().SetSQL(sql);
    Trigger("acExecuteSQL");
}

QStringList TTestProgram::Result() const
{
    TDLQuery& query = *Script().GetDataSet();
    QStringList rows;
    if (!query.GetActive())
        return rows;
    for (query.First(); !query.Eof(); query.Next()) {
        QStringList values;
        for (const TField* field : query.GetFields()) {
            if (field->GetVisible())
                values.append(field->GetDisplayText());
        }
        rows.append(values.join(u'|'));
    }
    return rows;
}
