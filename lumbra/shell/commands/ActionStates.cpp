#include "lumbra/shell/commands/ActionStates.h"

#include "lumbra/binding/ActionBinding.h"
#include "lumbra/binding/PropertyBinding.h"
#include "lumbra/core/logging/Logging.h"
#include "lumbra/shell/MainViewModel.h"
#include "lumbra/shell/commands/ActionTable.h"
#include "lumbra/shell/commands/CommandState.h"
#include "platform/rtl/Guard.h"
#include "platform/rtl/Localize.h"
#include "platform/ui/WindowMessages.h"

#include <QClipboard>
#include <QEvent>
#include <QGuiApplication>
#include <QMenu>

#include <algorithm>

namespace {

constexpr std::chrono::milliseconds RetryDelay(50);

bool HasKey(const TActionRow& row, const TCommandState& state)
{
    if (row.Traits & atYieldsKey)
        return !state.FilterRowFocus && !state.GridEditing;
    return !(row.Traits & atKeyInSQLTab) || state.SQLTab;
}

/// A menu would take a single "&" for the mark of an accelerator.
QString WithName(const QString& caption, const QObject* object)
{
    return Localize(caption) + u' ' +
           QString(CheckedCast<const TMetadataBaseItem>(object)->GetName()).replace(u'&', "&&");
}

QString DeleteCaption(const TCommandState& state, const QObject* object)
{
    if (state.SelectedObjectCount() > 1)
        return Localize("Delete Selected Objects");
    if (state.SelectedObjectCount() == 0 || !state.CurrentObject)
        return Localize("Delete");
    return WithName(state.CurrentTable ? "Delete Table" : "Delete View", object);
}

} // namespace

TActionStates::TActionStates(TLumbraMainViewModel& main) : FMain(main)
{
    for (const TActionRow& row : ActionTable()) {
        const QKeySequence shortcut(row.Shortcut);
        TZentAction* action = FActions.Add(row.Name, Localize(row.Caption), row.ImageName, shortcut);
        action->AddObserver({this, &TActionStates::ActionChanged});
        FEntries.push_back({&row, action, shortcut, row.Enabled});
    }
    FRows.OnStateChange = {this, &TActionStates::RequestUpdate};
    FRows.OnDataChange = {this, [this](QObject*, TField*) { RequestUpdate(); }};
    PropertyBinding().Add(&main, "CurrentDataSet", &FRows, "DataSet");
    // A statement that fails may have ended the transaction.
    ActionBinding().Add(main.GetMetadataList(), "OnChange", this, "RequestUpdate");
    ConnectGuarded(QGuiApplication::clipboard(), &QClipboard::dataChanged, this, [this] { RequestUpdate(); });
    main.AddObserver({this, &TActionStates::MainChanged});
    qApp->installEventFilter(this);
}

/// Keys that have piled up arrive before any deferred call: an F5 behind a typed query would find its command disabled.
bool TActionStates::eventFilter(QObject* receiver, QEvent* event)
{
    if (event->type() == QEvent::ShortcutOverride && FUpdatePending && !IsInsideCommand())
        Guard([this] { Update(); });
    // Clicks that have piled up go to the menu that the first one has closed, and would run its command inside itself.
    const auto* menu = event->isSinglePointEvent() ? qobject_cast<QMenu*>(receiver) : nullptr;
    return menu && !menu->isVisible();
}

int TActionStates::IndexOf(const QString& name) const
{
    const auto found = std::ranges::find_if(FEntries, [&](const TEntry& entry) { return name == entry.Row->Name; });
    Assert(found != FEntries.end(), "Action not found: " + name);
    return int(found - FEntries.begin());
}

void TActionStates::RequestUpdate(QObject*)
{
    if (!std::exchange(FUpdatePending, true))
        FAsync->DoLater({this, &TActionStates::UpdateWhenFree}, toIfNotQueued);
}

void TActionStates::UpdateWhenFree()
{
    // A running command may have connection and dataset in any state.
    if (IsInsideCommand())
        FAsync->DoAfter({this, &TActionStates::UpdateWhenFree}, RetryDelay, toIfNotQueued);
    else
        Update();
}

void TActionStates::Update()
{
    const auto trace = TLogging::BeginProc("TLumbraMainViewModel.EnableActions");
    FUpdatePending = false;
    const TCommandState state = ReadCommandState(FMain);
    UpdateActionCaptions(state);
    for (const auto& [row, action, shortcut, enabled] : FEntries) {
        if (enabled)
            action->SetEnabled(enabled(state));
        action->SetVisible(action->GetOnExecute() && !(state.FilterRowFocus && (row->Traits & atNeedsRecord)));
        action->SetShortcut(HasKey(*row, state) ? shortcut : QKeySequence());
    }
}

void TActionStates::UpdateActionCaptions(const TCommandState& state) const
{
    const QObject* object = FMain.GetCurrentObject();
    const auto forTables = [&](const QString& one, const QString& several) {
        if (state.SelectedTableCount > 1)
            return Localize(several);
        return state.SelectedTableCount == 1 && state.CurrentTable ? WithName(one, object) : Localize(one);
    };
    Action("acRenameTable")
        .SetCaption(state.CurrentTable ? WithName("Rename Table", object) : Localize("Rename Table"));
    Action("acReindexTable").SetCaption(forTables("Reindex Table", "Reindex Selected Tables"));
    Action("acEmptyTable").SetCaption(forTables("Empty Table", "Empty Selected Tables"));
    Action("acDeleteItem").SetCaption(DeleteCaption(state, object));
    Action("acDeleteItem_Menu").SetCaption(DeleteCaption(state, object));
    Action("acToggleCellSelect")
        .SetCaption(Localize(FMain.GetCellSelect() ? "Switch to Row Select Mode" : "Switch to Cell Select Mode"));
}

void TActionStates::MainChanged(QObject*, const QString& propertyName)
{
    if (propertyName == u"Selection" && FMain.GetSelection())
        FMain.GetSelection()->AddObserver(FSelectionObserver);
    // The tab's popup opens before anything that is deferred has run.
    if (propertyName == u"LastPopupTab" && FMain.GetLastPopupTab())
        Update();
    else
        RequestUpdate();
}

void TActionStates::ActionChanged(QObject*, const QString& propertyName)
{
    if (propertyName == u"OnExecute")
        RequestUpdate();
}
