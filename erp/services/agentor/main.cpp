#include "erp/services/agentor/Agentor.h"

int main(int argc, char** argv)
{
    return RunService(argc, argv, {TEnumSistema::Agentor, PROGRAM_VERSION, PROGRAM_DESCRIPTION}, {SetUpAgentor});
}
