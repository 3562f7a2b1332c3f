#include "platform/rtl/Component.h"

#include <QPointer>

TComponent::~TComponent()
{
    AnnounceDestruction();
    FWatches.clear();
    // Qt frees children oldest first, but the newer ones are those that refer to the older.
    const QList<TComponent*> components = Components();
    for (const auto& component : QList<QPointer<TComponent>>(components.rbegin(), components.rend()))
        delete component.data();
}

QList<TComponent*> TComponent::Components() const
{
    return findChildren<TComponent*>(Qt::FindDirectChildrenOnly);
}

void TComponent::FreeNotification(QObject* other)
{
    if (!other)
        return;
    FWatches[other].Watch(other, [this, other] {
        FWatches.erase(other);
        Notification(other);
    });
}

void TComponent::RemoveFreeNotification(QObject* other)
{
    FWatches.erase(other);
}
