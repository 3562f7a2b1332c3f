#include "lumbra/ui/grid/cells/CellPainter.h"

#include "lumbra/core/Identifiers.h"
#include "lumbra/core/values/DataConversion.h"
#include "lumbra/sqlite/dataset/SQLDataSet.h"
#include "lumbra/ui/grid/cells/CellText.h"
#include "lumbra/ui/grid/cells/StoredValue.h"
#include "platform/rtl/Guard.h"
#include "platform/rtl/Localize.h"
#include "platform/rtl/Text.h"

#include <QPainter>

namespace {

constexpr int TextMargin = 3;

/// Any other value in a Boolean column shows as what it is.
std::optional<Qt::CheckState> CheckStateOf(const QString& text)
{
    if (text == u"1" || SameText(text, "true"))
        return Qt::Checked;
    if (text == u"0" || SameText(text, "false"))
        return Qt::Unchecked;
    return std::nullopt;
}

/// What the new record will store unless somebody ticks it.
std::optional<Qt::CheckState> ComingCheckState(const TField& field)
{
    return CheckStateOf(UnquoteIdentifier(ComingValue(field)));
}

/// The value's text, or the start of a long one: no cell has room for more, and a hundred megabytes would be copied
/// at each measuring and painting.
QString StartOfText(const TField& field, const TRecordBuffer& record)
{
    constexpr qsizetype Longest = 10'000;
    const auto* row = dynamic_cast<const TDLSQLiteRecData*>(&record);
    const QByteArrayView stored = row ? row->GetRawView(field) : QByteArrayView();
    if (stored.size() <= Longest * qsizetype(sizeof(char16_t)) || field.IsBinaryIn(record))
        return field.TextIn(record, TTextForm::Display);
    const QByteArrayView start = stored.first(Longest * qsizetype(sizeof(char16_t)));
    return row->HoldsRawText(field) ? DecodeText(start) : BytesToString(start);
}

QColor Blend(const QColor& first, const QColor& second, int weight)
{
    return ToQColor(BlendColors(FromQColor(first), FromQColor(second), weight));
}

} // namespace

TCellPainter::TContent TCellPainter::GetContent(const QModelIndex& cell) const
{
    TContent content;
    const TGridColumn* column = FData.FindColumn(cell.column());
    const TField* field = FData.Model.GetField(cell.column());
    const TRecordBuffer* record = FData.Model.GetRecord(cell.row());
    if (!column || !field || !record)
        return content;

    const bool hasCheckBox = column->Properties.Kind == TEditorKind::CheckBox;
    if (!record->GetHasData(*field)) {
        content.IsLabel = true;
        if (hasCheckBox && record == field->GetDataSet()->GetActiveRecord())
            content.Check = ComingCheckState(*field);
        if (content.Check)
            content.IsLabel = false;
        else if (ShowNullValues)
            content.Text = Localize("(null)");
        else if (hasCheckBox)
            content.Check = Qt::PartiallyChecked;
        return content;
    }
    content.Text = ShortenUnbrokenText(StartOfText(*field, *record));
    content.IsSuspicious = HighlightSuspiciousValues && IsSuspicious(*field, *record);
    content.IsLabel = field->IsBinaryIn(*record);
    if (content.IsLabel) {
        const auto* row = dynamic_cast<const TDLRecData*>(record);
        if (ShowImages && row && TCellPictures::IsPicture(row->GetRawView(*field)))
            content.Picture = row->GetRawView(*field);
        return content;
    }
    content.Alignment = field->IsNumber() ? Qt::AlignRight : Qt::AlignLeft;
    content.HasLinks = column->Properties.Hyperlinks && TLinkedText::HasLinks(TextToDraw(content.Text));
    if (hasCheckBox)
        content.Check = CheckStateOf(content.Text);
    return content;
}

