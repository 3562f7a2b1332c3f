#include "lumbra/ui/grid/DBGridDX.h"

#include "lumbra/ui/grid/cells/CellEditing.h"
#include "lumbra/ui/grid/cells/CellHints.h"
#include "lumbra/ui/grid/columns/ColumnWidths.h"
#include "lumbra/ui/grid/columns/GridFilter.h"
#include "lumbra/ui/grid/columns/GridSorting.h"
#include "platform/rtl/Guard.h"
#include "platform/rtl/MainThread.h"

#include <QApplication>
#include <QBoxLayout>
#include <QDesktopServices>
#include <QInputMethod>
#include <QKeyEvent>

TZentDBGridDX::TZentDBGridDX(QWidget* parent)
    : TControl(parent), FView(new TGridView(this)), FData(std::make_unique<TZentGridDBDataController>(*FView)),
      FPainter(std::make_unique<TCellPainter>(*FData)), FHints(std::make_unique<TCellHints>(*FView, *FPainter)),
      FEditing(std::make_unique<TCellEditing>(*FData, *FPainter, *this)),
      FSizer(std::make_unique<TColumnSizer>(*FData, *FPainter)), FSorting(std::make_unique<TGridSorting>(*FData)),
      FFilter(std::make_unique<TGridFilter>(*FData, *this))
{
    FProportionalFont.SetName("Courier New");
    FProportionalFont.SetSize(11);

    auto* layout = new QVBoxLayout(this);
    layout->setContentsMargins({});
    layout->setSpacing(0);
    layout->addWidget(FView, 1);
    layout->addWidget(&FFilter->GetBar());
    setFocusProxy(FView);
    FView->setItemDelegate(FPainter.get());
    FView->installEventFilter(this);
    // Without it an accent gets lost, as it is typed before its letter.
    FView->setAttribute(Qt::WA_InputMethodEnabled);
    ConnectParts();
}

TZentDBGridDX::~TZentDBGridDX()
{
    AnnounceDestruction();
    MainThread::Withdraw(this);
    FView->removeEventFilter(this);
    FView->disconnect(this);
}

void TZentDBGridDX::ConnectParts()
{
    FData->OnDataSetChanged = {this, [this] {
                                   if (FFilter->IsFiltering())
                                       return UpdateSelectedField();
                                   FSorting->DataSetChanged();
                                   DataSetChanged();
                               }};
    FData->OnLongWork = {this, &TZentDBGridDX::RunLongWork};
    FEditing->OnDblClick = {this, &TZentDBGridDX::CellDoubleClicked};
    FPainter->OnTextDrawn = {this, &TZentDBGridDX::FitText};
    // With room for the next characters.
    FEditing->OnTextTyped = {this, [this](int column, const QString& text) { FitText(column, text + "1H"); }};

    ConnectGuarded(FView, &TGridView::CellClicked, this, [this](const TCellClick& click) { CellClicked(click); });
    ConnectGuarded(FView, &TGridView::CellDoubleClicked, this, [this] { CellDoubleClicked(); });
    ConnectGuarded(FView, &TGridView::CurrentColumnChanged, this, [this] { UpdateSelectedField(); });
    ConnectGuarded(&FView->GetHeader(), &QHeaderView::sectionClicked, this,
                   [this](int column) { TitleClicked(column); });
}

TDataSource* TZentDBGridDX::GetDataSource() const
{
    return FData->GetDataSource();
}

void TZentDBGridDX::SetDataSource(TDataSource* value)
{
    FData->SetDataSource(value);
}

TDataSet* TZentDBGridDX::GetDataSet() const
{
    return FData->GetDataSet();
}

// Looks

bool TZentDBGridDX::GetShowImages() const
{
    return FPainter->ShowImages;
}

void TZentDBGridDX::SetShowImages(bool value)
{
    ChangeLook(FPainter->ShowImages, value);
}

bool TZentDBGridDX::GetHighlightSuspiciousValues() const
{
    return FPainter->HighlightSuspiciousValues;
}

void TZentDBGridDX::SetHighlightSuspiciousValues(bool value)
{
    ChangeLook(FPainter->HighlightSuspiciousValues, value);
}

bool TZentDBGridDX::GetShowNullValues() const
{
    return FPainter->ShowNullValues;
}

void TZentDBGridDX::SetShowNullValues(bool value)
{
    ChangeLook(FPainter->ShowNullValues, value);
}

void TZentDBGridDX::SetShowHyperlinks(bool value)
{
    if (std::exchange(FShowHyperlinks, value) != value)
        DataSetChanged();
}

bool TZentDBGridDX::GetShowCellHints() const
{
    return FHints->Enabled;
}

void TZentDBGridDX::SetShowCellHints(bool value)
{
    FHints->Enabled = value;
}

