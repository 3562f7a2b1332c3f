#pragma once

#include <QJsonValue>
#include <QStringList>

/// An object or an array. Of two equal keys the last one counts.
QJsonValue JsonOf(const QByteArray& text);

/// For each object of an array, the named members ("codigo titulo.valor lista.0.nome") in one line; "?" for one that
/// is missing.
QStringList JsonLines(const QJsonValue& array, const QString& members);
