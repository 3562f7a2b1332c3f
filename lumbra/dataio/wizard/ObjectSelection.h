#pragma once

#include "lumbra/dataio/migration/ObjectOption.h"
#include "lumbra/dataio/wizard/WizardChoices.h"

#include <QSet>

class TBaseMetadata;

/// One line of the object tree: an object, or a part of the object above it.
struct TObjectNode {
    QString Text;
    QString Type;
    /// Tells it from all other nodes, also in a model that has been refreshed since.
    QString Key;
    /// Of a part; an object is checked as its parts are.
    bool Checked = false;
    QList<TObjectNode> Children = {};
};

/// The keys of the nodes that are checked, or partly so.
using TObjectSelection = QSet<QString>;

/// The tables, virtual tables and views of a model, without system and shadow tables. Those of attached files and
/// temporary ones are not checked.
QList<TObjectNode> ListObjectNodes(const TBaseMetadata& metadata, const TObjectTypes& types);
/// Removes the options that are not selected, and trims the others to their selected parts.
void ApplyObjectSelection(const TObjectSelection& selection, TObjectOptions& options);
