#pragma once

#include "lumbra/shell/sql/SQLViewModel.h"
#include "lumbra/ui/settings/Settings.h"
#include "lumbra/views/sql/SQLView.h"
#include "lumbra/views/startup/Program.h"
#include "lumbra/views/window/MainViewPanel.h"
#include "platform/ui/Form.h"
#include "tests/support/Testing.h"
#include "tests/support/dialogs/DialogDriver.h"
#include "tests/support/sqlite/TestDatabase.h"

/// The whole of lumbra in this process, as a new user finds it: shown, active and ready. Dialogs need a
/// TDialogDriver, and what would be shown as a failure a THandledFailures.
///
///     TTestProgram program;
///     const QString file = program.OpenNew("create table t(a)");
///     program.RunSQL("insert into t values (1)");
///     program.Trigger("acVacuum");
class TTestProgram {
public:
    /// `configure` changes the settings before the window is shown.
    explicit TTestProgram(const std::function<void(TLumbraSettings&)>& configure = {});
    ~TTestProgram();

    /// Closes the window as a user does, runs `meanwhile`, and starts again with what was remembered.
    void Restart(const std::function<void()>& meanwhile = {});

    TLumbraSettings& Settings() const { return FProgram->Settings(); }
    TLumbraMainViewModel& Main() const { return FProgram->MainViewModel(); }
    TForm& Form() const { return FProgram->MainForm(); }
    TLumbraMainViewPanel& Panel() const { return *Form().findChild<TLumbraMainViewPanel*>(); }
    TObjectTree& Tree() const { return Panel().Tree(); }
    /// For the test's own files.
    const TTempFolder& Folder() const { return FFolder; }

    /// With its state brought up to date.
    TAction& Action(const QString& name) const;
    /// As a click does. Fails the test for a command that is not on offer.
    void Trigger(const QString& name) const;

    /// Has the sqlite3 shell make a file, opens it, and answers its name.
    QString OpenNew(const QString& script, const QString& name = "test.db") const;
    /// Makes a table or a view of the current database the current object.
    void Select(const QString& objectName) const;

    /// In the order of their creation.
    template <class ViewModel>
    QList<ViewModel*> Tabs() const
    {
        QList<ViewModel*> tabs;
        for (TViewModel* tab : *Main().GetViewModels()) {
            if (auto* wanted = qobject_cast<ViewModel*>(tab))
                tabs.append(wanted);
        }
        return tabs;
    }

    template <class View>
    static View& ViewOf(const TViewModel& tab)
    {
        return *tab.GetViewContainer()->findChild<View*>();
    }

    /// The selected SQL tab; if another tab is selected, the first one is brought to the front.
    TLumbraSQLViewModel& Script() const;
    TLumbraSQLView& ScriptView() const { return ViewOf<TLumbraSQLView>(Script()); }
    /// Puts the text into that tab and executes it.
    void RunSQL(const QString& sql) const;
    /// The rows of that tab's result, the visible values of each joined by "|".
    QStringList Result() const;

private:
    void Start(const std::function<void(TLumbraSettings&)>& configure);

    TTempFolder FFolder;
    std::optional<TLumbraProgram> FProgram;
};
