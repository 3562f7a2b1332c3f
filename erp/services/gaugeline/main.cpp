#include "erp/services/gaugeline/Gaugeline.h"

int main(int argc, char** argv)
{
    return RunService(argc, argv, {TEnumSistema::Gaugeline, PROGRAM_VERSION, PROGRAM_DESCRIPTION}, {SetUpGaugeline});
}
