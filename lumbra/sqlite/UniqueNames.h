#pragma once

#include <QStringList>

/// Names that fields can have: one that is empty, or taken in any case, gets "_1", "_2" and so on.
QStringList UniqueNames(const QStringList& names);
