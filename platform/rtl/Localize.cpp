#include "platform/rtl/Localize.h"

THook<QString(const QString&)>& LocalizeHook()
{
    static THook<QString(const QString&)> hook([](const QString& english) { return english; });
    return hook;
}

QString Localize(const QString& text)
{
    return LocalizeHook()(text);
}
