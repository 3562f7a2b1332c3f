#pragma once

#include "lumbra/binding/Actions.h"
#include "lumbra/core/threads/Async.h"
#include "platform/data/DataSource.h"

class TLumbraMainViewModel;
struct TActionRow;
struct TCommandState;

using TEnablingRule = std::function<bool(const TCommandState&)>;

/// The actions of the main window. It follows the main view model, which owns it, and keeps their captions, keys and
/// enabled and visible states true. An action is hidden while nothing answers its OnExecute. Main thread only.
class TActionStates : public TObject {
    Q_OBJECT
public:
    explicit TActionStates(TLumbraMainViewModel& main);

    TZentActionList& List() { return FActions; }
    /// Raises for a name that the action table lacks.
    TZentAction& Action(const QString& name) const { return *FEntries[IndexOf(name)].Action; }
    /// In place of the table's, for a command that depends on something which only its group knows.
    void SetRule(const QString& name, TEnablingRule rule) { FEntries[IndexOf(name)].Enabled = std::move(rule); }

    Q_INVOKABLE void RequestUpdate(QObject* Sender = nullptr);
    void Update();

protected:
    bool eventFilter(QObject* receiver, QEvent* event) override;

private:
    struct TEntry {
        const TActionRow* Row;
        TZentAction* Action;
        QKeySequence Shortcut;
        TEnablingRule Enabled;
    };

    int IndexOf(const QString& name) const;
    void UpdateWhenFree();
    void UpdateActionCaptions(const TCommandState& state) const;
    void MainChanged(QObject* sender, const QString& propertyName);
    void ActionChanged(QObject* sender, const QString& propertyName);

    TLumbraMainViewModel& FMain;
    TZentActionList FActions;
    std::vector<TEntry> FEntries;
    /// Listens to the current dataset.
    TDataSource FRows;
    const TZentCollectionNotifyEvent FSelectionObserver{this, [this](QObject*, QObject*, auto) { RequestUpdate(); }};
    bool FUpdatePending = false;
    std::unique_ptr<IAsync> FAsync = CreateAsync();
};
