#include "lumbra/views/viewers/HexEditor.h"

#include "platform/rtl/Guard.h"

#include <QClipboard>
#include <QGuiApplication>
#include <QKeyEvent>
#include <QMimeData>
#include <QPainter>
#include <QScrollBar>

#include <cctype>

namespace {

// The columns of a line, in characters.
constexpr int AddressDigits = 8;
constexpr int DigitsColumn = AddressDigits + 3;
constexpr int ColumnsPerByte = 3;
constexpr int CharactersColumn = DigitsColumn + TZentHexEditor::BytesPerRow * ColumnsPerByte + 1;
constexpr int ColumnCount = CharactersColumn + TZentHexEditor::BytesPerRow + 1;

const QString BytesFormat = QStringLiteral("application/octet-stream");

QString HexDigits(qint64 value, int count)
{
    return QString::number(value, 16).toUpper().rightJustified(count, u'0');
}

QChar CharacterOf(char byte)
{
    return byte >= ' ' && byte <= '~' ? QLatin1Char(byte) : QLatin1Char('.');
}

std::optional<QByteArray> TryFromHex(const QString& text)
{
    const QByteArray digits = text.toUtf8().simplified().replace(' ', "");
    const bool isHex = std::ranges::all_of(digits, [](unsigned char c) { return std::isxdigit(c); });
    return isHex && digits.size() % 2 == 0 ? std::optional(QByteArray::fromHex(digits)) : std::nullopt;
}

} // namespace

TZentHexEditor::TZentHexEditor(QWidget* parent) : TControl(parent)
{
    setFocusPolicy(Qt::StrongFocus);
    viewport()->setCursor(Qt::IBeamCursor);
}

void TZentHexEditor::SetAsBytes(const QByteArray& value)
{
    FBytes = value;
    UpdateScrollBars();
    MoveTo(0);
    OnChange(this);
}

// The window

qint64 TZentHexEditor::GetTopRow() const
{
    return verticalScrollBar()->value();
}

void TZentHexEditor::SetTopRow(qint64 value)
{
    verticalScrollBar()->setValue(int(std::clamp<qint64>(value, 0, verticalScrollBar()->maximum())));
}

int TZentHexEditor::GetVisibleRowCount() const
{
    return std::max(viewport()->height() / CellSize().height(), 1);
}

QSize TZentHexEditor::CellSize() const
{
    return {std::max(fontMetrics().horizontalAdvance(u'D'), 1), fontMetrics().height() + 1};
}

QSize TZentHexEditor::sizeHint() const
{
    constexpr int Rows = 24;
    const int frame = 2 * frameWidth();
    return {ColumnCount * CellSize().width() + verticalScrollBar()->sizeHint().width() + frame,
            Rows * CellSize().height() + frame};
}

QRect TZentHexEditor::ByteRect(qsizetype index, TArea area) const
{
    const QSize cell = CellSize();
    const int place = int(index % BytesPerRow);
    const int column = area == TArea::Digits ? DigitsColumn + place * ColumnsPerByte : CharactersColumn + place;
    const qint64 row = std::clamp<qint64>(index / BytesPerRow - GetTopRow(), -1, GetVisibleRowCount() + 1);
    return {column * cell.width() - horizontalScrollBar()->value(), int(row) * cell.height(),
            (area == TArea::Digits ? 2 : 1) * cell.width(), cell.height()};
}

qsizetype TZentHexEditor::ByteAt(QPoint point) const
{
    const QSize cell = CellSize();
    const int step = (FArea == TArea::Digits ? ColumnsPerByte : 1) * cell.width();
    // The gap behind a byte's digits belongs to the next byte.
    const int x = point.x() - ByteRect(0, FArea).left() + (FArea == TArea::Digits ? cell.width() : 0);
    const qint64 row = GetTopRow() + (point.y() < 0 ? -1 : point.y() / cell.height());
    return row * BytesPerRow + std::clamp(x / step, 0, BytesPerRow);
}

void TZentHexEditor::UpdateScrollBars()
{
    verticalScrollBar()->setRange(0, int(std::max<qint64>(GetRowCount() - GetVisibleRowCount(), 0)));
    verticalScrollBar()->setPageStep(GetVisibleRowCount());
    horizontalScrollBar()->setRange(0, std::max(ColumnCount * CellSize().width() - viewport()->width(), 0));
    horizontalScrollBar()->setPageStep(viewport()->width());
    horizontalScrollBar()->setSingleStep(CellSize().width());
}

void TZentHexEditor::resizeEvent(QResizeEvent*)
{
    UpdateScrollBars();
}

void TZentHexEditor::paintEvent(QPaintEvent*)
{
    QPainter painter(viewport());
    const int cell = CellSize().width();
    const int left = -horizontalScrollBar()->value();
    const int height = viewport()->height();
    painter.fillRect(left, 0, (DigitsColumn - 1) * cell, height, palette().window());
    painter.fillRect(left + (CharactersColumn - 1) * cell, 0, 1, height, palette().mid());

    const qint64 end = std::min(GetTopRow() + GetVisibleRowCount() + 1, GetRowCount());
    for (qint64 row = GetTopRow(); row < end; ++row)
        PaintRow(painter, row);
    PaintCaret(painter);
}

