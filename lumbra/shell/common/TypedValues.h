#pragma once

#include <QVariant>

/// The value that a user means by a text typed at a prompt. In this order: NULL in any case; the inside of
/// single quotes, as it stands; the bytes of x'0A0B'; the text itself when it has leading zeros; a whole number;
/// a number as the user's locale writes it; the text itself. A damaged blob literal raises EConvertError.
QVariant TextToVariant(const QString& text);
