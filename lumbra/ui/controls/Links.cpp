#include "lumbra/ui/controls/Links.h"

#include "platform/rtl/Guard.h"

#include <QDesktopServices>
#include <QMouseEvent>
#include <QPlainTextEdit>
#include <QRegularExpression>
#include <QScrollBar>
#include <QTextBlock>
#include <QTimer>
#include <QUrl>

namespace {

/// Marks the links of the lines on show, so that a long text costs nothing. A highlighter would count as an edit.
/// The edit owns it.
class TLinkMarker : public QObject {
public:
    explicit TLinkMarker(QPlainTextEdit& edit) : QObject(&edit), FEdit(edit)
    {
        FTimer.setSingleShot(true);
        ConnectGuarded(&FTimer, &QTimer::timeout, this, [this] { Mark(); });
        ConnectGuarded(&edit, &QPlainTextEdit::textChanged, this, [this] { FTimer.start(); });
        for (const QScrollBar* bar : {edit.verticalScrollBar(), edit.horizontalScrollBar()})
            ConnectGuarded(bar, &QScrollBar::valueChanged, this, [this] { FTimer.start(); });
        edit.viewport()->setMouseTracking(true);
        edit.viewport()->installEventFilter(this);
    }

protected:
    bool eventFilter(QObject*, QEvent* event) override
    {
        if (event->type() == QEvent::Resize || event->type() == QEvent::PaletteChange)
            FTimer.start();
        else if (event->type() == QEvent::MouseMove || event->type() == QEvent::MouseButtonRelease)
            Guard([&] { FollowMouse(*static_cast<QMouseEvent*>(event)); });
        return false;
    }

private:
    void Mark()
    {
        QTextCharFormat format;
        format.setFontUnderline(true);
        format.setForeground(FEdit.palette().link());

        QList<QTextEdit::ExtraSelection> links;
        const int first = FEdit.cursorForPosition({}).position();
        const int last = FEdit.cursorForPosition(FEdit.viewport()->rect().bottomRight()).position();
        for (QTextBlock line = FEdit.document()->findBlock(first); line.isValid() && line.position() <= last;
             line = line.next()) {
            const QString text = line.text();
            for (const QRegularExpressionMatch& match : LinkPattern().globalMatch(text)) {
                const int begin = line.position() + int(match.capturedStart());
                const int end = line.position() + int(match.capturedEnd());
                if (end < first || begin > last)
                    continue;
                QTextCursor link(line);
                link.setPosition(begin);
                link.setPosition(end, QTextCursor::KeepAnchor);
                links.append({link, format});
            }
        }
        FEdit.setExtraSelections(links);
    }

    /// A link's two ends don't count: a click there places the caret.
    QString LinkAt(QPoint point) const
    {
        const QTextCursor cursor = FEdit.cursorForPosition(point);
        const QRect place = FEdit.cursorRect(cursor);
        if (point.y() < place.top() || point.y() > place.bottom())
            return {};
        for (const QTextEdit::ExtraSelection& link : FEdit.extraSelections()) {
            if (cursor.position() > link.cursor.selectionStart() && cursor.position() < link.cursor.selectionEnd())
                return link.cursor.selectedText();
        }
        return {};
    }

    void FollowMouse(const QMouseEvent& mouse)
    {
        const QString link = LinkAt(mouse.position().toPoint());
        FEdit.viewport()->setCursor(link.isEmpty() ? Qt::IBeamCursor : Qt::PointingHandCursor);
        if (mouse.button() == Qt::LeftButton && !link.isEmpty() && !FEdit.textCursor().hasSelection())
            QDesktopServices::openUrl(QUrl(link));
    }

    QPlainTextEdit& FEdit;
    QTimer FTimer;
};

} // namespace

const QRegularExpression& LinkPattern()
{
    // The punctuation at its end belongs to the sentence.
    static const QRegularExpression pattern(R"(\b(?:(?:https?|ftp)://|mailto:)[^\s<>"]*[^\s<>".,;:!?)'])",
                                            QRegularExpression::CaseInsensitiveOption);
    return pattern;
}

void ShowLinks(QPlainTextEdit& edit)
{
    new TLinkMarker(edit);
}
