#pragma once

#include "lumbra/shell/commands/CommandGroup.h"

class TLumbraSQLViewModel;
class TTabs;

/// The View and SQL menus: showing tabs, and running, opening, saving and closing scripts.
/// A command for the selected script does nothing while another kind of tab is selected.
class TTabCommands : public TCommandGroup {
public:
    explicit TTabCommands(TLumbraMainViewModel& main);

private:
    void AnswerWithScript(const QString& actionName, std::function<void(TLumbraSQLViewModel&)> handler);
    /// The handler gets an SQL tab that holds the query builder's SQL.
    void AnswerWithBuiltSQL(const QString& actionName, std::function<void(TLumbraSQLViewModel&)> handler);
    QString BuiltSQL() const;
    void ShowSQLResults();
    void OpenSQLScript();
    void CloseOtherSQLTabs();
    void CloseLater(const QList<TLumbraSQLViewModel*>& tabs);

    TTabs& FTabs;
    std::unique_ptr<IAsync> FAsync = CreateAsync();
};
