#pragma once

#include "platform/rtl/Object.h"

#include <QList>

#include <unordered_map>

/// An object with an owner that frees it; the owner is its Qt parent. It can ask to be told when
/// objects that it refers to go away. Components belong to the thread that created them.
class TComponent : public TObject {
    Q_OBJECT
public:
    Q_INVOKABLE explicit TComponent(QObject* owner = nullptr) : TObject(owner) {}
    ~TComponent() override;

    QObject* Owner() const { return parent(); }
    /// The components that this one owns, oldest first. They are freed newest first.
    QList<TComponent*> Components() const;

    QString GetName() const { return objectName(); }
    void SetName(const QString& name) { setObjectName(name); }

    /// From now on Notification is called when `other` ends.
    void FreeNotification(QObject* other);
    void RemoveFreeNotification(QObject* other);

protected:
    virtual void Notification(QObject* /*removed*/) {}

private:
    std::unordered_map<QObject*, TEndWatch> FWatches;
};
