#include "platform/data/Fields.h"

#include "platform/data/DataSet.h"
#include "platform/rtl/Localize.h"
#include "platform/rtl/Text.h"

TFields::~TFields()
{
    qDeleteAll(std::exchange(FItems, {}));
}

TField& TFields::operator[](int index) const
{
    CheckIndex(index, GetCount());
    return *FItems[index];
}

int TFields::IndexOf(const TField& field) const
{
    return int(FItems.indexOf(&field));
}

TField* TFields::FindField(const QString& name) const
{
    return FByFoldedName.value(UpperCase(name));
}

void TFields::CheckNewName(const QString& name) const
{
    if (FindField(name))
        throw EDatabaseError(Localize("A field named '%s' already exists", name));
}

TField& TFields::Add(std::unique_ptr<TField> field)
{
    FDataSet.CheckInactive();
    CheckNewName(field->GetFieldName());
    field->FDataSet = &FDataSet;
    FByFoldedName.insert(UpperCase(field->GetFieldName()), field.get());
    FItems.append(field.release());
    return *FItems.last();
}

void TFields::Remove(TField& field)
{
    FDataSet.CheckInactive();
    Assert(FItems.removeOne(&field), "The field belongs to another dataset");
    FByFoldedName.remove(UpperCase(field.GetFieldName()));
    delete &field;
}

void TFields::Clear()
{
    FDataSet.CheckInactive();
    FByFoldedName.clear();
    qDeleteAll(std::exchange(FItems, {}));
}

void TFields::Move(TField& field, int index)
{
    const int from = IndexOf(field);
    Assert(from >= 0, "The field belongs to another dataset");
    const int to = std::clamp(index, 0, GetCount() - 1);
    if (from == to)
        return;
    FItems.move(from, to);
    field.LayoutChanged();
}

void TFields::Rename(TField& field, const QString& name)
{
    FDataSet.CheckInactive();
    if (!SameText(name, field.FFieldName))
        CheckNewName(name);
    FByFoldedName.remove(UpperCase(field.FFieldName));
    FByFoldedName.insert(UpperCase(name), &field);
    field.FFieldName = name;
}

void TFields::Bind()
{
    for (int i = 0; i < GetCount(); ++i)
        FItems[i]->FValueIndex = i;
}

void TFields::Unbind()
{
    for (TField* field : std::as_const(FItems))
        field->FValueIndex = -1;
}