// Columns

const QList<TGridColumn>& TZentDBGridDX::GetColumns() const
{
    return FData->Columns;
}

void TZentDBGridDX::ProcessMessageLoop()
{
    MainThread::ProcessPending(this);
}

int TZentDBGridDX::GetStretchColumn() const
{
    return FSizer->GetStretchColumn();
}

void TZentDBGridDX::SetStretchColumn(int value)
{
    FSizer->SetStretchColumn(value);
}

void TZentDBGridDX::SetColumnAutoWidth(bool value)
{
    FSizer->SetAutoWidth(value);
}

void TZentDBGridDX::FitText(int column, const QString& text)
{
    // A number that is cut off says nothing, and ids grow longer further down.
    const TField* field = FData->Model.GetField(column);
    if (AdjustColumnByText || (field && field->IsNumber()))
        FSizer->FitText(column, text);
}

void TZentDBGridDX::DataSetChanged()
{
    if (!FData->GetOpenDataSet())
        FData->Columns.clear();
    // The next click on a column must not hit its neighbour because another program has written.
    const TDataSet* dataSet = FData->GetDataSet();
    FMayWiden |= !dataSet || !dataSet->IsRefreshedUnasked();
    if (!std::exchange(FAdjustQueued, true))
        MainThread::Post([this] { AdjustColumns(); }, this);
}

void TZentDBGridDX::AdjustColumns()
{
    FAdjustQueued = false;
    // The window breathes during long work on the dataset, whose end will ask for the columns again.
    const TDataSet* dataSet = FData->GetOpenDataSet();
    if (dataSet && dataSet->ControlsDisabled())
        return;
    QList<TGridColumn> columns;
    QStringList titles;
    if (dataSet && (DynamicColumns || !FData->Columns.isEmpty())) {
        for (int index = 0; TField* field = FData->Model.GetField(index); ++index) {
            columns.append({.Index = index, .Field = field, .FieldName = field->GetFieldName(), .Properties = {}});
            titles.append(field->GetDisplayLabel());
        }
    }
    InitColumns(columns);
    const TGridColumn* former = FData->FindColumn(FView->GetCurrentColumn());
    const QString formerName = former ? former->FieldName : QString();
    FData->Columns = std::move(columns);
    FView->GetHeader().SetTitles(titles);
    const bool mayWiden = std::exchange(FMayWiden, false);
    if (FSizer->MeasureColumns(mayWiden))
        GoToColumnOf(formerName, !mayWiden);
    FSorting->UpdateMarks();
    FFilter->UpdateEdits();
    FView->Invalidate();
    UpdateSelectedField();
}

/// What is typed next is meant for that field, wherever it stands now.
void TZentDBGridDX::GoToColumnOf(const QString& fieldName, bool isUnasked)
{
    const auto column = std::ranges::find(FData->Columns, fieldName, &TGridColumn::FieldName);
    const bool isThere = column != FData->Columns.end();
    FView->SetCurrentColumn(isThere ? column->Index : 0);
    // Or it would replace the first one's value.
    if (!isThere && isUnasked)
        FData->GoNowhere();
    else if (!isThere && FView->GetRowMark() == TRowMark::Inserting)
        FData->GoToTypedColumn(0);
    FView->ShowCurrentRow();
}

void TZentDBGridDX::InitColumns(QList<TGridColumn>& columns)
{
    for (TGridColumn& column : columns)
        InitColumn(column);
}

void TZentDBGridDX::InitColumn(TGridColumn& column)
{
    column.Filtering = column.Field->GetFieldKind() == fkData;
    column.Properties.Kind = ChooseEditor(column);
    column.Properties.Hyperlinks = FShowHyperlinks && TextFieldTypes.Contains(column.Field->GetDataType());
    InitColumnProperties(column, column.Properties);
}

TEditorKind TZentDBGridDX::ChooseEditor(const TGridColumn& column)
{
    switch (column.Field->GetDataType()) {
    case ftBoolean: return TEditorKind::CheckBox;
    case ftDate: return TEditorKind::Date;
    case ftDateTime: return TEditorKind::DateTime;
    case ftFloat:
    case ftCurrency:
    case ftLargeint: return FShowCalculator && !UseTextEditor(column) ? TEditorKind::Calculator : TEditorKind::Number;
    default: return TEditorKind::Text;
    }
}

// Order and filter

QString TZentDBGridDX::GetOrderClause() const
{
    return FSorting->GetOrderClause();
}

void TZentDBGridDX::TitleClicked(int column)
{
    if (!FSorting->CanSortBy(column))
        return;
    FEditing->Commit();
    BeforeSort(this);
    FSorting->TitleClicked(column, QApplication::keyboardModifiers());
    AfterSort(this);
    FView->ShowCurrentRow();
}

