#pragma once

// vaultkeep backs up the stations' databases and brings the backups to the cloud:
//
//   making:   Schedule -> HORARIO_EXECUCAO -> BackupRun -> NAME_time.ZIP -> Division -> fragmento/, ARQUIVO_PARTES
//   sending:  Upload -> the contract's container -> Retention
//
// Each line is a thread, so that an upload of hours holds up no backup that falls due. The two meet only in tables,
// files and the run logs. Every step can be killed at any point and goes on from what it finds there.

#include "erp/foundation/frame/ServiceFrame.h"
#include "erp/services/vaultkeep/RunLog.h"

/// `runLogs` must outlive the threads.
std::vector<TThreadSetup> VaultkeepThreads(TRunLogs& runLogs);
