#include "erp/tools/common/ToolMain.h"
#include "erp/tools/linkprobe/Principal.h"

int main(int argc, char** argv)
{
    return RunTool(argc, argv, "pngConnection",
                   [](const TSettings& settings) { return std::make_unique<TForm1>(settings); });
}
