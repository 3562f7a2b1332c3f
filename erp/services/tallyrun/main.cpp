#include "erp/desktop/DesktopMode.h"
#include "erp/services/tallyrun/Tallyrun.h"

int main(int argc, char** argv)
{
    return RunServiceOrDesktop(argc, argv, {TEnumSistema::Tallyrun, PROGRAM_VERSION, PROGRAM_DESCRIPTION},
                               {SetUpTallyrun});
}
