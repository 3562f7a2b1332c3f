#pragma once

#include "erp/foundation/DataModulo.h"
#include "erp/foundation/LogTorvale.h"

/// A tool's share of the installation: the settings, its log, and the configuration database, brought up to date.
/// The main window owns it, and only the main thread uses the database. Raises when that cannot be opened.
class TToolHome {
public:
    TToolHome(TSettings settings, TEnumSistema sistema);

    const TSettings Settings;
    TLogTorvale Log;
    TFrmDM DM;

    /// Takes a controller's answer to a write, and raises EDatabaseError with the cause when it is false.
    void Check(bool stored) const;

private:
    QString FLastError;
};