bool TZentDBGridDX::GetShowFilter() const
{
    return FFilter->GetVisible();
}

void TZentDBGridDX::SetShowFilter(bool value)
{
    FFilter->SetVisible(value);
    FFilter->UpdateEdits();
}

bool TZentDBGridDX::IsFilterRowFocused() const
{
    return FFilter->HasFocus();
}

TZentFilterCriteria TZentDBGridDX::SaveFilter() const
{
    return FFilter->GetCriteria();
}

void TZentDBGridDX::LoadFilter(const TZentFilterCriteria& criteria)
{
    ProcessMessageLoop();
    FFilter->Apply(criteria);
}

// Selection

TField* TZentDBGridDX::GetSelectedField() const
{
    return FData->GetOpenDataSet() ? FData->Model.GetField(FView->GetCurrentColumn()) : nullptr;
}

void TZentDBGridDX::UpdateSelectedField()
{
    TField* field = GetSelectedField();
    const bool lost = std::exchange(FHadSelectedField, field != nullptr) && !field;
    if (field == FSelectedField && !lost)
        return;
    FSelectedField = field;
    OnSelectedFieldChange(this);
}

qint64 TZentDBGridDX::GetSelectedCount() const
{
    return FView->GetSelectionOrCurrent().CountRows(FView->RowCount());
}

QList<int> TZentDBGridDX::GetSelectedRows() const
{
    return FView->GetSelectionOrCurrent().ListRows(FView->RowCount());
}

QList<TShownRow> TZentDBGridDX::GetShownSelection() const
{
    return FData->GetShownSelection();
}

QList<TField*> TZentDBGridDX::GetSelectedFields() const
{
    QList<TField*> fields;
    const TGridRange columns = FView->GetSelectionOrCurrent().Columns;
    for (int column = columns.First; column <= columns.Last; ++column)
        if (TField* field = FData->Model.GetField(column))
            fields.append(field);
    return fields;
}

TSelectionHold::TSelectionHold(TZentDBGridDX& grid) : FGrid(&grid)
{
    if (TDataSet* dataSet = grid.FData->GetOpenDataSet())
        dataSet->CheckBrowseMode();
    // "All" means the same afterwards, and takes long to list.
    if (!grid.FView->GetSelection().IsAll())
        grid.FData->HeldSelection = grid.GetShownSelection();
}

TSelectionHold::~TSelectionHold()
{
    if (FGrid)
        FGrid->FData->HeldSelection.reset();
}

void TZentDBGridDX::SelectRows(const QList<int>& rows)
{
    TGridSelection selection;
    for (const int row : rows)
        selection.AddRows({row, row});
    if (!rows.isEmpty())
        FData->GoToRow(rows.last());
    FView->SetSelection(selection);
}

// Editing

bool TZentDBGridDX::GetReadOnly() const
{
    return FData->ReadOnly;
}

void TZentDBGridDX::SetReadOnly(bool value)
{
    if (value)
        FEditing->Close();
    ChangeLook(FData->ReadOnly, value);
}

void TZentDBGridDX::SetShowCalculator(bool value)
{
    if (std::exchange(FShowCalculator, value) != value)
        DataSetChanged();
}

bool TZentDBGridDX::IsEditorFocused() const
{
    return FEditing->HasFocus() || FEditing->IsComposing();
}

TEnterKey TZentDBGridDX::GetEnterKey() const
{
    return FEditing->EnterKey;
}

void TZentDBGridDX::SetEnterKey(TEnterKey value)
{
    FEditing->EnterKey = value;
}

void TZentDBGridDX::EditCell()
{
    FEditing->DoubleClick();
}

void TZentDBGridDX::DeleteSelected(TConfirm confirm)
{
    DeleteSelection(*FData, confirm);
}

// Mouse and keys

void TZentDBGridDX::CellClicked(const TCellClick& click)
{
    const QModelIndex cell = FView->GetCurrentCell();
    const bool onButton = FPainter->ButtonRect(cell).contains(click.Position);
    if (const QUrl link = onButton ? QUrl() : FPainter->LinkAt(cell, click.Position); link.isValid())
        QDesktopServices::openUrl(link);
    else
        FEditing->Click(click, FImmediateEditor);
}

void TZentDBGridDX::CellDoubleClicked()
{
    FEditing->Commit();
    if (RecordEditorOnDblClick)
        EditRecord();
    else
        DoDblClick();
}

