#include "lumbra/ui/grid/cells/CellEditing.h"

#include "lumbra/sqlite/dataset/SQLDataSet.h"
#include "lumbra/sqlite/dataset/UntouchedRow.h"
#include "lumbra/ui/controls/MemoText.h"
#include "lumbra/ui/forms/MessageDlg.h"
#include "lumbra/ui/grid/cells/StoredValue.h"
#include "lumbra/ui/grid/clipboard/RowClipboard.h"
#include "platform/data/FieldClasses.h"
#include "platform/rtl/Guard.h"
#include "platform/rtl/Localize.h"
#include "platform/ui/ComposedWords.h"

#include <QApplication>
#include <QInputMethod>
#include <QKeyEvent>
#include <QLineEdit>
#include <QScopedValueRollback>

namespace {

bool HasControl(const QKeyEvent& key)
{
    return key.modifiers().testFlag(Qt::ControlModifier);
}

/// Spreadsheets begin another line of a cell with Alt+Enter, and here that takes the text editor.
bool AsksForButton(const QKeyEvent& key)
{
    return IsEnter(key) && key.modifiers().testAnyFlags(Qt::ControlModifier | Qt::AltModifier);
}

bool AsksForDropDown(const QKeyEvent& key)
{
    return key.key() == Qt::Key_Down && key.modifiers().testFlag(Qt::AltModifier);
}

/// A held key stops at the last row.
bool MayBeginRow(const QKeyEvent& key)
{
    return key.key() == Qt::Key_Down && !key.isAutoRepeat() && !(key.modifiers() & ~Qt::KeypadModifier);
}

void SendKey(QWidget& editor, Qt::Key key, Qt::KeyboardModifiers modifiers = {})
{
    QKeyEvent event(QEvent::KeyPress, key, modifiers);
    QApplication::sendEvent(&editor, &event);
}

} // namespace

TCellEditing::TCellEditing(TZentGridDBDataController& data, const TCellPainter& painter, QObject& grid)
    : FData(data), FView(data.View), FPainter(painter), FGrid(grid), FWord(data.View)
{
    FData.OnUpdateData = {this, &TCellEditing::Commit};
    FData.OnRecordChanged = {this, &TCellEditing::RecordChanged};
    FWord.OnGivenUp = {this, [this] { FModified = false; }};
    ConnectGuarded(&FView, &TGridView::CellsMoved, this, [this] { Place(); });
    ConnectGuarded(&FView, &TGridView::CurrentColumnChanged, this, [this] { CurrentCellChanged(); });
}

TCellEditing::~TCellEditing()
{
    if (FEditor)
        delete &std::exchange(FEditor, nullptr)->GetWidget();
}

bool TCellEditing::HasFocus() const
{
    const QWidget* focus = FView.window()->focusWidget();
    return FEditor && (focus == &FEditor->GetWidget() || FEditor->GetWidget().isAncestorOf(focus));
}

/// Null when the current cell cannot be typed over.
const TColumnProperties* TCellEditing::GetEditableProperties() const
{
    const QModelIndex cell = FView.GetCurrentCell();
    const TGridColumn* column = FData.FindColumn(cell.column());
    const bool editable = column && !column->Properties.ReadOnly && FData.GetWritableDataSet() &&
                          cell.flags().testFlag(Qt::ItemIsEditable);
    return editable ? &column->Properties : nullptr;
}

bool TCellEditing::Open()
{
    if (!FEditor) {
        if (!CreateEditor())
            return false;
        // Otherwise some input methods send what they have shown until now, even an accent that was taken back.
        QGuiApplication::inputMethod()->reset();
    }
    FEditor->GetWidget().setFocus();
    return true;
}

/// Spreadsheets add to the text there, so what is typed next must not replace it.
bool TCellEditing::OpenBehindText()
{
    if (!Open())
        return false;
    // A fixed list would go to its last item.
    if (GetEditableProperties()->Kind != TEditorKind::FixedList)
        SendKey(FEditor->GetWidget(), Qt::Key_End);
    return true;
}

/// Without the focus.
bool TCellEditing::CreateEditor()
{
    const TColumnProperties* properties = GetEditableProperties();
    if (!properties)
        return false;
    FCell = FView.GetCurrentCell();
    FView.scrollTo(FCell);
    FEditor = CreateCellEditor(*properties, FView.viewport());
    const QString text = FCell.data(Qt::EditRole).toString();
    FEditor->SetText(text);
    if (IsNote(text))
        SendKey(FEditor->GetWidget(), Qt::Key_End);
    FEditor->OnEdited = {this, &TCellEditing::Edited};
    FEditor->OnPicked = {this, &TCellEditing::Picked};
    FClickedInside = FIsAsClicked = FIsTypedOver = FIsOpenedByText = FIsRefused = false;
    FReplacedText.Begin();

    QWidget& widget = FEditor->GetWidget();
    widget.installEventFilter(this);
    Place();
    widget.show();
    return true;
}

