#include "tests/support/http/JsonLines.h"

#include <QJsonArray>
#include <QJsonDocument>
#include <QJsonObject>
#include <QVariant>

QJsonValue JsonOf(const QByteArray& text)
{
    const QJsonDocument document = QJsonDocument::fromJson(text);
    return document.isArray() ? QJsonValue(document.array()) : QJsonValue(document.object());
}

QStringList JsonLines(const QJsonValue& array, const QString& members)
{
    QStringList lines;
    for (const QJsonValue record : array.toArray()) {
        QStringList values;
        for (const QString& path : members.split(' ')) {
            QJsonValue value = record;
            for (const QString& name : path.split('.'))
                value = value.isArray() ? value[name.toInt()] : value[name];
            values << (value.isUndefined() ? "?" : value.toVariant().toString());
        }
        lines << values.join(' ');
    }
    return lines;
}
