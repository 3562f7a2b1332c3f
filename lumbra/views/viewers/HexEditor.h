#pragma once

#include "platform/ui/Control.h"

#include <QAbstractScrollArea>

/// Shows bytes in lines of address, hexadecimal digits and characters, and lets the user overwrite, insert, delete,
/// select, copy and paste them. Tab changes between digits and characters, Insert between overwriting and inserting.
/// It paints only the lines on show, in the colours of its palette. Main thread only.
class TZentHexEditor : public TControl<QAbstractScrollArea> {
    Q_OBJECT
    PUBLISHED_CONTROL
public:
    static constexpr int BytesPerRow = 16;

    explicit TZentHexEditor(QWidget* parent = nullptr);

    /// The bytes have changed, also from code.
    TNotifyEvent OnChange;
    /// The caret, the selection or the insert mode.
    TNotifyEvent OnStatusChange;
    /// Stops the user; code can still set the bytes.
    bool ReadOnly = false;

    const QByteArray& GetAsBytes() const { return FBytes; }
    void SetAsBytes(const QByteArray& value);

    /// The place behind the last byte has a line too.
    qint64 GetRowCount() const { return FBytes.size() / BytesPerRow + 1; }
    qint64 GetTopRow() const;
    void SetTopRow(qint64 value);
    int GetVisibleRowCount() const;

    /// The byte at the caret, from 0, and which of its two digits is typed next.
    qsizetype GetCaret() const { return FCaret; }
    int GetCaretDigit() const { return FDigit; }
    bool GetInsertMode() const { return FInsertMode; }

    bool CanCopy() const { return FAnchor != FCaret; }
    bool CanPaste() const;
    /// Other programs get digits or characters, by where the caret is.
    void Copy() const;
    /// Inserts in place of the selection. Among the digits, a text of hexadecimal digits stands for its bytes.
    void Paste();

    QSize sizeHint() const override;

protected:
    bool event(QEvent* event) override;
    void paintEvent(QPaintEvent* event) override;
    void resizeEvent(QResizeEvent* event) override;
    void mousePressEvent(QMouseEvent* event) override;
    void mouseMoveEvent(QMouseEvent* event) override;

private:
    enum class TArea { Digits, Characters };
    enum class TMove { Plain, Selecting };

    QSize CellSize() const;
    /// In the viewport, without the gap behind a byte's digits.
    QRect ByteRect(qsizetype index, TArea area) const;
    qsizetype ByteAt(QPoint point) const;
    void UpdateScrollBars();
    void PaintRow(QPainter& painter, qint64 row) const;
    void PaintCaret(QPainter& painter) const;

    qsizetype SelectionStart() const { return std::min(FAnchor, FCaret); }
    qsizetype SelectionSize() const { return std::abs(FAnchor - FCaret); }
    void MoveTo(qsizetype index, TMove move = TMove::Plain, int digit = 0);
    /// Leaves the caret behind the new bytes.
    void Replace(qsizetype start, qsizetype size, QByteArrayView bytes);
    bool HandleKey(const QKeyEvent& key);
    std::optional<qsizetype> MoveTarget(const QKeyEvent& key) const;
    bool HandleEditKey(const QKeyEvent& key);
    void TypeDigit(int value);
    void TypeBytes(QByteArrayView bytes);

    QByteArray FBytes;
    qsizetype FAnchor = 0;
    qsizetype FCaret = 0;
    int FDigit = 0;
    TArea FArea = TArea::Digits;
    bool FInsertMode = false;
};
