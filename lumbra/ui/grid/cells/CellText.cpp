#include "lumbra/ui/grid/cells/CellText.h"

#include "lumbra/ui/controls/Links.h"
#include "platform/rtl/Text.h"

#include <QRegularExpression>

#include <cmath>

QString ShortenUnbrokenText(const QString& text)
{
    constexpr qsizetype Longest = 1024;
    const auto isBreak = [](QChar c) { return c == u' ' || c == u'\r' || c == u'\n'; };
    if (text.size() <= Longest || std::ranges::any_of(QStringView(text).first(Longest), isBreak))
        return text;
    return text.first(Longest) + "(...)";
}

QString WrapHintText(QString text)
{
    constexpr qsizetype Width = 80;
    qsizetype lineStart = 0;
    qsizetype lastSpace = -1;
    for (qsizetype i = 0; i < text.size(); ++i) {
        if (text[i] == u'\r' || text[i] == u'\n')
            lineStart = i + 1;
        else if (text[i] == u' ')
            lastSpace = i;
        if (i - lineStart >= Width && lastSpace >= lineStart) {
            text.replace(lastSpace, 1, CrLf);
            lineStart = lastSpace + CrLf.size();
            ++i;
        }
    }
    return text;
}

/// Answers the height of all lines.
static qreal LayOutLines(QTextLayout& layout, int width, QTextOption::WrapMode wrap)
{
    QTextOption option;
    option.setWrapMode(wrap);
    layout.setTextOption(option);
    qreal height = 0;
    layout.beginLayout();
    for (QTextLine line = layout.createLine(); line.isValid(); line = layout.createLine()) {
        line.setLineWidth(width);
        line.setPosition({0, height});
        height += line.height();
    }
    layout.endLayout();
    return height;
}

int WrappedHeight(const QString& text, const QFont& font, int width)
{
    QTextLayout layout(QString(text).replace(u'\n', QChar::LineSeparator), font);
    return int(std::ceil(LayOutLines(layout, width, CellWrapMode)));
}

bool TLinkedText::HasLinks(const QString& text)
{
    return text.contains(u':') && text.contains(LinkPattern());
}

TLinkedText::TLinkedText(const QString& text, const QFont& font, const QRect& rect, QTextOption::WrapMode wrap)
    : FLayout(QString(text).replace(u'\n', QChar::LineSeparator), font)
{
    for (const QRegularExpressionMatch& match : LinkPattern().globalMatch(text))
        FLinks.append({int(match.capturedStart()), int(match.capturedLength()), {}});

    const qreal height = LayOutLines(FLayout, rect.width(), wrap);
    FLayout.setPosition({qreal(rect.left()), rect.top() + std::max<qreal>((rect.height() - height) / 2, 0)});
}

void TLinkedText::Draw(QPainter& painter, const QColor& linkColor)
{
    for (QTextLayout::FormatRange& link : FLinks) {
        link.format.setFontUnderline(true);
        link.format.setForeground(linkColor);
    }
    FLayout.draw(&painter, {}, FLinks);
}

QUrl TLinkedText::LinkAt(QPoint position) const
{
    const QPointF inside = position - FLayout.position();
    for (int index = 0; index < FLayout.lineCount(); ++index) {
        const QTextLine line = FLayout.lineAt(index);
        if (!line.naturalTextRect().contains(inside))
            continue;
        const int character = line.xToCursor(inside.x(), QTextLine::CursorOnCharacter);
        for (const QTextLayout::FormatRange& link : FLinks)
            if (character >= link.start && character < link.start + link.length)
                return QUrl(FLayout.text().sliced(link.start, link.length).section(QChar::LineSeparator, 0, 0));
    }
    return {};
}