QStringList TCellEditing::GetTextsOnShow() const
{
    const TGridRange rows = FView.GetRowsOnShow();
    QStringList texts;
    for (int row = rows.First; row <= rows.Last; ++row)
        texts.append(FCell.siblingAtRow(row).data(Qt::EditRole).toString());
    texts.removeAll(QString());
    return texts;
}

void TCellEditing::WatchReplacing(const QEvent& event)
{
    if (const auto* line = qobject_cast<const QLineEdit*>(&FEditor->GetWidget()))
        FReplacedText.Watch(*line, event, !FIsOpenedByText);
}

void TCellEditing::AskAboutLostText()
{
    const TDataSet* dataSet = FData.GetOpenDataSet();
    const TField* field = FData.Model.GetField(FCell.column());
    // In a new record nothing is stored yet.
    if (!dataSet || !field || dataSet->GetState() == dsInsert)
        return;
    // A program that is ended meanwhile stores the row without this text.
    if (FIsAsking)
        throw EAbort();
    const QScopedValueRollback asking(FIsAsking, true);
    const QString typed = FEditor->GetText();
    using TDoubt = TReplacedText::TDoubt;
    const TDoubt doubt = FData.IsInAddedRow() || FCell == FUntypedCell ? TDoubt::IsElsewhere
                         : FData.IsInFoundCell()                       ? TDoubt::IsFound
                                                                       : TDoubt::None;
    const auto [meant, isFinal] = FReplacedText.Ask(
        *field, FCell.data(Qt::EditRole).toString(), typed, [this] { return GetTextsOnShow(); }, doubt);
    if (FEditor && meant != typed)
        FEditor->SetText(meant);
    if (isFinal)
        return;
    // Only so is the text still selected behind a click elsewhere, and the next one replaces it.
    if (FEditor && FView.hasFocus())
        FEditor->GetWidget().setFocus(Qt::TabFocusReason);
    throw EAbort();
}

bool TCellEditing::BeginWord(const QEvent& event)
{
    if (FEditor || event.type() != QEvent::InputMethod || !HoldsWord(static_cast<const QInputMethodEvent&>(event)))
        return false;
    PrepareTyping();
    const TColumnProperties* properties = GetEditableProperties();
    if (!properties || properties->Kind == TEditorKind::FixedList || !CreateEditor())
        return false;
    FIsTypedOver = IsTypingOver(event);
    FIsOpenedByText = true;
    WatchReplacing(event);
    FWord.Begin(*FEditor);
    return true;
}

bool TCellEditing::HandleComposing(QEvent& event)
{
    if (!FWord.IsOpen() && !BeginWord(event))
        return false;
    if (event.type() != QEvent::FocusOut)
        return FWord.HandleEvent(event);
    // Other windows give the focus back.
    if (FView.window()->focusWidget() != &FView && !HasFocus())
        Commit();
    return false;
}

/// Scrolled out of view, the editor has no size but keeps its text and the focus.
void TCellEditing::Place()
{
    if (!FEditor)
        return;
    QRect rect = FView.visualRect(FCell).adjusted(0, 0, -FPainter.ButtonRect(FCell).width(), 0);
    rect.setLeft(std::max(rect.left(), FView.GetIndicatorWidth()));
    FEditor->GetWidget().setGeometry(rect.isEmpty() ? QRect() : rect);
}

void TCellEditing::Close()
{
    if (!FEditor)
        return;
    const bool hadFocus = HasFocus();
    ICellEditor* editor = std::exchange(FEditor, nullptr);
    FWord.End();
    FModified = false;
    editor->OnEdited = editor->OnPicked = nullptr;
    if (hadFocus)
        FView.setFocus();
    editor->GetWidget().hide();
    editor->GetWidget().deleteLater();
}

void TCellEditing::Edited()
{
    auto closeUnlessEditing = qScopeGuard([this] { Close(); });
    const QScopedValueRollback beginning(FBeginningEdit, true);
    if (!FData.Edit() || !FEditor)
        return;
    closeUnlessEditing.dismiss();
    FModified = true;
    OnTextTyped(FCell.column(), FEditor->GetText());
}

void TCellEditing::Picked()
{
    Edited();
    Commit();
}

void TCellEditing::Commit()
{
    auto keepText = qScopeGuard([this] {
        FModified = FEditor != nullptr;
        if (FEditor && FView.hasFocus())
            FEditor->GetWidget().setFocus();
    });
    if (FEditor && FModified)
        AskAboutLostText();
    if (FEditor && std::exchange(FModified, false)) {
        auto selectRefused = qScopeGuard([this] { SelectRefusedText(); });
        // A copied line brings its end with it.
        Write(WithoutTypedEnd(FEditor->GetText(), FCell.data(Qt::EditRole).toString()));
        selectRefused.dismiss();
    }
    keepText.dismiss();
    Close();
}

