#pragma once

#include <QString>

// Encryption keys in SQL text: behind the KEY of an ATTACH, and as the value of PRAGMA key, rekey and their hex and
// text forms. They are found in any statement of a script, whether it parses or not. Any thread may ask.

bool HoldsKey(QStringView sql);

/// The text for logs, events and messages: each key is replaced by '***'. An empty key and a parameter stay.
QString MaskKeys(const QString& sql);
