#include "lumbra/schema/items/Columns.h"

#include "platform/rtl/Text.h"

namespace {

TColumnId LastColumnId = 0;

} // namespace

TBaseFieldInfo::TBaseFieldInfo() : FId(++LastColumnId) {}

void TBaseFieldInfo::SetFieldName(const QString& value)
{
    if (value == FFieldName)
        return;
    const QString oldName = std::exchange(FFieldName, value);
    OnRename(this, oldName, FFieldName);
    NotifyPropertyChanged(QStringLiteral("FieldName"));
}

QString TBaseFieldInfo::GetFullSQLType() const
{
    if (FSize.isEmpty())
        return FSQLType;
    return FSQLType + '(' + FSize + (FPrecision.isEmpty() ? QString() : ", " + FPrecision) + ')';
}

void TBaseFieldInfo::CopyProperties(const QObject* source)
{
    const auto& column = *CheckedCast<const TBaseFieldInfo>(source);
    FId = column.FId;
    StoredName = column.StoredName;
    TCloneableItem::CopyProperties(source);
}

TColumnChange::TColumnChange(const TZentObjectList<TBaseFieldInfo>& columns, const TBaseFieldInfo* renamed,
                             const QString& oldName)
{
    for (const TBaseFieldInfo* column : columns) {
        FNames.insert(column->GetId(), column->GetFieldName());
        // Expressions have no name, and neither has a column that was just added: they are not the same.
        const QString& formerName = column == renamed ? oldName : column->GetFieldName();
        if (formerName.isEmpty())
            continue;
        // Of two columns with one name, the older is the one that entries were written for.
        TColumnId& id = FIdsByFormerName[LowerCase(formerName)];
        if (id == 0 || column->GetId() < id)
            id = column->GetId();
    }
}

TColumnChange TColumnChange::Renamed(const TZentObjectList<TBaseFieldInfo>& columns, const TBaseFieldInfo& column,
                                     const QString& oldName)
{
    return {columns, &column, oldName};
}

TColumnChange TColumnChange::Deleted(const TZentObjectList<TBaseFieldInfo>& columns, const TBaseFieldInfo& column)
{
    TColumnChange change = Refilled(columns);
    change.FDeleted = column.GetId();
    return change;
}

TColumnChange TColumnChange::Refilled(const TZentObjectList<TBaseFieldInfo>& columns)
{
    return {columns, nullptr, {}};
}

std::optional<QString> TColumnChange::Follow(const QString& name, TColumnId& link) const
{
    if (!FNames.contains(link))
        link = FIdsByFormerName.value(LowerCase(name));
    if (link == 0)
        return name;
    return link == FDeleted ? std::nullopt : std::optional(FNames.value(link));
}

void TColumnChange::ApplyTo(TZentObjectListBase& entries) const
{
    for (TBaseIndexFieldInfo* entry : ItemsAs<TBaseIndexFieldInfo>(&entries)) {
        TColumnId link = entry->FColumn;
        if (const std::optional<QString> name = Follow(entry->GetFieldName(), link)) {
            entry->SetFieldName(*name);
            entry->FColumn = link;
        } else {
            entries.Remove(entry);
        }
    }
}

void TBaseIndexFieldInfo::SetFieldName(const QString& value)
{
    if (value != FFieldName)
        Unlink();
    ChangeProperty(FFieldName, value, "FieldName");
}

void TBaseIndexFieldInfo::CopyProperties(const QObject* source)
{
    FColumn = CheckedCast<const TBaseIndexFieldInfo>(source)->FColumn;
    TCloneableItem::CopyProperties(source);
}

QString GetEntriesDisplay(const TZentObjectListBase& entries)
{
    QStringList texts;
    for (const TBaseIndexFieldInfo* entry : ItemsAs<TBaseIndexFieldInfo>(&entries))
        texts.append(entry->GetDisplay());
    return texts.join(u", ");
}

TColumnNames::TColumnNames(std::function<void()> onChange)
{
    OnChange = [onChange = std::move(onChange)](QObject*) { onChange(); };
}

QString TColumnNames::GetDisplay() const
{
    QStringList texts;
    for (const QString& name : Lines())
        texts.append(QuoteNameIfNeeded(name));
    return texts.join(u", ");
}

void TColumnNames::Follow(const TColumnChange& change)
{
    const QList<TColumnId> links = FLinkedLines == Lines() ? FLinks : QList<TColumnId>();
    FLinks.clear();
    FLinkedLines.clear();
    for (int index = 0; index < Count(); ++index) {
        TColumnId link = links.value(index);
        if (const std::optional<QString> name = change.Follow(Get(index), link)) {
            FLinks.append(link);
            FLinkedLines.append(*name);
        }
    }
    if (FLinkedLines != Lines())
        SetLines(FLinkedLines);
}

void TColumnNames::CopyLinks(const TColumnNames& source)
{
    FLinks = source.FLinks;
    FLinkedLines = source.FLinkedLines;
}
