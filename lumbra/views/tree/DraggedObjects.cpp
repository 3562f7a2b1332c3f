#include "lumbra/views/tree/DraggedObjects.h"

#include "lumbra/schema/model/Metadata.h"

#include <QDropEvent>

QList<QObject*> TDraggedObjects::TContent::GetObjects() const
{
    QList<QObject*> objects(Objects.begin(), Objects.end());
    objects.removeAll(nullptr);
    return objects;
}

std::unique_ptr<TDraggedObjects> TDraggedObjects::Of(const QList<QObject*>& items)
{
    TDLSQLiteMetadata* source = items.isEmpty() ? nullptr : GetOwningMetadata(items.first());
    const auto isObject = [source](QObject* item) {
        return GetSchemaObject(item) == item && GetOwningMetadata(item) == source;
    };
    if (!source || !std::ranges::all_of(items, isObject))
        return nullptr;
    auto dragged = std::make_unique<TDraggedObjects>();
    dragged->FContent = {source, {items.begin(), items.end()}};
    // Window systems start no drag without a format.
    dragged->setData("application/x-lumbra-objects", {});
    return dragged;
}

const TDraggedObjects* TDraggedObjects::In(const QDropEvent& event)
{
    return dynamic_cast<const TDraggedObjects*>(event.mimeData());
}
