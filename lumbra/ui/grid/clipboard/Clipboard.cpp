#include "lumbra/ui/grid/clipboard/Clipboard.h"

#include <QClipboard>
#include <QGuiApplication>
#include <QMimeData>

bool ClipboardHasFormat(const QString& format)
{
    const QMimeData* content = QGuiApplication::clipboard()->mimeData();
    return content && content->hasFormat(format);
}

std::optional<QByteArray> GetClipboardBytes(const QString& format)
{
    if (!ClipboardHasFormat(format))
        return std::nullopt;
    return QGuiApplication::clipboard()->mimeData()->data(format);
}

void SetClipboardBytes(const QString& format, const QByteArray& bytes)
{
    auto content = std::make_unique<QMimeData>();
    content->setData(format, bytes);
    QGuiApplication::clipboard()->setMimeData(content.release());
}