/// A column without a declared type promises nothing.
bool TCellPainter::IsSuspicious(const TField& field, const TRecordBuffer& record) const
{
    auto* dataSet = qobject_cast<TDLSQLDataSet*>(field.GetDataSet());
    return dataSet && record.IsSuspicious(field) && !dataSet->GetDeclaredType(field).isEmpty();
}

QString TCellPainter::GetValueText(const QModelIndex& cell) const
{
    const TContent content = GetContent(cell);
    return content.IsLabel || content.Check ? QString() : content.Text;
}

bool TCellPainter::Wraps() const
{
    return FData.View.GetAutoRowHeight() || FData.View.GetRowHeight() >= 2 * FData.View.fontMetrics().height();
}

/// No cell has room for more, and laying out a megabyte would take its time at every repaint.
QString TCellPainter::TextToDraw(const QString& text) const
{
    constexpr qsizetype OneLine = 400;
    constexpr qsizetype ManyLines = 4000;
    const bool wraps = Wraps();
    QString start = text.left(wraps ? ManyLines : OneLine);
    if (start.contains(u'\r'))
        start.replace(CrLf, "\n").replace(u'\r', u'\n');
    return wraps ? start : start.replace(u'\n', u'¶').replace(u'\t', u' ');
}

bool TCellPainter::TextFits(const QModelIndex& cell) const
{
    const QString text = GetValueText(cell);
    const QRect room = TextRect(cell);
    if (Wraps())
        return WrappedHeight(TextToDraw(text), FData.View.font(), room.width()) <= room.height();
    return FData.View.fontMetrics().horizontalAdvance(TextToDraw(text)) <= room.width() && !text.contains(u'\n');
}

QRect TCellPainter::TextRect(const QModelIndex& cell) const
{
    return FData.View.visualRect(cell).adjusted(TextMargin, 0, -TextMargin - ButtonRect(cell).width(), 0);
}

QRect TCellPainter::CheckBoxRect(const QRect& cellRect) const
{
    const int side = FData.View.style()->pixelMetric(QStyle::PM_IndicatorWidth, nullptr, &FData.View);
    return QStyle::alignedRect(Qt::LeftToRight, Qt::AlignCenter, {side, side}, cellRect);
}

QRect TCellPainter::ButtonRect(const QModelIndex& cell) const
{
    const TGridColumn* column = FData.FindColumn(cell.column());
    if (cell.row() != FData.View.GetCurrentRow() || FData.ReadOnly || !column || !column->Properties.OnButtonClick)
        return {};
    QRect rect = FData.View.visualRect(cell);
    rect.setLeft(std::max(rect.left(), rect.right() - FData.View.fontMetrics().height()));
    return rect;
}

QUrl TCellPainter::LinkAt(const QModelIndex& cell, QPoint position) const
{
    const TContent content = GetContent(cell);
    if (!content.HasLinks)
        return {};
    const QTextOption::WrapMode wrap = Wraps() ? CellWrapMode : QTextOption::NoWrap;
    return TLinkedText(TextToDraw(content.Text), FData.View.font(), TextRect(cell), wrap).LinkAt(position);
}

QSize TCellPainter::sizeHint(const QStyleOptionViewItem& option, const QModelIndex& index) const
{
    return GuardOr(QSize(), [&] {
        // A higher row would hide those below it; the hint shows all.
        const int highest = 6 * option.fontMetrics.height();
        const TContent content = GetContent(index);
        const QRect room = option.rect.adjusted(TextMargin, 0, -TextMargin, 0);
        if (!content.Picture.isEmpty())
            return FPictures.Get(content.Picture, {room.width(), highest}).size();
        return QSize(room.width(),
                     std::min(WrappedHeight(TextToDraw(content.Text), option.font, room.width()), highest));
    });
}

void TCellPainter::paint(QPainter* painter, const QStyleOptionViewItem& option, const QModelIndex& index) const
{
    Guard([&] { Paint(*painter, option, index); });
}

