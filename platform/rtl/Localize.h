#pragma once

#include "platform/rtl/Format.h"
#include "platform/rtl/Hook.h"

/// Where the language files take over. Until then every text stays English.
THook<QString(const QString&)>& LocalizeHook();

/// The user's form of an English text.
QString Localize(const QString& text);

/// The user's form of an English format text, filled by Format.
template <class First, class... Others>
QString Localize(const QString& format, const First& first, const Others&... others)
{
    return Format(Localize(format), first, others...);
}