/// Who is told how to write it types it anew.
void TCellEditing::SelectRefusedText()
{
    if (auto* line = FEditor ? qobject_cast<QLineEdit*>(&FEditor->GetWidget()) : nullptr) {
        line->selectAll();
        FIsRefused = true;
    }
}

/// Raises what the field refuses. False after a refusal by the model, which has been reported.
bool TCellEditing::WriteToRecord(const QModelIndex& cell, const QVariant& value)
{
    const TDataSet* dataSet = FData.GetOpenDataSet();
    TField* field = dataSet && dataSet->IsEditing() ? FData.Model.GetField(cell.column()) : nullptr;
    // A number that is stored as a text is typed once more to become one.
    const bool isSame = field && value == cell.data(Qt::EditRole) && !dataSet->GetActiveRecord()->IsSuspicious(*field);
    // The model knows when nothing was changed, and how to begin an edit.
    if (!field || value.typeId() != QMetaType::QString || isSame)
        return FData.Model.setData(cell, value, Qt::EditRole);
    WriteTypedText(*field, value.toString());
    return true;
}

void TCellEditing::Write(const QVariant& value)
{
    // A refused text stays in its editor, while the user may have gone to the filter of another column.
    const QModelIndex current = FView.GetCurrentCell();
    const QModelIndex cell = FEditor ? current.siblingAtColumn(FCell.column()) : current;
    const TNotifyEvent onChange = FData.Columns.value(cell.column()).Properties.OnChange;
    const QString former = cell.data(Qt::EditRole).toString();
    if (!WriteToRecord(cell, value))
        throw EAbort();
    if (!former.isEmpty() && former != value.toString())
        FReplaced = {former, value.toString()};
    onChange(&FGrid);
}

/// What was typed stays only while its record is being edited; otherwise the editor would show a stale value.
void TCellEditing::RecordChanged()
{
    const TDataSet* dataSet = FData.GetOpenDataSet();
    const qint64 row = dataSet ? dataSet->GetRecordIndex() : -1;
    if (dataSet && dataSet->GetState() == dsInsert)
        FNewRow = {row, FView.RowCount()};
    // One that was cancelled or deleted has left its place to a stored row.
    else if (FNewRow.Index >= 0 && (row != FNewRow.Index || FView.RowCount() < FNewRow.RowCount)) {
        FNewRow = {};
        FData.RowStart.Gone();
    }
    if (row != FRowAbove)
        FRowAbove = -1;
    CurrentCellChanged();
    const bool stillEditing = dataSet && dataSet->IsEditing() && dataSet->GetRecordIndex() == FCell.row();
    if (!FBeginningEdit && !(FModified && stillEditing))
        Close();
}

/// Whoever comes back to a cell by other keys doesn't go on from where Tab or Enter had set out.
void TCellEditing::CurrentCellChanged()
{
    if (!HasComeByTab())
        FReached = {};
    if (FPassedCell != FView.GetCurrentCell())
        FPassedCell = {};
    // After a filter or a refresh, another record may stand in its place.
    FIsClicked = false;
}

bool TCellEditing::Toggle()
{
    const TColumnProperties* properties = GetEditableProperties();
    const QModelIndex cell = FView.GetCurrentCell();
    if (!properties || properties->Kind != TEditorKind::CheckBox)
        return false;
    const std::optional<Qt::CheckState> state = FPainter.GetCheckState(cell);
    if (!state && !cell.data(TDataSetTableModel::IsNullRole).toBool())
        return false;
    Write(state != Qt::Checked);
    return true;
}

bool TCellEditing::ClickButton()
{
    const QModelIndex cell = FView.GetCurrentCell();
    FView.scrollTo(cell);
    if (FPainter.ButtonRect(cell).isEmpty())
        return false;
    // The handler's dialog may have the columns rebuilt.
    const TNotifyEvent onButtonClick = FData.Columns[cell.column()].Properties.OnButtonClick;
    // The list that the button opens is to find the number for it.
    const TField* field = FData.Model.GetField(cell.column());
    const bool isName = FEditor && field && IsNameForReference(*field, FEditor->GetText());
    isName ? Close() : Commit();
    onButtonClick(&FGrid);
    return true;
}

/// Other values of such a column are shown and edited as texts.
bool TCellEditing::ShowsCheckBox() const
{
    const TColumnProperties* properties = GetEditableProperties();
    return properties && properties->Kind == TEditorKind::CheckBox &&
           FPainter.GetValueText(FView.GetCurrentCell()).isEmpty();
}

void TCellEditing::DoubleClick()
{
    // The first of the two clicks has switched a check box already, and a text editor would cover it.
    if (!ShowsCheckBox())
        Open();
}

