#pragma once

#include <QStringView>

/// Whether the script would once more change the records that the former one has changed. Also where another statement
/// of it has been corrected since. Tables that the script makes anew, and what it rolls back, are the same each time.
bool RepeatsChange(QStringView script, QStringView former);
