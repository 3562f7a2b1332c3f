#include "erp/services/watchpost/Installer.h"
#include "erp/services/watchpost/Watchpost.h"

#include <string_view>

int main(int argc, char** argv)
{
    if (argc == 3 && std::string_view(argv[1]) == "--install")
        return RunInstaller(argc, argv, QString::fromLocal8Bit(argv[2]));
    return RunService(argc, argv, {TEnumSistema::Watchpost, PROGRAM_VERSION, PROGRAM_DESCRIPTION}, {SetUpWatchpost});
}
