#include "platform/ui/Control.h"

#include <QTextDocument>

QString PlainToolTip(const QString& text)
{
    return Qt::mightBeRichText(text) ? Qt::convertFromPlainText(text, Qt::WhiteSpaceNormal) : text;
}

QString StripAccelerators(const QString& caption)
{
    QString text;
    for (qsizetype i = 0; i < caption.size(); ++i) {
        if (caption[i] != u'&')
            text += caption[i];
        else
            text += ++i < caption.size() ? caption[i] : u'_';
    }
    return text;
}
