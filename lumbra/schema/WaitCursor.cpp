#include "lumbra/schema/WaitCursor.h"

namespace {

int WaitDepth = 0;

} // namespace

THook<void(bool)>& WaitCursorHook()
{
    static THook<void(bool)> hook([](bool) {});
    return hook;
}

void BeginWaitCursor()
{
    if (WaitDepth++ == 0)
        WaitCursorHook()(true);
}

void EndWaitCursor()
{
    if (WaitDepth > 0 && --WaitDepth == 0)
        WaitCursorHook()(false);
}
