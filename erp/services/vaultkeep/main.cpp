#include "erp/services/vaultkeep/Vaultkeep.h"

int main(int argc, char** argv)
{
    TRunLogs runLogs;
    return RunService(argc, argv, {TEnumSistema::Vaultkeep, PROGRAM_VERSION, PROGRAM_DESCRIPTION},
                      VaultkeepThreads(runLogs));
}