void TCellEditing::PressRow(bool wasBelow)
{
    FRowAbove = wasBelow ? FView.GetCurrentRow() : -1;
}

void TCellEditing::Click(const TCellClick& click, bool opensAtOnce)
{
    const QModelIndex cell = FView.GetCurrentCell();
    // One click only selects a cell, also that to which Enter has led: the next key may be an arrow that is to leave
    // it.
    const bool isSecond = std::exchange(FIsClicked, true);
    FReplacedText.Clicked();
    FReached = {};
    FPassedCell = {};
    FMended = {};
    if (IsInEmptyRow())
        FData.RowStart.SetColumn(cell.column());
    // Other rows show no buttons.
    if (click.OnCurrentRow && FPainter.ButtonRect(cell).contains(click.Position)) {
        ClickButton();
    } else if (ShowsCheckBox()) {
        const bool onBox = FPainter.CheckBoxRect(FView.visualRect(cell)).contains(click.Position);
        // Whoever is typing a new row has come to fill in that value.
        const bool isTyping = FView.GetRowMark() == TRowMark::Inserting && !IsInEmptyRow();
        if (onBox && (isSecond || isTyping || FPainter.GetCheckState(cell)))
            Toggle();
    } else if (opensAtOnce || isSecond) {
        const bool isNew = !FEditor;
        FIsAsClicked = Open() && isNew;
    }
}

/// Behind the last column comes the first of the next row. False at either end of the data.
bool TCellEditing::GoToNextCell(int step)
{
    const bool isFirstTyped = HasComeByTab() ? FReached.IsFirstTyped : FModified;
    Commit();
    FView.SetSelection({});
    if (const std::optional<int> number = step > 0 ? FData.RowStart.TakeTab(HasComeByTab()) : std::nullopt) {
        FReached = {FView.GetCurrentCell(), *number, isFirstTyped};
        return true;
    }
    const int column = FView.GetCurrentColumn() + step;
    if (column < 0 || column >= FView.ColumnCount())
        return GoToNextRow(step, step > 0 ? 0 : FView.ColumnCount() - 1, FData.RowStart.GetColumn());
    const int firstColumn = GetFirstColumn();
    FView.SetCurrentColumn(column);
    FReached = {FView.GetCurrentCell(), firstColumn, isFirstTyped};
    return true;
}

/// Where the keys have set out that led to the right until here.
std::optional<int> TCellEditing::GetTabStart() const
{
    return HasComeByTab() ? std::optional(FReached.FirstColumn) : std::nullopt;
}

int TCellEditing::GetFirstColumn() const
{
    return GetTabStart().value_or(FView.GetCurrentColumn());
}

/// Down in a spreadsheet, and to the right in a form. Whoever is used to the one replaces a neighbour's value with each
/// of his own where it does the other, and types a list of names into one record.
bool TCellEditing::GoOnByEnter(const QKeyEvent& key)
{
    const int step = key.modifiers().testFlag(Qt::ShiftModifier) ? -1 : 1;
    const bool goesDownColumn = FPassedCell.isValid();
    Commit();
    // The items of other lists are entered cell by cell, and each cell is stored at once.
    const auto* rows = qobject_cast<const TDLSQLDataSet*>(FData.GetOpenDataSet());
    const bool isNew = rows && rows->GetRecordIndex() == FNewRow.Index;
    const bool isLastColumn = FView.GetCurrentColumn() == FView.ColumnCount() - 1;
    bool goesDown = rows && (goesDownColumn || !(isNew && isLastColumn));
    if (goesDown) {
        OnEnter(goesDown);
        FIsSpreadsheet = goesDown;
    }
    // The free line below the last record is the next one, also where that has stayed as it is.
    const auto beginBelow = [&] { return rows && step > 0 && !key.isAutoRepeat() && BeginRowBelow(); };
    if (!goesDown) {
        const bool moved = GoToNextCell(step);
        if (!moved && beginBelow())
            GoToRowStart();
        return moved || FView.GetRowMark() == TRowMark::Inserting;
    }
    FView.SetSelection({});
    const int newRowColumn = goesDownColumn ? FView.GetCurrentColumn() : FData.RowStart.GetColumn();
    FColumnAbove = GetFirstColumn();
    const bool hasOnlyPassed = HasComeByTab() && !FReached.IsFirstTyped;
    const bool moved = GoToNextRow(step, FColumnAbove, newRowColumn) || beginBelow();
    FPassedCell = FView.GetCurrentCell();
    FUntypedCell = hasOnlyPassed ? FPassedCell : QModelIndex();
    return moved;
}

bool TCellEditing::IsInEmptyRow() const
{
    const TDataSet* dataSet = FData.GetOpenDataSet();
    return dataSet && ::IsInEmptyRow(*dataSet);
}

