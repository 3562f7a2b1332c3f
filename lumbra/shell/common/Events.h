#pragma once

#include "platform/rtl/Method.h"

#include <QList>
#include <QString>

using TObjectArray = QList<QObject*>;

/// Sender, the selected objects, the database that they come from and the one that they go to.
using TCopyObjectsEvent = TMethodOf<QObject*, const TObjectArray&, QObject*, QObject*>;

/// Sender and the name of a file.
using TFileEvent = TMethodOf<QObject*, const QString&>;
