#pragma once

#include "platform/rtl/Text.h"

#include <QStringList>

#include <functional>
#include <optional>

// Small operations on SQL that leave the rest of the text as it is. None of them parses, and none fails.

/// The statement, ";" and a line break.
QString ScriptLine(const QString& sql);

/// Offers each bare name in an expression that may be a column, and puts what `replace` answers in its place.
QString ReplaceColumnNames(const QString& expression,
                           const std::function<std::optional<QString>(const QString& name)>& replace);
/// Without the ";" that may end it, and without blanks around it.
QString WithoutTerminator(const QString& sql);
bool SelectsStar(const QString& sql);
/// Whether a column's number stands behind ORDER BY or GROUP BY.
bool HasNumberedTerm(const QString& sql);
/// A blank in place of each line break between two tokens, and of the comments there.
QString JoinLines(const QString& sql);

// These take a CREATE text as SQLite stores it: without TEMP and IF NOT EXISTS, and the name without a schema.

/// The same object under another name, which is SQL and may have a schema.
QString WithCreatedName(const QString& storedSQL, const QString& name);
/// The text that makes the same table, index or trigger again in that schema.
QString InSchema(const QString& storedSQL, const QString& schema);
/// The same for a trigger. One that was written while its file was "main" may say so behind its ON.
QString TriggerInSchema(const QString& storedSQL, const QString& schema);
/// The schema behind a trigger's ON; empty when it names none.
QString TriggerTargetSchema(const QString& storedSQL);
/// "INSERT", "DELETE" or "UPDATE".
QString TriggerEvent(const QString& storedSQL);
/// The bare name behind a virtual table's USING.
QString VirtualTableModule(const QString& storedSQL);
/// What follows a view's AS.
QString ViewQuery(const QString& storedSQL);
