#include "lumbra/binding/Progress.h"

namespace {

class TProgress final : public IProgress {
public:
    void DoProgress(const QString& /*message*/, qint64 /*value*/, qint64 /*total*/) override {}
};

TProgress SilentReceiver;
IProgress* Receiver = nullptr;

} // namespace

IProgress& GetProgress()
{
    return Receiver ? *Receiver : SilentReceiver;
}

void SetProgress(IProgress* receiver)
{
    Receiver = receiver;
}
