#pragma once

#include <QStringList>

/// The words that are quoted where a name might be taken for one: in upper case, sorted.
const QStringList& SQLKeywords();
bool IsSQLKeyword(QStringView word);

/// Whether the grammar takes this token as a name: a word, keywords included, or one quoted text on one line.
bool IsValidIdentifier(QStringView text);
