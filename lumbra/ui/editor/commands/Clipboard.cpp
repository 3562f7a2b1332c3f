#include "lumbra/ui/editor/commands/Clipboard.h"

#include <QClipboard>
#include <QGuiApplication>
#include <QMimeData>

QString WithLfBreaks(QString text)
{
    return text.replace("\r\n", "\n").replace(u'\r', u'\n');
}

void WriteClipboard(const TClipboardBlock& block)
{
    auto data = std::make_unique<QMimeData>();
    data->setText(WithLfBreaks(block.Text));
    data->setData(BlockClipboardFormat, char(block.Mode.value_or(smNormal)) + block.Text.toUtf8() + '\0');
    QGuiApplication::clipboard()->setMimeData(data.release());
}

bool ClipboardHasText()
{
    const QMimeData* data = QGuiApplication::clipboard()->mimeData();
    return data && data->hasText();
}

TClipboardBlock ReadClipboard()
{
    const QMimeData* data = QGuiApplication::clipboard()->mimeData();
    if (!data)
        return {};
    TClipboardBlock block{data->text(), std::nullopt};
    // Any program can offer the format.
    const QByteArray own = data->data(BlockClipboardFormat);
    if (!own.isEmpty() && quint8(own.front()) <= smColumn)
        block.Mode = TSynSelectionMode(own.front());
    return block;
}
