#include "lumbra/sqlite/BaseDatabase.h"

#include "platform/rtl/Guard.h"

void TBaseDatabase::SetConnected(bool value)
{
    if (value == GetConnected())
        return;
    if (value) {
        BeforeConnect(this);
        DoConnect();
        AfterConnect(this);
        return;
    }
    CheckCanDisconnect();
    BeforeDisconnect(this);
    DisconnectObservers.Notify(this);
    DoDisconnect();
    AfterDisconnect(this);
}

void TBaseDatabase::SetAliasName(const QString& value)
{
    if (value == FAliasName)
        return;
    FAliasName = value;
    OnRenameAlias(this);
}

void TBaseDatabase::Shutdown() noexcept
{
    AnnounceDestruction();
    Guard([this] { Close(); });
    if (GetConnected())
        DoDisconnect();
}