bool TCellEditing::GoToNextRow(int step, int column, int newRowColumn)
{
    // Left behind, an empty new row would be gone, and the next text would replace the last stored value.
    if (step > 0 && IsInEmptyRow()) {
        FData.GoToTypedColumn(column);
        FData.RowStart.Opened();
        return true;
    }
    if (FView.GetRowMark() == TRowMark::Inserting)
        FData.RowStart.Ended(GetTabStart());
    // The same keys are to fill each row of a list, which need not begin with the key. Begun between stored rows, it
    // goes on there, and not over the next of them.
    if (step > 0 && LeaveTypedRow(FData.RowStart.GetColumn()))
        return IsInEmptyRow() || InsertRow(&TDataSet::Insert);
    const bool wasEditing = FView.GetRowMark() != TRowMark::Current;
    if (step > 0 && FData.GoToTypedRow()) {
        FView.SetCurrentColumn(column);
        return true;
    }
    const bool mayBeginRow = step > 0 && wasEditing;
    // Those that others have added since are not on show yet, and a move would find them.
    const bool isLast = step > 0 && FData.IsLastRow();
    const bool hasBegunRow = mayBeginRow && !FData.LacksValueBelow(column) && FData.BeginRowBehindUnseen();
    // By the row's number nothing can be told: a row that was posted may have left it to the next one.
    if (!hasBegunRow && !isLast && FData.MoveBy(step)) {
        FView.SetCurrentColumn(column);
        return true;
    }
    if (hasBegunRow || (mayBeginRow && BeginRowBehindLast(column, isLast)))
        newRowColumn > 0 ? FData.GoToTypedColumn(newRowColumn) : GoToRowStart();
    if (IsInEmptyRow())
        FData.RowStart.Opened();
    return wasEditing;
}

/// By a key that moves up or down.
void TCellEditing::LeaveRow(const QKeyEvent& key)
{
    const int column = FView.GetCurrentColumn();
    if (MayBeginRow(key) && (LeaveTypedRow(column) || FData.GoToTypedRow() ||
                             (!FData.LacksValueBelow(column) && FData.BeginRowBehindUnseen())))
        return;
    const bool isLast = MayBeginRow(key) && FData.IsLastRow();
    if (!isLast)
        FView.HandleMoveKey(key);
    if (MayBeginRow(key))
        BeginRowBehindLast(column, isLast);
}

/// Whoever has corrected the last record goes on with the next one. False if a move has found that, or others have just
/// added it.
bool TCellEditing::BeginRowBehindLast(int column, bool isLast)
{
    TDataSet* dataSet = FData.GetOpenDataSet();
    if (dataSet && isLast)
        dataSet->CheckBrowseMode();
    return dataSet && (isLast || dataSet->Eof()) && !FData.GoToAddedRow(column) && InsertRow(&TDataSet::Append);
}

/// Stores a new row that was typed into and goes to that column of the next one, or of another new row behind the last:
/// whoever enters a list goes on with it. False, and nothing happens, in any other row.
bool TCellEditing::LeaveTypedRow(int column)
{
    TDataSet* dataSet = FData.GetOpenDataSet();
    if (!dataSet || dataSet->GetState() != dsInsert || !dataSet->GetModified())
        return false;
    // Behind an appended row there are only those that others have added since, which are not to be typed over.
    const bool wasAppended = dataSet->GetActiveRecord()->GetBookmarkFlag() == bfEOF;
    // In a table's own order it goes behind the last one. Nobody would see there that it is stored.
    FData.StoreTypedRow();
    const bool hasNext = !wasAppended && FData.MoveBy(1);
    FView.SetCurrentColumn(column);
    return hasNext || InsertRow(&TDataSet::Append);
}

bool TCellEditing::InsertRow(void (TDataSet::*insert)())
{
    TDataSet* dataSet = FData.GetWritableDataSet();
    if (dataSet)
        (dataSet->*insert)();
    return dataSet != nullptr;
}

bool TCellEditing::CancelRow()
{
    TDataSet* dataSet = FData.GetOpenDataSet();
    if (!dataSet || !dataSet->IsEditing())
        return false;
    // In a spreadsheet Esc takes back no more than the cell, and is often pressed twice.
    if (dataSet->GetModified() && !ConfirmLoss(Localize("Discard the changes?")))
        return true;
    const int column = FData.RowStart.GetColumn();
    const bool beginsAnew = dataSet->GetState() == dsInsert && dataSet->GetModified() &&
                            dataSet->GetActiveRecord()->GetBookmarkFlag() == bfEOF;
    dataSet->Cancel();
    // What is typed next is meant for a new row again, and would replace the last stored one.
    if (beginsAnew) {
        FView.SetCurrentColumn(column);
        InsertRow(&TDataSet::Append);
    }
    return true;
}

bool TCellEditing::HoldsNumberOrDate() const
{
    const TField* field = FData.Model.GetField(FView.GetCurrentColumn());
    return field && (field->IsNumber() || DateTimeFieldTypes.Contains(field->GetDataType()));
}

