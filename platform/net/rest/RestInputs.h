#pragma once

#include <QByteArrayList>
#include <QVariant>

/// One input of a method. Its value is an int, a bool, a QString, or the array as JSON text in a QByteArray.
struct TRestInput {
    enum class TType { Integer, Boolean, Text, JsonArray };

    QString Name;
    TType Type = TType::Integer;
};

/// The inputs of a call in their order: first the values of its address, already decoded, then those of its body.
/// Raises EConvertError when they do not fit; the message never shows a value, which may be a password.
QVariantList ReadRestInputs(const QList<TRestInput>& inputs, QStringList addressValues, const QByteArray& body);
