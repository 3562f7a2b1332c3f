#include "erp/foundation/frame/ServiceThread.h"

using namespace std::chrono_literals;

// The smallest service there can be, for the tests of the frame and of the watchdog. It plays corvane.
int main(int argc, char** argv)
{
    const auto setup = [](TServiceThread& thread) {
        thread.Log("running " PROGRAM_VERSION);
        thread.AddTimer("CORVANE", [&thread] {
            thread.Log("pausing");
            thread.Pause(1h);
            thread.Log("finished its work");
        });
    };
    return RunService(argc, argv, {TEnumSistema::Corvane, PROGRAM_VERSION, "Sample " PROGRAM_VERSION}, {setup});
}