void TZentHexEditor::PaintRow(QPainter& painter, qint64 row) const
{
    const qsizetype first = row * BytesPerRow;
    const int cell = CellSize().width();
    const int ascent = fontMetrics().ascent();
    painter.setPen(palette().windowText().color());
    painter.drawText(cell - horizontalScrollBar()->value(), ByteRect(first, TArea::Digits).top() + ascent,
                     HexDigits(first, AddressDigits));

    for (qsizetype index = first; index < std::min(first + BytesPerRow, FBytes.size()); ++index) {
        const bool isSelected = index >= SelectionStart() && index < SelectionStart() + SelectionSize();
        const QRect digits = ByteRect(index, TArea::Digits);
        const QRect character = ByteRect(index, TArea::Characters);
        if (isSelected) {
            painter.fillRect(digits.adjusted(-cell / 2, 0, cell - cell / 2, 0), palette().highlight());
            painter.fillRect(character, palette().highlight());
        }
        // Paler bytes in every other column lead the eye.
        QColor color = palette().color(isSelected ? QPalette::HighlightedText : QPalette::Text);
        painter.setPen(color);
        painter.drawText(character.left(), character.top() + ascent, CharacterOf(FBytes[index]));
        color.setAlphaF(index % 2 ? 0.75F : 1);
        painter.setPen(color);
        painter.drawText(digits.left(), digits.top() + ascent, HexDigits(quint8(FBytes[index]), 2));
    }
}

/// The same byte is underlined in the other area.
void TZentHexEditor::PaintCaret(QPainter& painter) const
{
    const bool inDigits = FArea == TArea::Digits;
    const QRect other = ByteRect(FCaret, inDigits ? TArea::Characters : TArea::Digits);
    painter.fillRect(other.left(), other.bottom(), other.width(), 1, palette().text());

    QRect caret = ByteRect(FCaret, FArea).translated(FDigit * CellSize().width(), 0);
    caret.setWidth(FInsertMode ? 2 : CellSize().width());
    QColor color = palette().color(hasFocus() ? QPalette::Highlight : QPalette::Mid);
    color.setAlphaF(FInsertMode ? 1 : 0.4F);
    painter.fillRect(caret, color);
}

// Caret and changes

void TZentHexEditor::MoveTo(qsizetype index, TMove move, int digit)
{
    FCaret = std::clamp<qsizetype>(index, 0, FBytes.size());
    FDigit = digit;
    if (move == TMove::Plain)
        FAnchor = FCaret;

    const qint64 row = FCaret / BytesPerRow;
    SetTopRow(std::clamp(GetTopRow(), row - GetVisibleRowCount() + 1, row));
    const QRect caret = ByteRect(FCaret, FArea);
    const int outside = caret.left() < 0 ? caret.left() : std::max(caret.right() - viewport()->width() + 1, 0);
    horizontalScrollBar()->setValue(horizontalScrollBar()->value() + outside);
    viewport()->update();
    OnStatusChange(this);
}

void TZentHexEditor::Replace(qsizetype start, qsizetype size, QByteArrayView bytes)
{
    FBytes.replace(start, std::min(size, FBytes.size() - start), bytes);
    UpdateScrollBars();
    MoveTo(start + bytes.size());
    OnChange(this);
}

void TZentHexEditor::TypeDigit(int value)
{
    const qsizetype index = SelectionStart();
    if (FDigit == 1) {
        const char byte = char((FBytes.at(index) & 0xF0) | value);
        return Replace(index, 1, {&byte, 1});
    }
    const bool overwrites = !FInsertMode && !CanCopy() && index < FBytes.size();
    const char byte = char(value << 4 | (overwrites ? FBytes.at(index) & 0x0F : 0));
    TypeBytes({&byte, 1});
    MoveTo(index, TMove::Plain, 1);
}

void TZentHexEditor::TypeBytes(QByteArrayView bytes)
{
    Replace(SelectionStart(), CanCopy() || FInsertMode ? SelectionSize() : bytes.size(), bytes);
}

bool TZentHexEditor::CanPaste() const
{
    const QMimeData* data = QGuiApplication::clipboard()->mimeData();
    return !ReadOnly && data && (data->hasFormat(BytesFormat) || data->hasText());
}

void TZentHexEditor::Copy() const
{
    if (!CanCopy())
        return;
    const QByteArray bytes = FBytes.sliced(SelectionStart(), SelectionSize());
    auto data = std::make_unique<QMimeData>();
    data->setData(BytesFormat, bytes);
    data->setText(QString::fromUtf8(FArea == TArea::Digits ? bytes.toHex().toUpper() : bytes));
    QGuiApplication::clipboard()->setMimeData(data.release());
}

