#pragma once

#include "erp/services/tallyrun/StationRun.h"

/// The reversals of one station that the API has handed over and that are not in the ERP yet. The API names each only
/// once, so they are kept in a file of the home folder, one GUID a line, and also in the station's memory in case the
/// disk is full. A file that cannot be read raises and stays as it is; one that cannot be written is logged.
class TEstornosPendentes {
public:
    explicit TEstornosPendentes(const TStationRun& run);

    const QList<qint64>& Get() const { return FRun.Memory.Estornos; }
    void Set(QList<qint64> guids);

private:
    void Save() const;

    const TStationRun& FRun;
    const QString FFileName;
};
