#pragma once

#include <QVariant>

#include <optional>

/// The value of a text that says itself what it is: NULL in any case; the inside of single quotes, as it stands; the
/// bytes of x'0A0B'. None for any other text. A damaged blob literal raises EConvertError.
std::optional<QVariant> TryReadLiteral(const QString& text);

/// The value that a user means by a text typed at a prompt, for a place that has no type of its own. In this order: a
/// literal as above; the text itself when it has leading zeros; a whole number; a number as the user's locale writes
/// it; the text itself.
QVariant TextToVariant(const QString& text);
