#include "lumbra/binding/Actions.h"

void TZentAction::SetDefaultCaption(const QString& value)
{
    if (ChangeProperty(FDefaultCaption, value, "DefaultCaption"))
        SetCaption(value);
}

TZentAction* TZentActionList::Add(const QString& name, const QString& defaultCaption, const QString& imageName,
                                  const QKeySequence& shortcut)
{
    return Add(name, defaultCaption, imageName, TNotifyEvent(), shortcut);
}

TZentAction* TZentActionList::Add(const QString& name, const QString& defaultCaption, const QString& imageName,
                                  const TNotifyEvent& onExecute, const QKeySequence& shortcut)
{
    auto action = std::make_unique<TZentAction>();
    action->SetName(name);
    action->SetDefaultCaption(defaultCaption);
    action->SetImageName(imageName);
    action->SetOnExecute(onExecute);
    action->SetShortcut(shortcut);
    return Add(std::move(action));
}

TZentAction* TZentActionList::GetItemByName(const QString& name) const
{
    return FindFirst([&](const TZentAction* action) { return action->GetName() == name; });
}
