#include "lumbra/ui/objecteditor/Descriptors.h"

#include "lumbra/schema/items/Identifier.h"
#include "platform/rtl/Text.h"
#include "platform/rtl/Types.h"

QStringList MemberNames(const TPropertyInfo& property)
{
    QStringList names;
    for (const TEnumItem& member : property.EnumItems())
        names.append(member.Name);
    return names;
}

void TProperty::Initialize(const TPropertyInfo& property)
{
    Name = property.Name();
    FAttributes.SetLines({"Label=" + Name});
}

bool TProperty::IsTrue(const QString& name) const
{
    return SameText(GetValue(name), "True");
}

bool TProperty::IsFalse(const QString& name) const
{
    return SameText(GetValue(name), "False");
}

bool TStringProperty::HandlesProperty(const TPropertyInfo& property)
{
    return property.Type() == QMetaType::fromType<QString>() || property.Type() == QMetaType::fromType<TIdentString>();
}

bool TFileNameProperty::HandlesProperty(const TPropertyInfo& property)
{
    return property.Type() == QMetaType::fromType<TFileName>();
}

bool TDirectoryNameProperty::HandlesProperty(const TPropertyInfo& property)
{
    return property.Type() == QMetaType::fromType<TDirectoryName>();
}

QString TBaseListProperty::GetDisplayValue(int index) const
{
    CheckIndex(index, Items.size());
    return DisplayValues.value(index, Items[index]);
}

void TPickListProperty::Initialize(const TPropertyInfo& property)
{
    TBaseListProperty::Initialize(property);
    Items = DisplayValues = MemberNames(property);
}

void TCheckListProperty::Initialize(const TPropertyInfo& property)
{
    TBaseListProperty::Initialize(property);
    Items = MemberNames(property);
}

int IndexOfChoice(const QStringList& choices, const QString& value)
{
    if (const qsizetype exact = choices.indexOf(value); exact >= 0)
        return int(exact);
    const auto alike = std::ranges::find_if(choices, [&](const QString& choice) { return SameText(choice, value); });
    return alike != choices.end() ? int(alike - choices.begin()) : -1;
}
