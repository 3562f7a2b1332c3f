#include "erp/services/corvane/Corvane.h"

int main(int argc, char** argv)
{
    return RunService(argc, argv, {TEnumSistema::Corvane, PROGRAM_VERSION, PROGRAM_DESCRIPTION}, {SetUpCorvane});
}
