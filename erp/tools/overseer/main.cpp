#include "erp/tools/overseer/Principal.h"

int main(int argc, char** argv)
{
    return RunTool(argc, argv, "pngMonitor", [](const TSettings& settings) {
        return std::make_unique<TFrmPrincipal>(settings, TToolVersion{PROGRAM_VERSION, PROGRAM_REVISION});
    });
}
