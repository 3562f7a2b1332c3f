#pragma once

#include "lumbra/sql/model/Elements.h"

/// The one statement of the text, exactly as it stands. Raises "Parsing unsuccessful: " and the lines that lead up to
/// the first error, of which there are none when the text holds several statements.
std::unique_ptr<TSQLStmt> ParseSingleStatement(const QString& sql);

/// Raises "Parsing unsuccessful: " and the details.
[[noreturn]] void FailParsing(const QString& details);