bool TCellEditing::TypeInto(const QKeyEvent& key)
{
    const bool isCharacter = !key.text().isEmpty() && key.text().front().isPrint() && !HasControl(key) &&
                             !key.modifiers().testFlag(Qt::AltModifier);
    if (!isCharacter && key.key() != Qt::Key_Backspace)
        return false;
    QKeyEvent typed(QEvent::KeyPress, key.key(), key.modifiers(), key.text());
    return BeginTyping(typed);
}

void TCellEditing::TypeText(const QString& text)
{
    QInputMethodEvent typed;
    typed.setCommitString(text);
    BeginTyping(typed);
}

/// Some results look like a table, and whole lists were typed into them in vain.
void TCellEditing::CheckCanModify() const
{
    const auto* rows = qobject_cast<const TDLSQLDataSet*>(FData.GetOpenDataSet());
    if (rows && !FData.ReadOnly && !rows->GetCanModify())
        throw EDatabaseError(Localize("These records can't be changed here: they come from a view or from several "
                                      "tables, or their file is read-only."));
}

void TCellEditing::BeginClickedRow()
{
    if (FView.RowCount() > 0 && FRowAbove < 0)
        return;
    // As in a spreadsheet, what is typed belongs where the click was, also a number that SQLite could give.
    const bool isColumnChosen = FView.GetCurrentColumn() == std::exchange(FColumnBelow, -1);
    isColumnChosen ? InsertRow(&TDataSet::Append) : BeginRow(&TDataSet::Append);
}

void TCellEditing::GoToRowStart()
{
    if (FData.RowStart.GoToFirstColumn())
        FNewRow = {};
}

/// Below the last one. Whoever has only looked at the value that Enter had left goes on where the row had begun.
bool TCellEditing::BeginRowBelow()
{
    if (FMended.Cell == FView.GetCurrentCell())
        FView.SetCurrentColumn(FMended.NewRowColumn);
    return BeginRow(&TDataSet::Append);
}

/// By a key that is pressed in a stored row, or below the rows. From the number of that one, which the grid opens with,
/// nobody means to type the next.
bool TCellEditing::BeginRow(void (TDataSet::*insert)())
{
    const auto* rows = qobject_cast<const TDLSQLDataSet*>(FData.GetWritableDataSet());
    const TField* field = FData.Model.GetField(FView.GetCurrentColumn());
    if (rows && field && rows->IsCounted(*field) && !rows->IsEditing())
        GoToRowStart();
    return InsertRow(insert);
}

/// Whoever has marked a block fills it from its first row on. The cursor stands in the last.
void TCellEditing::GoToMarkedStart()
{
    const TGridSelection marked = FView.GetSelection();
    const int current = FView.GetCurrentRow();
    if (FEditor || marked.IsAll() || marked.GetRows().size() != 1 || !marked.GetRows().front().Contains(current))
        return;
    FData.MoveBy(marked.GetRows().front().First - current);
    if (marked.Columns.Contains(FView.GetCurrentColumn()))
        FView.SetCurrentColumn(marked.Columns.First);
}

void TCellEditing::PrepareTyping()
{
    CheckCanModify();
    GoToMarkedStart();
    BeginClickedRow();
    if (!FEditor && GetEditableProperties())
        FData.CheckIsNoRowNumber();
    FMended = {};
    if (IsInEmptyRow())
        FData.RowStart.Typed(GetTabStart(), FIsClicked);
}

bool TCellEditing::BeginTyping(QEvent& input)
{
    PrepareTyping();
    if (!Open())
        return false;
    SeparateFromText(input);
    // Also where it is added to a text.
    FIsTypedOver = FIsOpenedByText = true;
    QApplication::sendEvent(&FEditor->GetWidget(), &input);
    return true;
}

void TCellEditing::SeparateFromText(const QEvent& input)
{
    auto* line = qobject_cast<QLineEdit*>(&FEditor->GetWidget());
    const QString typed = input.type() == QEvent::KeyPress
                              ? static_cast<const QKeyEvent&>(input).text()
                              : static_cast<const QInputMethodEvent&>(input).commitString();
    if (!line || line->hasSelectedText() || !NeedsBlankBetween(line->text(), typed))
        return;
    line->insert(" ");
    FReplacedText.AddToText();
}

/// Spreadsheets go on to the next cell behind the text, and the next value would be added to this one. In Hebrew and
/// Arabic texts the same key goes back, and behind their end on the left there is only the cell before.
bool TCellEditing::LeavesTypedText(const QKeyEvent& key) const
{
    const auto* line = qobject_cast<const QLineEdit*>(&FEditor->GetWidget());
    return line && FIsTypedOver && !line->hasSelectedText() && line->cursorPosition() == line->text().size() &&
           key.modifiers() == Qt::NoModifier && !line->text().isRightToLeft();
}

