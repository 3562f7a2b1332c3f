#pragma once

#include "lumbra/sql/grammar/BaseParser.h"

/// Parses the text. If that fails only because of "//" comments, which the editor allows and SQLite doesn't, the
/// answer is the parse of the text rebuilt from its tokens. Those are then exactly `ScanWithoutSlashComments(sql)`.
std::unique_ptr<TSQLiteBaseParser> ParseLeniently(const QString& sql);

/// The tokens of the text, without the end of the text and without all from a "//" to the next tab or line break.
std::vector<TSymbol> ScanWithoutSlashComments(QStringView sql);
