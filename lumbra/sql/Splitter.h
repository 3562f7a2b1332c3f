#pragma once

// Cuts a script into its statements, each with its ";". Semicolons in quotes and comments don't cut, and an
// unclosed quote keeps the rest of the text in one piece. Whatever follows the last statement, if only a line
// break, is a last piece. Nothing here fails, and any thread may call.

#include "lumbra/sql/StatementList.h"

#include <optional>

/// Chooses the splitter that the text needs. Recent scripts are answered from a cache.
TStatementList SplitSQL(const QString& script);

/// Knows no triggers. The pieces add up to the text: each begins right behind the previous ";".
TStatementList FastSplitSQL(const QString& script);

/// Keeps triggers whole. Every statement but the first begins at its first token, without the comments before it.
/// One that lacks its ";" ends at its last token, so it may be the last piece but one.
TStatementList SafeSplitSQL(const QString& script);

/// The size of the first statement with what stands before it, if its ";" is in the text already. Whatever text
/// may still follow cannot change the answer.
std::optional<qsizetype> ClosedStatementSize(QStringView text);

/// The statement that holds the offset, with the blanks and comments before it; right behind a final ";" the next one.
QStringView StatementAt(QStringView script, qsizetype offset);