/// An editor opens with its whole text selected, while spreadsheets put the cursor into it. A refused text may only
/// have a character too many or too few.
void TCellEditing::GoOnWithText(const QKeyEvent& key)
{
    auto* line = qobject_cast<QLineEdit*>(&FEditor->GetWidget());
    const TField* field = FData.Model.GetField(FCell.column());
    const bool isText = field && TextFieldTypes.Contains(field->GetDataType());
    const bool isRefused = FIsRefused;
    FIsRefused &= IsModifierKey(key);
    if (!line || !(isText || isRefused) || line->selectionEnd() != line->text().size())
        return;
    const QString marked = line->selectedText();
    const QChar before = line->selectionStart() > 0 ? line->text()[line->selectionStart() - 1] : QChar();
    const bool goesOn = ContinuesText(marked, key.text()) || (isRefused && key.key() == Qt::Key_Backspace);
    if (GoesBehindWord(before, marked, key.text()) || (marked == line->text() && goesOn))
        line->end(false);
}

/// Another value begins, as the former one is still selected or there was none.
bool TCellEditing::IsTypingOver(const QEvent& event) const
{
    const auto* line = qobject_cast<const QLineEdit*>(&FEditor->GetWidget());
    const bool isText =
        event.type() == QEvent::InputMethod ||
        (event.type() == QEvent::KeyPress && !static_cast<const QKeyEvent&>(event).text().trimmed().isEmpty());
    return line && isText && line->selectedText() == line->text();
}

/// The key with which forms and documents are saved.
bool TCellEditing::StoreRow()
{
    Commit();
    TDataSet* dataSet = FData.GetOpenDataSet();
    if (!dataSet || !dataSet->IsEditing() || ::IsInEmptyRow(*dataSet))
        return false;
    dataSet->CheckBrowseMode();
    return true;
}

/// Spreadsheets take back what is stored, and whoever doesn't know the former value by heart has lost it.
bool TCellEditing::ExplainUndo() const
{
    const TDataSet* dataSet = FData.GetWritableDataSet();
    if (!dataSet)
        return false;
    const QString text = dataSet->GetModified() ? Localize("Esc takes back what you have typed in this row.")
                         : FReplaced.Former.isEmpty()
                             ? Localize("What is stored can't be taken back.")
                             : Localize("What is stored can't be taken back. The last value that you have typed over "
                                        "in the table was \"%s\". You have made it \"%s\".",
                                        FReplaced.Former, FReplaced.Typed);
    ShowMessageDlg(text, mtInformation);
    return true;
}

bool TCellEditing::HandleKey(const QKeyEvent& key)
{
    const bool wasTextDropped = std::exchange(FIsTextDropped, false);
    if (AsksForButton(key))
        return ClickButton();
    if (key.matches(QKeySequence::Save))
        return StoreRow();
    if (key.matches(QKeySequence::Undo))
        return ExplainUndo();
    if (IsEnter(key)) {
        const TColumnProperties* properties = GetEditableProperties();
        // It passes over a value that stays as it is, or is not known. Other lists than records have nothing to pass
        // over.
        const bool opensEditor = properties && properties->Kind != TEditorKind::CheckBox &&
                                 !qobject_cast<const TDLSQLDataSet*>(FData.GetOpenDataSet());
        // Where nothing can be edited, Enter belongs to the form's default button.
        return FData.GetWritableDataSet() && (opensEditor ? Open() : GoOnByEnter(key));
    }
    if (AsksForDropDown(key) && Open()) {
        FEditor->DropDown();
        return true;
    }
    switch (key.key()) {
    case Qt::Key_F2: return OpenBehindText();
    case Qt::Key_Escape:
        // Pressed twice, it would drop the new row too, and what is typed next replace the last stored one.
        return (wasTextDropped && IsInEmptyRow()) || CancelRow();
    case Qt::Key_Tab: return !HasControl(key) && GoToNextCell(1);
    case Qt::Key_Backtab: return !HasControl(key) && GoToNextCell(-1);
    case Qt::Key_Insert: return key.modifiers() == Qt::NoModifier && BeginRow(&TDataSet::Insert);
    case Qt::Key_Space:
        // With Shift it marks the row in a spreadsheet, and no value begins with a blank.
        if (key.modifiers().testFlag(Qt::ShiftModifier))
            return true;
        BeginClickedRow();
        // Meant for the box beside it, it would empty a number.
        return Toggle() || HoldsNumberOrDate() || TypeInto(key);
    case Qt::Key_Home:
        // A new row begins behind the number that SQLite gives it.
        if (key.modifiers() != Qt::NoModifier || FView.GetRowMark() != TRowMark::Inserting)
            return false;
        FData.GoToTypedColumn(0);
        return true;
    case Qt::Key_Up:
        // A new row begins elsewhere, and whoever comes back from it mends the value that Enter has left.
        if (IsInEmptyRow() && FPassedCell == FView.GetCurrentCell()) {
            FMended = {FPassedCell.sibling(FPassedCell.row() - 1, FColumnAbove), FView.GetCurrentColumn()};
            FView.SetCurrentColumn(FColumnAbove);
        }
        return false;
    case Qt::Key_Down: {
        const TDataSet* dataSet = FData.GetOpenDataSet();
        const bool atEnd = dataSet && dataSet->ValidRecordCount() && FData.IsLastRow();
        const int column = FView.GetCurrentColumn();
        return MayBeginRow(key) && (LeaveTypedRow(column) || FData.GoToTypedRow() || (atEnd && BeginRowBelow()));
    }
    default: return TypeInto(key);
    }
}

