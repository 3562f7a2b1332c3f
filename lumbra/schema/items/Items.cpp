#include "lumbra/schema/items/Items.h"

#include <QScopedValueRollback>

void TCloneableItem::CopyProperties(const QObject* source)
{
    SetOwner(CheckedCast<const TCloneableItem>(source)->GetOwner());
}

std::function<void()> TCloneableItem::Notifying(const char* propertyName, const char* displayName)
{
    if (!displayName)
        return [this, propertyName] { NotifyPropertyChanged(QString::fromLatin1(propertyName)); };
    return [this, propertyName, displayName] {
        NotifyPropertyChanged(QString::fromLatin1(propertyName));
        NotifyPropertyChanged(QString::fromLatin1(displayName));
    };
}

void TMetadataBaseItem::SetReferences(const QList<QObject*>& items)
{
    if (std::ranges::equal(items, FReferences.Objects()))
        return;
    FReferences.Update([&] {
        FReferences.Clear();
        for (QObject* item : items)
            FReferences.Add(item);
    });
}

void TMetadataBaseItem::ReferencesChanged()
{
    if (FNotifyingReferences)
        return;
    const QScopedValueRollback notifying(FNotifyingReferences, true);
    NotifyPropertyChanged(QStringLiteral("References"));
}