void TCellPainter::Paint(QPainter& painter, const QStyleOptionViewItem& option, const QModelIndex& cell) const
{
    const TContent content = GetContent(cell);
    if (content.IsSuspicious && !option.state.testFlag(QStyle::State_Selected)) {
        constexpr int Tint = 48;
        painter.fillRect(option.rect, Blend(option.palette.text().color(), option.palette.base().color(), Tint));
    }
    if (content.Check)
        PaintCheckBox(painter, option.rect, *content.Check);
    else if (content.Picture.isEmpty() || !PaintPicture(painter, TextRect(cell), content.Picture))
        PaintText(painter, option, cell, content);
    if (const QRect button = ButtonRect(cell); !button.isEmpty())
        PaintButton(painter, button);
}

void TCellPainter::PaintText(QPainter& painter, const QStyleOptionViewItem& option, const QModelIndex& cell,
                             const TContent& content) const
{
    constexpr int Dimmed = 150;
    const bool selected = option.state.testFlag(QStyle::State_Selected);
    const QColor ink = (selected ? option.palette.highlightedText() : option.palette.text()).color();
    const QColor paper = (selected ? option.palette.highlight() : option.palette.base()).color();
    painter.setPen(content.IsLabel || content.IsSuspicious ? Blend(ink, paper, Dimmed) : ink);

    const QRect rect = TextRect(cell);
    const QString text = TextToDraw(content.Text);
    const int alignment = content.IsLabel ? Qt::AlignHCenter : int(content.Alignment);
    if (content.HasLinks) {
        painter.setClipRect(rect);
        TLinkedText(text, option.font, rect, Wraps() ? CellWrapMode : QTextOption::NoWrap)
            .Draw(painter, selected ? ink : option.palette.link().color());
        painter.setClipping(false);
    } else if (Wraps()) {
        const bool fits = WrappedHeight(text, option.font, rect.width()) <= rect.height();
        QTextOption layout(Qt::Alignment(alignment) | (fits ? Qt::AlignVCenter : Qt::AlignTop));
        layout.setWrapMode(CellWrapMode);
        painter.drawText(rect, text, layout);
    } else {
        painter.drawText(rect, alignment | Qt::AlignVCenter | Qt::TextSingleLine,
                         option.fontMetrics.elidedText(text, Qt::ElideRight, rect.width()));
    }
    if (!content.IsLabel)
        OnTextDrawn(cell.column(), text);
}

bool TCellPainter::PaintPicture(QPainter& painter, const QRect& rect, QByteArrayView bytes) const
{
    const QImage picture = rect.isEmpty() ? QImage() : FPictures.Get(bytes, rect.size());
    painter.drawImage(QStyle::alignedRect(Qt::LeftToRight, Qt::AlignCenter, picture.size(), rect), picture);
    return !picture.isNull();
}

void TCellPainter::PaintCheckBox(QPainter& painter, const QRect& rect, Qt::CheckState state) const
{
    QStyleOptionButton option;
    option.initFrom(&FData.View);
    option.rect = CheckBoxRect(rect);
    option.state = (option.state & QStyle::State_Enabled) | (state == Qt::Checked     ? QStyle::State_On
                                                             : state == Qt::Unchecked ? QStyle::State_Off
                                                                                      : QStyle::State_NoChange);
    FData.View.style()->drawPrimitive(QStyle::PE_IndicatorCheckBox, &option, &painter, &FData.View);
}

void TCellPainter::PaintButton(QPainter& painter, const QRect& rect) const
{
    const QPalette& palette = FData.View.palette();
    painter.fillRect(rect, palette.button());
    painter.setPen(palette.mid().color());
    painter.drawRect(rect.adjusted(0, 0, -1, -1));
    painter.setPen(palette.buttonText().color());
    painter.drawText(rect, Qt::AlignCenter, QStringLiteral("…"));
}
