#pragma once

#include <QString>

#include <functional>

// Encryption keys in SQL text: behind the KEY of an ATTACH, and as the value of PRAGMA key, rekey and their hex and
// text forms. They are found in any statement of a script, whether it parses or not. Any thread may ask.

bool HoldsKey(QStringView sql);

/// Puts what `replace` answers in place of each key, which it gets as it is written, with its quotes.
QString ReplaceKeys(const QString& sql, const std::function<QString(const QString& key)>& replace);

/// The text for logs, events and messages: each key is replaced by '***'. An empty key and a parameter stay.
QString MaskKeys(const QString& sql);
