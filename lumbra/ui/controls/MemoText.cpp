#include "lumbra/ui/controls/MemoText.h"

#include <QPlainTextEdit>
#include <QTextBlock>

#include <vector>

namespace {

/// Where an unusual break stood in the loaded text. As a format it moves with the break, and undo brings it back.
constexpr int OffsetProperty = QTextFormat::UserProperty;

QStringView UsualBreakOf(const QString& text)
{
    for (const QStringView lineBreak : {QStringView(u"\r\n"), QStringView(u"\n"), QStringView(u"\r")}) {
        if (text.contains(lineBreak))
            return lineBreak;
    }
    return u"\n";
}

/// Empty where no break begins.
QStringView BreakAt(QStringView text, qsizetype offset)
{
    switch (text[offset].unicode()) {
    case u'\r': return text.sliced(offset, text.sliced(offset).startsWith(u"\r\n") ? 2 : 1);
    case u'\n':
    case QChar::LineSeparator:
    case QChar::ParagraphSeparator:
    case 0xFDD0:
    case 0xFDD1: return text.sliced(offset, 1);
    default: return {};
    }
}

QStringView LastBreaks(QStringView text)
{
    qsizetype start = text.size();
    while (start > 0 && !BreakAt(text, start - 1).isEmpty())
        --start;
    return text.sliced(start);
}

struct TUnusualBreak {
    /// In the document, of the line behind the break.
    int Position;
    qsizetype Offset;
};

void Mark(QTextDocument& document, const std::vector<TUnusualBreak>& breaks)
{
    document.setUndoRedoEnabled(false);
    QTextCursor cursor(&document);
    cursor.beginEditBlock();
    for (const TUnusualBreak& each : breaks) {
        QTextCharFormat format;
        format.setProperty(OffsetProperty, int(each.Offset));
        cursor.setPosition(each.Position);
        cursor.setBlockCharFormat(format);
    }
    cursor.endEditBlock();
    document.setUndoRedoEnabled(true);
}

} // namespace

void LoadMemoText(QPlainTextEdit& edit, const QString& text)
{
    const QStringView usual = UsualBreakOf(text);
    std::vector<TUnusualBreak> unusual;
    QString shown;
    shown.reserve(text.size());
    for (qsizetype offset = 0; offset < text.size();) {
        const QStringView lineBreak = BreakAt(text, offset);
        shown += lineBreak.isEmpty() ? text[offset] : QChar(u'\n');
        if (!lineBreak.isEmpty() && lineBreak != usual)
            unusual.push_back({int(shown.size()), offset});
        offset += std::max<qsizetype>(lineBreak.size(), 1);
    }
    // A new text gets the format at the caret, which may be a mark of the former text.
    edit.moveCursor(QTextCursor::Start);
    edit.setCurrentCharFormat({});
    edit.setPlainText(shown);
    if (!unusual.empty())
        Mark(*edit.document(), unusual);
}

QString EditedMemoText(const QTextDocument& document, const QString& loaded)
{
    const QString usual = UsualBreakOf(loaded).toString();
    // Shift+Enter types a line separator.
    const auto textOf = [&](const QTextBlock& line) { return line.text().replace(QChar::LineSeparator, usual); };
    QString text = textOf(document.begin());
    int lastOffset = -1;
    for (QTextBlock line = document.begin().next(); line.isValid(); line = line.next()) {
        // What is typed behind a marked break inherits its mark, so only the first break with a mark counts.
        const QVariant offset = line.charFormat().property(OffsetProperty);
        if (offset.isValid() && offset.toInt() > lastOffset) {
            lastOffset = offset.toInt();
            text += BreakAt(loaded, lastOffset);
        } else {
            text += usual;
        }
        text += textOf(line);
    }
    return text;
}

QString WithoutTypedEnd(const QString& text, const QString& former)
{
    const QStringView end = LastBreaks(text);
    const QStringView formerEnd = LastBreaks(former);
    if (formerEnd.startsWith(end))
        return text;
    return text.chopped(end.size()) + (end.startsWith(formerEnd) ? formerEnd.toString() : QString());
}

qsizetype LongestRun(QStringView text, QStringView breaks)
{
    qsizetype longest = 0;
    qsizetype start = 0;
    for (qsizetype at = 0; at <= text.size(); ++at) {
        if (at < text.size() && !breaks.contains(text[at]))
            continue;
        longest = std::max(longest, at - start);
        start = at + 1;
    }
    return longest;
}
