#include "lumbra/ui/grid/columns/GridFilter.h"

#include "lumbra/core/dataset/DataSet.h"
#include "lumbra/formats/RowSource.h"
#include "lumbra/schema/WaitCursor.h"
#include "lumbra/ui/controls/MemoText.h"
#include "platform/rtl/Guard.h"
#include "platform/rtl/Localize.h"
#include "platform/ui/Pictures.h"

#include <QBoxLayout>
#include <QCheckBox>
#include <QKeyEvent>
#include <QLabel>
#include <QLineEdit>
#include <QScopedValueRollback>
#include <QToolButton>

using namespace std::chrono_literals;

namespace {

/// Holds the edits, which are placed under their columns.
class TFilterRow : public QWidget {
public:
    using QWidget::QWidget;

    QSize sizeHint() const override { return {0, fontMetrics().height() + 8}; }
};

} // namespace

TGridFilter::TGridFilter(TZentGridDBDataController& data, QWidget& grid)
    : FData(data), FRow(new TFilterRow(&data.View)), FBar(new QWidget(&grid))
{
    CreateBar();
    FData.View.SetBand(FRow);
    SetVisible(false);
    FTypingPause.setSingleShot(true);
    FTypingPause.setInterval(700ms);
    ConnectGuarded(&FTypingPause, &QTimer::timeout, this, [this] { ApplyUnasked(); });
    ConnectGuarded(&FData.View, &TGridView::CellsMoved, this, [this] { PlaceEdits(); });
}

void TGridFilter::CreateBar()
{
    FClearButton = new QToolButton(FBar);
    FClearButton->setIcon(FindPicture("pngClear"));
    FClearButton->setToolTip(Localize("Clear the filter"));
    FClearButton->setAutoRaise(true);
    FClearButton->setFocusPolicy(Qt::NoFocus);
    ConnectGuarded(FClearButton, &QToolButton::clicked, this, [this] { Apply({}); });

    FActiveBox = new QCheckBox(FBar);
    FActiveBox->setToolTip(Localize("Use the filter"));
    FActiveBox->setFocusPolicy(Qt::NoFocus);
    ConnectGuarded(FActiveBox, &QCheckBox::clicked, this, [this](bool active) {
        PutInForce({FCriteria.Texts, active}, FFilterText);
    });

    FTextLabel = new QLabel(FBar);
    FTextLabel->setTextFormat(Qt::PlainText);
    FTextLabel->setSizePolicy(QSizePolicy::Ignored, QSizePolicy::Preferred);

    auto* layout = new QHBoxLayout(FBar);
    layout->setContentsMargins({});
    layout->addWidget(FClearButton);
    layout->addWidget(FActiveBox);
    layout->addWidget(FTextLabel, 1);
    ShowFilterText();
}

bool TGridFilter::GetVisible() const
{
    return !FRow->isHidden();
}

void TGridFilter::SetVisible(bool value)
{
    FRow->setHidden(!value);
    FBar->setHidden(!value);
    FData.View.Invalidate();
}

bool TGridFilter::HasFocus() const
{
    return FRow->isAncestorOf(FRow->window()->focusWidget());
}

bool TGridFilter::Enter()
{
    QLineEdit* edit = FEdits.value(FData.View.GetCurrentColumn());
    if (!edit || !edit->isEnabled())
        return false;
    edit->setFocus(Qt::TabFocusReason);
    return true;
}

TDLDataSet* TGridFilter::GetDataSet() const
{
    return qobject_cast<TDLDataSet*>(FData.GetOpenDataSet());
}

QLineEdit* TGridFilter::CreateEdit()
{
    auto* edit = new QLineEdit(FRow);
    // The grid's own focus is to go to its rows.
    edit->setFocusPolicy(Qt::ClickFocus);
    edit->setMinimumWidth(1);
    // Over an empty table it looks like the first row.
    edit->setPlaceholderText(Localize("Filter"));
    edit->installEventFilter(this);
    edit->show();
    ConnectGuarded(edit, &QLineEdit::textEdited, this, [this] { TextEdited(); });
    ConnectGuarded(edit, &QLineEdit::editingFinished, this, [this] { ApplyUnasked(); });
    return edit;
}

void TGridFilter::UpdateEdits()
{
    const qsizetype count = GetVisible() ? FData.Columns.size() : 0;
    while (FEdits.size() > count) {
        FTyped = false;
        delete FEdits.takeLast();
    }
    while (FEdits.size() < count)
        FEdits.append(CreateEdit());
    for (int column = 0; column < count; ++column)
        FEdits[column]->setEnabled(FData.Columns[column].Filtering && GetDataSet());

    if (const auto* dataSet = qobject_cast<TDLDataSet*>(FData.GetDataSet());
        !dataSet || dataSet->GetFilter() != FFilterText) {
        FCriteria = {};
        FFilterText = dataSet ? dataSet->GetFilter() : QString();
        FTyped = false;
    }
    PlaceEdits();
    // A refresh must not take away what is being typed.
    FTyped ? ShowFilterText() : ShowCriteria();
}

void TGridFilter::PlaceEdits()
{
    const TGridHeader& header = FData.View.GetHeader();
    for (int column = 0; column < FEdits.size() && column < header.count(); ++column)
        FEdits[column]->setGeometry(header.sectionViewportPosition(column), 0, header.sectionSize(column),
                                    FRow->height());
}

void TGridFilter::ShowCriteria()
{
    FTyped = false;
    for (int column = 0; column < FEdits.size(); ++column) {
        const TField* field = FData.Model.GetField(column);
        const QString text = field ? FCriteria.Texts.value(field->GetFieldName()) : QString();
        if (TextOf(*FEdits[column]) != text)
            FEdits[column]->setText(text);
    }
    ShowFilterText();
}

