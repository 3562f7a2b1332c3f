#include "lumbra/schema/design/Blanks.h"

#include "lumbra/schema/design/DesignChange.h"
#include "platform/rtl/Localize.h"
#include "platform/rtl/Text.h"

#include <algorithm>

namespace {

QStringList BlankName(const TDesignable& object)
{
    return object.GetDesignedName().Name.isEmpty() ? QStringList{Localize("The name is missing.")} : QStringList();
}

QStringList BlanksOfTriggers(const TObjectList* triggers)
{
    QStringList blanks;
    for (const TSQLiteTriggerInfo* trigger : ItemsAs<TSQLiteTriggerInfo>(triggers)) {
        if (UnquoteIdentifier(trigger->GetTriggerName()).isEmpty())
            blanks += Localize("A trigger has no name.");
        if (Trim(trigger->GetTriggerBody()).isEmpty())
            blanks += Localize("The trigger %s has no body. Give it one, or delete it.", trigger->GetTriggerName());
    }
    return blanks;
}

QStringList BlanksOf(const TSQLiteTableInfo& table)
{
    QStringList blanks = BlankName(table);
    if (table.GetFieldNames().contains(QString()))
        blanks += Localize("A column has no name.");
    for (const TSQLiteIndexInfo* index : table.SQLiteIndexes()) {
        if (UnquoteIdentifier(index->GetIndexName()).isEmpty())
            blanks += Localize("An index has no name.");
    }
    for (const TSQLiteForeignKeyInfo* key : *table.GetForeignKeys()) {
        if (key->GetParentTableName().isEmpty())
            blanks += Localize("A foreign key has no parent table. Give it one, or delete it.");
    }
    return blanks + BlanksOfTriggers(table.GetTriggers());
}

QStringList BlanksOf(const TSQLiteViewInfo& view)
{
    return BlankName(view) + BlanksOfTriggers(view.GetTriggers());
}

QStringList BlanksOf(const TSQLiteVirtualTableInfo& table)
{
    return BlankName(table);
}

template <class Object>
void RefuseNewBlanks(const Object* source, const Object& design)
{
    for (const QString& blank : BlanksOf(design)) {
        if (!source || !BlanksOf(*source).contains(blank))
            throw EDesignRefused(blank);
    }
}

bool DeletesColumn(const TSQLiteTableInfo& source, const TSQLiteTableInfo& design)
{
    const auto isStored = [](const TSQLiteFieldInfo* field) { return field->StoredName.has_value(); };
    return std::ranges::count_if(design.SQLiteFields(), isStored) < source.GetFields()->Count();
}

} // namespace

void CheckNoBlanks(const TSQLiteTableInfo* source, const TSQLiteTableInfo& design)
{
    RefuseNewBlanks(source, design);
    // A deleted column takes its foreign key along, by leaving that empty.
    const auto isEmpty = [](const TSQLiteForeignKeyInfo* key) { return key->GetChildKey()->IsEmpty(); };
    if (design.GetForeignKeys()->FindFirst(isEmpty) && !(source && DeletesColumn(*source, design)))
        throw EDesignRefused(Localize("A foreign key has no child key. Give it one, or delete it."));
}

void CheckNoBlanks(const TSQLiteViewInfo* source, const TSQLiteViewInfo& design)
{
    RefuseNewBlanks(source, design);
}

void CheckNoBlanks(const TSQLiteVirtualTableInfo* source, const TSQLiteVirtualTableInfo& design)
{
    RefuseNewBlanks(source, design);
}
