#include "lumbra/binding/Menus.h"

#include "platform/rtl/Text.h"

#include <algorithm>

void TZentMenuItem::SetDefaultCaption(const QString& value)
{
    if (ChangeProperty(FDefaultCaption, value, "DefaultCaption"))
        SetCaption(value);
}

TZentMenuItem* TZentMenu::Add(const QString& name, const QString& parentName, const QString& actionName,
                              const QString& defaultCaption, const QString& imageName)
{
    auto item = CreateItem(name, parentName, defaultCaption, imageName);
    item->SetActionName(actionName);
    return Add(std::move(item));
}

TZentMenuItem* TZentMenu::AddSubItem(const QString& name, const QString& parentName, const QString& defaultCaption,
                                     const QString& imageName)
{
    auto item = CreateItem(name, parentName, defaultCaption, imageName);
    item->SetIsSubItem(true);
    return Add(std::move(item));
}

TZentMenuItem* TZentMenu::AddSeparator(const QString& parentName)
{
    auto item = CreateItem({}, parentName, {}, {});
    item->SetIsSeparator(true);
    return Add(std::move(item));
}

TZentMenuItem* TZentMenu::GetItemByName(const QString& name) const
{
    return FindFirst([&](const TZentMenuItem* item) { return SameText(item->GetName(), name); });
}

int TZentMenu::ChildCount(const QString& name) const
{
    return int(std::count_if(begin(), end(), [&](auto* item) { return SameText(item->GetParentName(), name); }));
}

std::unique_ptr<TZentMenuItem> TZentMenu::CreateItem(const QString& name, const QString& parentName,
                                                     const QString& defaultCaption, const QString& imageName) const
{
    Assert(parentName.isEmpty() || GetItemByName(parentName));
    auto item = std::make_unique<TZentMenuItem>();
    item->SetName(name);
    item->SetParentName(parentName);
    item->SetDefaultCaption(defaultCaption);
    item->SetImageName(imageName);
    return item;
}