void TGridFilter::ShowFilterText()
{
    const TDLDataSet* dataSet = GetDataSet();
    const bool hasFilter = dataSet && !FFilterText.isEmpty();
    if (hasFilter)
        FCriteria.Active = dataSet->GetFiltered();
    // A pasted text may have many lines, and the rows need the room.
    FTextLabel->setText(hasFilter ? QString(FFilterText).replace(u'\n', u' ') : Localize("<Filter is Empty>"));
    FActiveBox->setChecked(hasFilter && FCriteria.Active);
    for (QWidget* part : FBar->findChildren<QWidget*>())
        part->setEnabled(hasFilter);
}

/// With the word that is being composed: sent only by the click into the rows, it would put another record under it.
/// Without the line break that a cell copied from a sheet brings along: no value has it.
QString TGridFilter::TextOf(const QLineEdit& edit) const
{
    const QString text = edit.hasFocus() ? edit.text().insert(edit.cursorPosition(), FComposedWord) : edit.text();
    return WithoutTypedEnd(text, {});
}

void TGridFilter::Compose(const QInputMethodEvent& event)
{
    if (event.preeditString() == FComposedWord)
        return;
    FComposedWord = event.preeditString();
    TextEdited();
}

void TGridFilter::TextEdited()
{
    FTyped = true;
    // Also half a date, which may mean a month: left to the click into the rows, the filter would put another record
    // under it.
    FTypingPause.start();
}

/// By a pause in the typing, or by the very click that goes to a row.
void TGridFilter::ApplyUnasked()
{
    const TZentFilterCriteria former = FCriteria;
    ApplyTyped();
    if (FCriteria != former)
        FData.View.RowsMoved();
}

void TGridFilter::ApplyTyped()
{
    if (!FTyped)
        return;
    // The window breathes while a long filter runs.
    if (FFiltering)
        return FTypingPause.start();
    TZentFilterCriteria criteria;
    for (int column = 0; column < FEdits.size(); ++column)
        if (const TField* field = FData.Model.GetField(column); field && !TextOf(*FEdits[column]).isEmpty())
            criteria.Texts.insert(field->GetFieldName(), TextOf(*FEdits[column]));
    // A composed word that is sent at last changes nothing, and must not scroll the rows under the mouse.
    if (criteria == FCriteria && !criteria.Texts.isEmpty())
        FTyped = false;
    else
        Apply(criteria);
}

void TGridFilter::Apply(const TZentFilterCriteria& criteria)
{
    if (const TDLDataSet* dataSet = GetDataSet())
        PutInForce(criteria, criteria.GetFilterText(*dataSet));
}

void TGridFilter::PutInForce(TZentFilterCriteria criteria, QString filter)
{
    FTypingPause.stop();
    FTyped = false;
    const auto showWhatHolds = qScopeGuard([this] { Guard([this] { FTyped ? ShowFilterText() : ShowCriteria(); }); });
    TDLDataSet* dataSet = GetDataSet();
    if (!dataSet || FFiltering)
        return;
    if (dataSet->IsEditing())
        dataSet->CheckBrowseMode();
    FData.OnLongWork([&] { FilterDataSet(*dataSet, filter, criteria.Active && !filter.isEmpty()); });
    FData.View.ShowCurrentRow();
    FCriteria = std::move(criteria);
    FFilterText = std::move(filter);
}

/// In the order that reads the rows only once.
void TGridFilter::FilterDataSet(TDLDataSet& dataSet, const QString& filter, bool filtered)
{
    const TWaitCursor waitCursor;
    const QScopedValueRollback filtering(FFiltering, true);
    const bool wasFiltered = dataSet.GetFiltered();
    const QString former = dataSet.GetFilter();
    try {
        if (!filtered)
            dataSet.SetFiltered(false);
        dataSet.SetFilter(filter);
        dataSet.SetFiltered(filtered);
        CheckReadCompleted(dataSet);
    } catch (...) {
        // An interrupted filter must go too: the next painting would go on searching, with nobody to stop it.
        if (!wasFiltered)
            dataSet.SetFiltered(false);
        dataSet.SetFilter(former);
        throw;
    }
}

bool TGridFilter::eventFilter(QObject* watched, QEvent* event)
{
    if (event->type() == QEvent::FocusIn)
        Guard([&] { FData.View.SetCurrentColumn(int(FEdits.indexOf(watched))); });
    if (event->type() == QEvent::InputMethod)
        Guard([&] { Compose(*static_cast<QInputMethodEvent*>(event)); });
    if (event->type() != QEvent::KeyPress)
        return false;
    return GuardOr(true, [&] { return HandleKey(*static_cast<QKeyEvent*>(event)); });
}

bool TGridFilter::HandleKey(const QKeyEvent& key)
{
    switch (key.key()) {
    case Qt::Key_Return:
    case Qt::Key_Enter: ApplyTyped(); return true;
    case Qt::Key_Down: FData.View.setFocus(); return true;
    case Qt::Key_Up:
    case Qt::Key_PageUp:
    case Qt::Key_PageDown: return true;
    case Qt::Key_Escape:
        if (!FTyped)
            return false;
        ShowCriteria();
        return true;
    case Qt::Key_Tab:
    case Qt::Key_Backtab: {
        const int step = key.key() == Qt::Key_Tab ? 1 : -1;
        int column = FData.View.GetCurrentColumn() + step;
        while (FEdits.value(column) && !FEdits[column]->isEnabled())
            column += step;
        (FEdits.value(column) ? static_cast<QWidget*>(FEdits[column]) : &FData.View)->setFocus(Qt::TabFocusReason);
        return true;
    }
    default: return false;
    }
}
