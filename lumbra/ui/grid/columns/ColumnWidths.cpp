#include "lumbra/ui/grid/columns/ColumnWidths.h"

#include "platform/rtl/Format.h"
#include "platform/rtl/Guard.h"

#include <QEvent>
#include <QScopedValueRollback>

namespace {

constexpr int Padding = 8;
constexpr int LeastTextWidth = 64;
constexpr int MostTextWidth = 400;
constexpr int MeasuredRows = 49;

} // namespace

void TColumnWidths::SetWidthsByName(const QString& name, int width)
{
    FWidths[name] = width;
    FChosen.insert(name);
}

void TColumnWidths::UpdateWidth(const QString& name, int width)
{
    if (width <= GetWidthsByName(name) || FChosen.contains(name))
        return;
    FWidths[name] = width;
    Updated = true;
}

void TColumnWidths::ForgetMeasured()
{
    FWidths.removeIf([this](const auto& entry) { return !FChosen.contains(entry.key()); });
}

void TColumnWidths::Clear()
{
    *this = {};
    Updated = true;
}

TColumnSizer::TColumnSizer(TZentGridDBDataController& data, const TCellPainter& painter)
    : FData(data), FPainter(painter), FHeader(data.View.GetHeader())
{
    ConnectGuarded(&FHeader, &QHeaderView::sectionResized, this,
                   [this](int column, int, int width) { ColumnResized(column, width); });
    ConnectGuarded(&FData.View, &TGridView::CellsMoved, this, [this] { Stretch(); });
    FData.View.installEventFilter(this);
}

bool TColumnSizer::eventFilter(QObject*, QEvent* event)
{
    if (event->type() == QEvent::FontChange && !FData.Columns.isEmpty()) {
        Guard([this] {
            FWidths.ForgetMeasured();
            MeasureColumns();
        });
    }
    return false;
}

void TColumnSizer::SetStretchColumn(int value)
{
    FStretchColumn = value;
    ApplyWidths();
}

void TColumnSizer::SetAutoWidth(bool value)
{
    const QScopedValueRollback applying(FApplying, true);
    FAutoWidth = value;
    FHeader.setSectionResizeMode(value ? QHeaderView::Stretch : QHeaderView::Interactive);
}

QString TColumnSizer::GetFieldsSignature() const
{
    QStringList parts;
    for (const TGridColumn& column : FData.Columns)
        parts << column.Field->GetFieldName() << column.Field->GetDisplayName()
              << Format("%d %d", int(column.Field->GetDataType()), column.Field->GetSize());
    return parts.join(QChar());
}

int TColumnSizer::TextWidth(const QString& text) const
{
    // No more than these fit the widest column.
    const QString start = text.left(MostTextWidth);
    return FData.View.fontMetrics().horizontalAdvance(start.section(u'\n', 0, 0));
}

bool TColumnSizer::MeasureColumns(bool mayWiden)
{
    // A closed dataset says nothing about its fields: it may be the same query about to run again.
    if (FData.Columns.isEmpty())
        return false;
    const QString signature = GetFieldsSignature();
    const bool areOthers = std::exchange(FFieldsSignature, signature) != signature;
    if (areOthers)
        FWidths.Clear();
    if (!FAutoWidth && (mayWiden || areOthers)) {
        MeasureTitles();
        MeasureRows();
    }
    ApplyWidths();
    return areOthers;
}

void TColumnSizer::MeasureTitles()
{
    const int letter = TextWidth("W");
    const int arrow = FHeader.sectionsClickable() ? FHeader.fontMetrics().height() : Padding / 2;
    for (const TGridColumn& column : FData.Columns) {
        int width =
            std::max(TextWidth(column.Field->GetDisplayLabel()) + arrow,
                     TextWidth(FPainter.GetValueText(FData.Model.index(FData.View.GetCurrentRow(), column.Index))));
        if (BinaryFieldTypes.Contains(column.Field->GetDataType()))
            width = std::max(width, 5 * letter);
        FWidths.UpdateWidth(column.Field->GetFieldName(),
                            std::clamp(width + Padding, LeastTextWidth, std::max(50 * letter, LeastTextWidth)));
    }
}

/// Only rows of the page on show: any other might make a query run again.
void TColumnSizer::MeasureRows()
{
    const int top = FData.View.GetTopRow();
    const int pageEnd = top - top % TDataSetTableModel::PageSize + TDataSetTableModel::PageSize;
    const int first = std::min(top, pageEnd - MeasuredRows);
    for (int row = first; row < first + MeasuredRows && FData.Model.GetRecord(row); ++row)
        for (const TGridColumn& column : FData.Columns)
            MeasureText(column, FPainter.GetValueText(FData.Model.index(row, column.Index)));
}

void TColumnSizer::MeasureText(const TGridColumn& column, const QString& text)
{
    if (!column.Field || text.isEmpty())
        return;
    const TColumnProperties& properties = column.Properties;
    const bool isPlain = properties.Kind == TEditorKind::Text || properties.Kind == TEditorKind::Number;
    const bool hasButton = !FData.ReadOnly && (properties.OnButtonClick || !isPlain);
    const int width = TextWidth(column.Field->GetDataType() == ftCurrency ? u'$' + text : text) + Padding +
                      (hasButton ? FData.View.fontMetrics().height() + Padding : 0);
    FWidths.UpdateWidth(column.Field->GetFieldName(), std::clamp(width, LeastTextWidth, MostTextWidth));
}

void TColumnSizer::FitText(int column, const QString& text)
{
    const bool wasUpdated = FWidths.Updated;
    if (const TGridColumn* found = FData.FindColumn(column); found && !FAutoWidth)
        MeasureText(*found, text);
    if (FWidths.Updated && !wasUpdated)
        QMetaObject::invokeMethod(
            this, [this] { Guard([this] { ApplyWidths(); }); }, Qt::QueuedConnection);
}

void TColumnSizer::ApplyWidths()
{
    FWidths.Updated = false;
    if (!FAutoWidth) {
        const QScopedValueRollback applying(FApplying, true);
        for (const TGridColumn& column : FData.Columns)
            if (column.Field)
                FHeader.resizeSection(column.Index, FWidths.GetWidthsByName(column.Field->GetFieldName()));
    }
    Stretch();
}

void TColumnSizer::Stretch()
{
    if (FApplying || FAutoWidth || !FData.FindColumn(FStretchColumn))
        return;
    const QScopedValueRollback applying(FApplying, true);
    const int others = FHeader.length() - FHeader.sectionSize(FStretchColumn);
    const int width = std::max(FHeader.width() - others, LeastTextWidth);
    if (width != FHeader.sectionSize(FStretchColumn))
        FHeader.resizeSection(FStretchColumn, width);
}

void TColumnSizer::ColumnResized(int column, int width)
{
    const TGridColumn* resized = FData.FindColumn(column);
    if (!FApplying && !FAutoWidth && resized && resized->Field)
        FWidths.SetWidthsByName(resized->Field->GetFieldName(), width);
}
