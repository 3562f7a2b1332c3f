#pragma once

#include <QTextLayout>
#include <QUrl>

/// A text without a break in its first 1024 characters is cut there, and ends in "(...)".
QString ShortenUnbrokenText(const QString& text);
/// Lines of at most 80 characters, where there are spaces to break them at.
QString WrapHintText(QString text);

/// Lines end between words, and inside one only where it is wider than the cell.
inline constexpr QTextOption::WrapMode CellWrapMode = QTextOption::WrapAtWordBoundaryOrAnywhere;
int WrappedHeight(const QString& text, const QFont& font, int width);

/// The text of one cell laid out in its rectangle, with its web and mail addresses marked.
class TLinkedText {
public:
    static bool HasLinks(const QString& text);

    TLinkedText(const QString& text, const QFont& font, const QRect& rect, QTextOption::WrapMode wrap);

    /// In the painter's pen, and the links in their own colour.
    void Draw(QPainter& painter, const QColor& linkColor);
    /// Empty where there is no link.
    QUrl LinkAt(QPoint position) const;

private:
    QTextLayout FLayout;
    QList<QTextLayout::FormatRange> FLinks;
};
