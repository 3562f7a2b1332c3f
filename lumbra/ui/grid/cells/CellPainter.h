#pragma once

#include "lumbra/ui/grid/DataController.h"
#include "lumbra/ui/grid/cells/CellPictures.h"

#include <QAbstractItemDelegate>
#include <QUrl>

/// Draws what is in a grid's cells, as it is stored, and knows where in a cell its parts are.
/// It reads the model's pages only, so it neither moves the dataset nor waits for a lock. The grid owns it.
class TCellPainter : public QAbstractItemDelegate {
    Q_OBJECT
public:
    explicit TCellPainter(TZentGridDBDataController& data) : FData(data) {}

    bool ShowImages = true;
    bool ShowNullValues = true;
    bool HighlightSuspiciousValues = true;
    /// A cell's text has been drawn: its column, and the text.
    TMethodOf<int, const QString&> OnTextDrawn;

    /// The text of a value; empty for Null, blobs and check boxes.
    QString GetValueText(const QModelIndex& cell) const;
    /// Whether all of that text shows.
    bool TextFits(const QModelIndex& cell) const;
    /// None unless the cell shows a check box. Null is neither on nor off.
    std::optional<Qt::CheckState> GetCheckState(const QModelIndex& cell) const { return GetContent(cell).Check; }
    QRect CheckBoxRect(const QRect& cellRect) const;
    /// Empty unless the cell has a "…" button.
    QRect ButtonRect(const QModelIndex& cell) const;
    QUrl LinkAt(const QModelIndex& cell, QPoint position) const;

    void paint(QPainter* painter, const QStyleOptionViewItem& option, const QModelIndex& index) const override;
    /// The height that the cell needs at the width of the option's rectangle.
    QSize sizeHint(const QStyleOptionViewItem& option, const QModelIndex& index) const override;

private:
    /// Empty for a row that cannot be read now.
    struct TContent {
        QString Text;
        /// The text only stands for the value: Null, or a blob.
        bool IsLabel = false;
        bool IsSuspicious = false;
        bool HasLinks = false;
        Qt::Alignment Alignment = Qt::AlignLeft;
        std::optional<Qt::CheckState> Check;
        /// Valid until the model is asked for another record.
        QByteArrayView Picture;
    };

    TContent GetContent(const QModelIndex& cell) const;
    bool IsSuspicious(const TField& field, const TRecordBuffer& record) const;
    bool Wraps() const;
    QString TextToDraw(const QString& text) const;
    QRect TextRect(const QModelIndex& cell) const;
    void Paint(QPainter& painter, const QStyleOptionViewItem& option, const QModelIndex& cell) const;
    void PaintText(QPainter& painter, const QStyleOptionViewItem& option, const QModelIndex& cell,
                   const TContent& content) const;
    bool PaintPicture(QPainter& painter, const QRect& rect, QByteArrayView bytes) const;
    void PaintCheckBox(QPainter& painter, const QRect& rect, Qt::CheckState state) const;
    void PaintButton(QPainter& painter, const QRect& rect) const;

    TZentGridDBDataController& FData;
    mutable TCellPictures FPictures;
};