void TZentHexEditor::Paste()
{
    if (!CanPaste())
        return;
    const QMimeData& data = *QGuiApplication::clipboard()->mimeData();
    std::optional<QByteArray> bytes;
    if (data.hasFormat(BytesFormat))
        bytes = data.data(BytesFormat);
    else if (FArea == TArea::Digits)
        bytes = TryFromHex(data.text());
    Replace(SelectionStart(), SelectionSize(), bytes ? *bytes : data.text().toUtf8());
}

// Keys and mouse

bool TZentHexEditor::event(QEvent* event)
{
    // Here and not in keyPressEvent, which never sees Tab.
    if (event->type() == QEvent::KeyPress && GuardOr(true, [&] { return HandleKey(*static_cast<QKeyEvent*>(event)); }))
        return true;
    if (event->type() == QEvent::FontChange)
        UpdateScrollBars();
    if (event->type() == QEvent::FocusIn || event->type() == QEvent::FocusOut)
        viewport()->update();
    return TControl::event(event);
}

bool TZentHexEditor::HandleKey(const QKeyEvent& key)
{
    if (const std::optional<qsizetype> target = MoveTarget(key)) {
        MoveTo(*target, key.modifiers().testFlag(Qt::ShiftModifier) ? TMove::Selecting : TMove::Plain);
    } else if (key.matches(QKeySequence::SelectAll)) {
        FAnchor = 0;
        MoveTo(FBytes.size(), TMove::Selecting);
    } else if (key.matches(QKeySequence::Copy)) {
        Copy();
    } else if (key.key() == Qt::Key_Tab && key.modifiers() == Qt::NoModifier) {
        FArea = FArea == TArea::Digits ? TArea::Characters : TArea::Digits;
        MoveTo(FCaret, TMove::Selecting);
    } else {
        return !ReadOnly && HandleEditKey(key);
    }
    return true;
}

std::optional<qsizetype> TZentHexEditor::MoveTarget(const QKeyEvent& key) const
{
    const bool control = key.modifiers().testFlag(Qt::ControlModifier);
    const qsizetype rowStart = FCaret - FCaret % BytesPerRow;
    const qsizetype page = qsizetype(GetVisibleRowCount()) * BytesPerRow;
    switch (key.key()) {
    case Qt::Key_Left: return FCaret - 1 + FDigit;
    case Qt::Key_Right: return FCaret + 1;
    case Qt::Key_Up: return rowStart == 0 ? FCaret : FCaret - BytesPerRow;
    case Qt::Key_Down: return FCaret + BytesPerRow;
    case Qt::Key_PageUp: return FCaret - page;
    case Qt::Key_PageDown: return FCaret + page;
    case Qt::Key_Home: return control ? 0 : rowStart;
    case Qt::Key_End: return control ? FBytes.size() : rowStart + BytesPerRow - 1;
    default: return std::nullopt;
    }
}

bool TZentHexEditor::HandleEditKey(const QKeyEvent& key)
{
    const QString text = key.text();
    const bool typesText =
        !text.isEmpty() && text.front().isPrint() && !(key.modifiers() & (Qt::ControlModifier | Qt::AltModifier));
    if (key.matches(QKeySequence::Paste)) {
        Paste();
    } else if (key.matches(QKeySequence::Cut)) {
        Copy();
        Replace(SelectionStart(), SelectionSize(), "");
    } else if (key.key() == Qt::Key_Insert) {
        FInsertMode = !FInsertMode;
        MoveTo(FCaret, TMove::Selecting);
    } else if (key.key() == Qt::Key_Delete || key.key() == Qt::Key_Backspace) {
        const bool goesBack = key.key() == Qt::Key_Backspace && !CanCopy() && FDigit == 0;
        if (!goesBack || FCaret > 0)
            Replace(SelectionStart() - goesBack, std::max<qsizetype>(SelectionSize(), 1), "");
    } else if (typesText && FArea == TArea::Characters) {
        TypeBytes(text.toUtf8());
    } else if (const auto digit = typesText ? TryFromHex(u'0' + text) : std::nullopt) {
        TypeDigit(digit->front());
    } else {
        return false;
    }
    return true;
}

void TZentHexEditor::mousePressEvent(QMouseEvent* event)
{
    if (event->button() != Qt::LeftButton)
        return;
    const QPoint point = event->position().toPoint();
    FArea = point.x() < ByteRect(0, TArea::Characters).left() - CellSize().width() ? TArea::Digits : TArea::Characters;
    const TMove move = event->modifiers().testFlag(Qt::ShiftModifier) ? TMove::Selecting : TMove::Plain;
    Guard([&] { MoveTo(ByteAt(point), move); });
}

void TZentHexEditor::mouseMoveEvent(QMouseEvent* event)
{
    if (event->buttons().testFlag(Qt::LeftButton))
        Guard([&] { MoveTo(ByteAt(event->position().toPoint()), TMove::Selecting); });
}
