#pragma once

#include "platform/rtl/Component.h"
#include "platform/rtl/Observers.h"

/// A connection to a source of tables: what SQLite files and the other data sources have in common.
/// Main thread. The destructor of each concrete class calls Shutdown.
class TBaseDatabase : public TComponent {
    Q_OBJECT
    Q_PROPERTY(bool Connected READ GetConnected WRITE SetConnected)
    Q_PROPERTY(TNotifyEvent BeforeConnect MEMBER BeforeConnect)
    Q_PROPERTY(TNotifyEvent AfterConnect MEMBER AfterConnect)
    Q_PROPERTY(TNotifyEvent BeforeDisconnect MEMBER BeforeDisconnect)
    Q_PROPERTY(TNotifyEvent AfterDisconnect MEMBER AfterDisconnect)
    Q_PROPERTY(TNotifyEvent OnRenameAlias MEMBER OnRenameAlias)
public:
    using TComponent::TComponent;

    TNotifyEvent BeforeConnect, AfterConnect, BeforeDisconnect, AfterDisconnect, OnRenameAlias;
    /// Datasets close here: after BeforeDisconnect, while they can still write.
    TObserverList<TNotifyEvent> DisconnectObservers;

    void Open() { SetConnected(true); }
    void Close() { SetConnected(false); }
    virtual bool GetConnected() const = 0;
    void SetConnected(bool value);

    const QString& GetAliasName() const { return FAliasName; }
    void SetAliasName(const QString& value);

    virtual bool GetInTransaction() const = 0;
    virtual void BeginTransaction() = 0;
    virtual void Commit() = 0;
    virtual void Rollback() = 0;
    virtual bool TableExists(const QString& tableName) = 0;
    virtual void DropTable(const QString& tableName) = 0;
    virtual void DropView(const QString& viewName) = 0;

protected:
    virtual void DoConnect() = 0;
    /// Ends closed whatever happens on the way.
    virtual void DoDisconnect() noexcept = 0;
    /// May refuse closing by raising, before anybody has been told of it.
    virtual void CheckCanDisconnect() const {}
    /// Closes even if a listener fails; that failure goes to the program's exception handler.
    void Shutdown() noexcept;

private:
    QString FAliasName;
};