bool TCellEditing::eventFilter(QObject* watched, QEvent* event)
{
    if (!FEditor || watched != &FEditor->GetWidget())
        return false;
    return GuardOr(event->type() != QEvent::FocusOut, [&] { return FilterEditorEvent(*event); });
}

bool TCellEditing::FilterEditorEvent(QEvent& event)
{
    if (event.type() == QEvent::KeyPress)
        GoOnWithText(static_cast<QKeyEvent&>(event));
    WatchReplacing(event);
    FIsTypedOver |= IsTypingOver(event);
    switch (event.type()) {
    case QEvent::KeyPress: return HandleEditorKey(static_cast<QKeyEvent&>(event));
    case QEvent::ShortcutOverride:
        if (LeavesKeyToWindow(static_cast<QKeyEvent&>(event))) {
            event.ignore();
            return true;
        }
        if (static_cast<QKeyEvent&>(event).key() != Qt::Key_Escape)
            return false;
        event.accept();
        return true;
    case QEvent::FocusIn: FWord.End(); return false;
    case QEvent::MouseButtonPress:
        FClickedInside = true;
        FIsAsClicked = false;
        return false;
    case QEvent::MouseButtonDblClick:
        if (FClickedInside || FModified)
            return false;
        OnDblClick();
        return true;
    case QEvent::FocusOut:
        // Menus and other windows give the focus back. A click on another cell asks for the text itself, and stays
        // away if that is refused.
        if (!HasFocus() && !QApplication::activePopupWidget() && !(FModified && FView.hasFocus()) &&
            static_cast<QFocusEvent&>(event).reason() != Qt::MenuBarFocusReason)
            Commit();
        return false;
    default: return false;
    }
}

/// Rows of a sheet are not meant for the one cell that a click has opened, on the way back from the sheet for one. Its
/// text would be gone, and so the window's command pastes them as rows. Whoever has copied a record means one value of
/// it, which that command says how to copy.
bool TCellEditing::LeavesKeyToWindow(const QKeyEvent& key)
{
    if (FModified || key.keyCombination() != (Qt::CTRL | Qt::Key_V) ||
        !qobject_cast<TDLSQLDataSet*>(FData.GetOpenDataSet()) ||
        !(FIsAsClicked ? ClipboardHoldsRows() : ClipboardHoldsRecords()))
        return false;
    Close();
    return true;
}

bool TCellEditing::HandleEditorKey(const QKeyEvent& key)
{
    FIsAsClicked &= IsModifierKey(key);
    if (key.matches(QKeySequence::Save))
        return StoreRow();
    if (AsksForDropDown(key)) {
        FEditor->DropDown();
        return true;
    }
    switch (key.key()) {
    case Qt::Key_Escape:
        Close();
        FIsTextDropped = true;
        break;
    case Qt::Key_F2: return OpenBehindText();
    case Qt::Key_Return:
    case Qt::Key_Enter: AsksForButton(key) ? ClickButton() : GoOnByEnter(key); break;
    case Qt::Key_Tab: GoToNextCell(1); break;
    case Qt::Key_Backtab: GoToNextCell(-1); break;
    case Qt::Key_Home:
    case Qt::Key_End:
        // The line edit doesn't know them with Ctrl, and the rows would take them.
        if (!HasControl(key))
            return false;
        SendKey(FEditor->GetWidget(), Qt::Key(key.key()), key.modifiers() & ~Qt::ControlModifier);
        break;
    case Qt::Key_Left:
    case Qt::Key_Right:
        // In a form, and in a cell that was opened first, the way back leads to a slip in the text.
        if (!LeavesTypedText(key) || (key.key() == Qt::Key_Left && !(FIsSpreadsheet && FIsOpenedByText)))
            return false;
        Commit();
        FView.HandleMoveKey(key);
        break;
    case Qt::Key_Up:
    case Qt::Key_Down:
    case Qt::Key_PageUp:
    case Qt::Key_PageDown:
        Commit();
        LeaveRow(key);
        break;
    default: return false;
    }
    return true;
}
