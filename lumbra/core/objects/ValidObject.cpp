#include "lumbra/core/objects/ValidObject.h"

#include "lumbra/core/logging/Logging.h"
#include "platform/rtl/Format.h"

#include <QSet>

#include <mutex>

namespace {

struct TLiveObjects {
    std::mutex Lock;
    QSet<quintptr> Keys;
};

/// Not the address itself, which would hide a forgotten object from leak checkers.
quintptr KeyOf(const TValidObject* object)
{
    return ~reinterpret_cast<quintptr>(object);
}

/// Never destroyed: static objects may end after any other static has.
TLiveObjects& LiveObjects()
{
    static auto* live = new TLiveObjects;
    return *live;
}

} // namespace

TValidObject::TValidObject()
{
    const std::scoped_lock lock(LiveObjects().Lock);
    LiveObjects().Keys.insert(KeyOf(this));
}

TValidObject::~TValidObject()
{
    const std::scoped_lock lock(LiveObjects().Lock);
    LiveObjects().Keys.remove(KeyOf(this));
}

QString CheckValidObject(const TValidObject* object, QAnyStringView className, QAnyStringView context)
{
    const std::scoped_lock lock(LiveObjects().Lock);
    if (!object || LiveObjects().Keys.contains(KeyOf(object)))
        return {};
    return Format("Error 100224. Accessing destroyed object. [%s] [%s]", className.toString(), context.toString());
}

bool IsObjectValid(const TValidObject* object, QAnyStringView className, QAnyStringView context)
{
    const QString reason = CheckValidObject(object, className, context);
    if (!reason.isEmpty())
        TLogging::Log("***** " + reason);
    return reason.isEmpty();
}

void CheckObjectValid(const TValidObject* object, QAnyStringView className, QAnyStringView context)
{
    IsObjectValid(object, className, context);
}
