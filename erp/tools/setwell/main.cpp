#include "erp/tools/setwell/Principal.h"

int main(int argc, char** argv)
{
    return RunTool(argc, argv, "pngToolsOptions", [](const TSettings& settings) {
        return std::make_unique<TFrmPrincipal>(settings, TToolVersion{PROGRAM_VERSION, PROGRAM_REVISION});
    });
}
