#pragma once

#include <QMimeData>
#include <QPointer>

#include <memory>

class QDropEvent;

/// Tables and views of one database while they are dragged in the tree. The drag owns it; it means nothing to
/// other programs. Main thread only.
class TDraggedObjects : public QMimeData {
public:
    /// Another program may change the file meanwhile, so each of these may end.
    struct TContent {
        QPointer<QObject> Source;
        QList<QPointer<QObject>> Objects;

        /// Those that are left.
        QList<QObject*> GetObjects() const;
    };

    /// Null unless all the items are tables or views of one database.
    static std::unique_ptr<TDraggedObjects> Of(const QList<QObject*>& items);
    /// Null when something else is being dragged.
    static const TDraggedObjects* In(const QDropEvent& event);

    const TContent& GetContent() const { return FContent; }

private:
    TContent FContent;
};
