#pragma once

#include "erp/services/vaultkeep/StepContext.h"

/// What the central service is told about a station: its run log and schedule, its sizes and its server's version.
/// What cannot be found out is logged and left out, since it is often just what the report is about.
AzureTorvaleBackup BuildReport(const TStepContext& context, const TModelEstacao& estacao, const TRunLog& runLog);
