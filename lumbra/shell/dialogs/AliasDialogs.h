#pragma once

#include <QStringList>

#include <optional>

// Both questions answer nothing when the user cancels. Main thread only.

/// Asks for the alias of a database. The proposal is always accepted, also when it is among the used ones.
std::optional<QString> PickAlias(const QString& proposal, const QStringList& usedAliases);

/// Asks for one of the aliases.
std::optional<QString> SelectAttachedDatabase(const QStringList& aliases);