bool TZentDBGridDX::eventFilter(QObject* watched, QEvent* event)
{
    if (watched != FView)
        return false;
    return GuardOr(event->type() != QEvent::FocusOut, [&] {
        if (FEditing->HandleComposing(*event))
            return true;
        // What the filter row and the editors leave alone comes by here on its way to the form.
        const bool isKey = event->type() == QEvent::KeyPress || event->type() == QEvent::KeyRelease;
        return !(isKey && (IsFilterRowFocused() || IsEditorFocused())) && FilterViewEvent(*event);
    });
}

bool TZentDBGridDX::FilterViewEvent(QEvent& event)
{
    switch (event.type()) {
    case QEvent::KeyPress: return KeyPressed(static_cast<QKeyEvent&>(event));
    case QEvent::KeyRelease: {
        QKeyCombination key = static_cast<QKeyEvent&>(event).keyCombination();
        OnKeyUp(this, key);
        return key.key() == Qt::Key_unknown;
    }
    case QEvent::ShortcutOverride:
        // Esc cancels the row before it closes the form.
        if (static_cast<QKeyEvent&>(event).key() != Qt::Key_Escape || FView->GetRowMark() == TRowMark::Current)
            return false;
        event.accept();
        return true;
    case QEvent::InputMethod: TextComposed(static_cast<QInputMethodEvent&>(event).commitString()); return true;
    default: return false;
    }
}

/// An input method has made a text of the keys, or only of one: it may pass on a blank for a check box in this way.
void TZentDBGridDX::TextComposed(const QString& text)
{
    // A click elsewhere makes some give up what is unfinished, like an accent without its letter. The rows have not
    // shown it, so it must not replace the value of a cell.
    if (QGuiApplication::mouseButtons())
        return;
    if (text.size() != 1)
        return text.isEmpty() ? void() : WordComposed(text);
    // The blank of Japanese is a wide one.
    const QChar character = text.front();
    const int key = character.isSpace() ? int(Qt::Key_Space) : character.toUpper().unicode();
    KeyPressed({QEvent::KeyPress, key, Qt::NoModifier, text});
}

/// Where its first letter has begun a filter, the others go on with it.
void TZentDBGridDX::WordComposed(const QString& word)
{
    QChar first = word.front();
    OnKeyPress(this, first);
    if (!first.isNull())
        return TypeText(word);
    QInputMethodEvent others;
    others.setCommitString(word.sliced(1));
    QApplication::sendEvent(window()->focusWidget(), &others);
}

bool TZentDBGridDX::TypeIntoFilter(QChar character)
{
    // The columns follow the rows, and fast typists are ahead of them.
    if (FData->Columns.isEmpty())
        ProcessMessageLoop();
    // Some input methods would send their word once more when the focus changes.
    QGuiApplication::inputMethod()->reset();
    if (!FFilter->GetVisible() || !FFilter->Enter())
        return false;
    QKeyEvent typed(QEvent::KeyPress, Qt::Key_unknown, Qt::NoModifier, character);
    QApplication::sendEvent(window()->focusWidget(), &typed);
    return true;
}

void TZentDBGridDX::TypeText(const QString& text)
{
    FEditing->TypeText(text);
}

bool TZentDBGridDX::KeyPressed(const QKeyEvent& key)
{
    const QPointer<TZentDBGridDX> self(this);
    QKeyCombination combination = key.keyCombination();
    OnKeyDown(this, combination);
    // A letter that the keyboard has no key for arrives as an unknown one.
    if (!self || (combination.key() == Qt::Key_unknown && key.key() != Qt::Key_unknown))
        return true;
    if (!key.text().isEmpty()) {
        QChar character = key.text().front();
        OnKeyPress(this, character);
        if (!self || character.isNull())
            return true;
    }
    return HandleKey(key);
}

bool TZentDBGridDX::HandleKey(const QKeyEvent& key)
{
    // A held key stops at the first row, and a changed row is stored first.
    const bool stepsUp = key.matches(QKeySequence::MoveToPreviousLine) && !key.isAutoRepeat();
    const bool isTop = FView->GetCurrentRow() == std::min(FView->RowCount() - 1, 0);
    if (stepsUp && isTop && FView->GetRowMark() == TRowMark::Current && FFilter->Enter())
        return true;
    if (key.key() != Qt::Key_Delete || key.modifiers().testFlag(Qt::ShiftModifier))
        return FEditing->HandleKey(key);
    DeleteSelected(TConfirm::Yes);
    return true;
}

void TZentDBGridDX::contextMenuEvent(QContextMenuEvent* event)
{
    if (!PopupMenu)
        return event->ignore();
    const QRect cell = FView->visualRect(FView->GetCurrentCell()) & FView->viewport()->rect();
    const bool atCell = event->reason() == QContextMenuEvent::Keyboard && !cell.isEmpty();
    PopupMenu->popup(atCell ? FView->viewport()->mapToGlobal(cell.bottomLeft()) : event->globalPos());
}
