#include "lumbra/ui/grid/cells/CellEditing.h"

#include "lumbra/sqlite/dataset/SQLDataSet.h"
#include "lumbra/sqlite/dataset/UntouchedRow.h"
#include "lumbra/ui/controls/Edits.h"
#include "lumbra/ui/controls/MemoText.h"
#include "lumbra/ui/forms/MessageDlg.h"
#include "lumbra/ui/grid/cells/StoredValue.h"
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

bool IsPlain(const QKeyEvent& key)
{
    return !(key.modifiers() & ~Qt::KeypadModifier);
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

bool TCellEditing::OpenBehindText()
{
    if (!Open())
        return false;
    FIsOpenedByText = false;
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
    FEditor->SetText(FCell.data(Qt::EditRole).toString());
    FEditor->OnEdited = {this, &TCellEditing::Edited};
    FEditor->OnPicked = {this, &TCellEditing::Picked};
    FClickedInside = FIsOpenedByText = false;

    QWidget& widget = FEditor->GetWidget();
    widget.installEventFilter(this);
    Place();
    widget.show();
    return true;
}

bool TCellEditing::BeginWord(const QEvent& event)
{
    if (FEditor || event.type() != QEvent::InputMethod || !HoldsWord(static_cast<const QInputMethodEvent&>(event)))
        return false;
    PrepareTyping();
    const TColumnProperties* properties = GetEditableProperties();
    if (!properties || properties->Kind == TEditorKind::FixedList || !CreateEditor())
        return false;
    FIsOpenedByText = true;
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
    if (FEditor && std::exchange(FModified, false)) {
        auto refused = qScopeGuard([this] { KeepRefusedText(); });
        // A copied line brings its end with it.
        Write(WithoutTypedEnd(FEditor->GetText(), FCell.data(Qt::EditRole).toString()));
        refused.dismiss();
    }
    Close();
}

/// Selected, as whoever is told how to write it types it anew.
void TCellEditing::KeepRefusedText()
{
    FModified = FEditor != nullptr;
    if (!FEditor)
        return;
    if (FView.isVisible())
        FEditor->GetWidget().setFocus();
    if (auto* line = qobject_cast<QLineEdit*>(&FEditor->GetWidget()))
        line->selectAll();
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
    if (!WriteToRecord(cell, value))
        throw EAbort();
    onChange(&FGrid);
}

/// What was typed stays only while its record is being edited; otherwise the editor would show a stale value.
void TCellEditing::RecordChanged()
{
    const TDataSet* dataSet = FData.GetOpenDataSet();
    const bool stillEditing = dataSet && dataSet->IsEditing() && dataSet->GetRecordIndex() == FCell.row();
    if (!FBeginningEdit && !(FModified && stillEditing))
        Close();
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
    Commit();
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
    if (ShowsCheckBox() || FData.IsAtRowNumber() || !OpenBehindText())
        return;
    auto* line = qobject_cast<QLineEdit*>(&FEditor->GetWidget());
    const QPoint mouse = FEditor->GetWidget().mapFromGlobal(QCursor::pos());
    if (line && line->rect().contains(mouse))
        line->setCursorPosition(line->cursorPositionAt(mouse));
}

void TCellEditing::Click(const TCellClick& click, bool opensEditor)
{
    const QModelIndex cell = FView.GetCurrentCell();
    // Other rows show no buttons.
    if (click.OnCurrentRow && FPainter.ButtonRect(cell).contains(click.Position)) {
        ClickButton();
    } else if (ShowsCheckBox()) {
        const bool onBox = FPainter.CheckBoxRect(FView.visualRect(cell)).contains(click.Position);
        if (onBox && (click.OnCurrentCell || FPainter.GetCheckState(cell)))
            Toggle();
    } else if (opensEditor) {
        DoubleClick();
    }
}

/// Behind the last column comes the next row. False at either end of the data.
bool TCellEditing::GoToNextCell(int step)
{
    Commit();
    FView.SetSelection({});
    if (const std::optional<int> column = FData.FindTypedColumn(FView.GetCurrentColumn() + step, step)) {
        FView.SetCurrentColumn(*column);
        return true;
    }
    const int first = step > 0 ? 0 : FView.ColumnCount() - 1;
    return GoToNextRow(step, FData.FindTypedColumn(first, step).value_or(first));
}

bool TCellEditing::GoOnByEnter(int step)
{
    if (EnterKey == ekRight || !FData.HoldsRecords())
        return GoToNextCell(step);
    Commit();
    FView.SetSelection({});
    return GoToNextRow(step, FView.GetCurrentColumn());
}

/// Behind the last row comes a new one. The lists of a design end there.
bool TCellEditing::GoToNextRow(int step, int column)
{
    if (step > 0 && FData.HoldsRecords() && BeginRowBelow(0))
        return true;
    const bool wasEditing = FView.GetRowMark() != TRowMark::Current;
    // By the row's number nothing can be told: a row that was posted may have left it to the next one.
    if (!FData.MoveBy(step))
        return wasEditing;
    FView.SetCurrentColumn(column);
    return true;
}

bool TCellEditing::GoDown(const QKeyEvent& key)
{
    Commit();
    // A held key stops at the last row.
    const bool mayBeginRow = IsPlain(key) && !key.isAutoRepeat();
    return (mayBeginRow && BeginRowBelow(FView.GetCurrentColumn())) || FView.HandleMoveKey(key);
}

/// Behind the last row, and behind a new one that was typed: whoever enters a list goes on with it. An empty new row
/// stays. False, and nothing happens, anywhere else.
bool TCellEditing::BeginRowBelow(int column)
{
    const TDataSet* dataSet = FData.GetWritableDataSet();
    return dataSet && (dataSet->GetState() == dsInsert || FData.IsLastRow()) && FData.BeginRow(column);
}

bool TCellEditing::InsertRow()
{
    TDataSet* dataSet = FData.GetWritableDataSet();
    if (dataSet)
        dataSet->Insert();
    return dataSet != nullptr;
}

/// A new row that was typed is empty then, and what is typed next replaces no stored one. Behind an empty one no row is
/// current.
bool TCellEditing::CancelRow()
{
    TDataSet* dataSet = FData.GetOpenDataSet();
    if (!dataSet || !dataSet->IsEditing())
        return false;
    const bool isEmpty = !dataSet->GetModified();
    // Of a record that is gone nothing could be stored.
    if (!isEmpty && dataSet->RecordStillExists() && !ConfirmLoss(Localize("Discard the changes?")))
        return true;
    const bool isNew = dataSet->GetState() == dsInsert;
    const TInsertion insertAgain = GetInsertion(*dataSet);
    dataSet->TakeBack();
    if (isNew && !isEmpty)
        (dataSet->*insertAgain)();
    return true;
}

/// The key with which forms and documents are saved.
bool TCellEditing::StoreRow()
{
    Commit();
    TDataSet* dataSet = FData.GetOpenDataSet();
    if (!dataSet || !dataSet->IsEditing() || IsInEmptyRow(*dataSet))
        return false;
    dataSet->CheckBrowseMode();
    return true;
}

bool TCellEditing::ExplainUndo() const
{
    const TDataSet* dataSet = FData.GetWritableDataSet();
    if (!dataSet)
        return false;
    ShowMessageDlg(dataSet->GetModified() ? Localize("Esc takes back what you have typed in this row.")
                                          : Localize("What is stored can't be taken back."),
                   mtInformation);
    return true;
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

/// Otherwise what is typed into such a result would go nowhere, without a word.
void TCellEditing::CheckCanModify() const
{
    const auto* rows = qobject_cast<const TDLSQLDataSet*>(FData.GetOpenDataSet());
    if (rows && !FData.ReadOnly && !rows->GetCanModify())
        throw EDatabaseError(Localize("These records can't be changed here: they come from a view or from several "
                                      "tables, or their file is read-only."));
}

void TCellEditing::PrepareTyping()
{
    CheckCanModify();
    // Typing into an empty table begins its first row.
    if (FView.RowCount() == 0)
        FData.BeginRow(0);
    if (!FEditor && GetEditableProperties())
        FData.CheckIsNoRowNumber();
}

bool TCellEditing::BeginTyping(QEvent& input)
{
    PrepareTyping();
    const bool isNew = !FEditor;
    if (!Open())
        return false;
    FIsOpenedByText |= isNew;
    QApplication::sendEvent(&FEditor->GetWidget(), &input);
    return true;
}

/// A cell is selected.
bool TCellEditing::HandleKey(const QKeyEvent& key)
{
    if (HandleCommonKey(key))
        return true;
    if (key.matches(QKeySequence::Undo))
        return ExplainUndo();
    switch (key.key()) {
    case Qt::Key_F2: return OpenBehindText();
    case Qt::Key_Escape: return CancelRow();
    case Qt::Key_Insert: return key.modifiers() == Qt::NoModifier && InsertRow();
    case Qt::Key_Space: return Toggle() || TypeInto(key);
    default: return TypeInto(key);
    }
}

/// A cell is open.
bool TCellEditing::HandleEditorKey(const QKeyEvent& key)
{
    if (HandleCommonKey(key) || !FEditor)
        return true;
    switch (key.key()) {
    case Qt::Key_F2: return OpenBehindText();
    case Qt::Key_Escape: Close(); return true;
    case Qt::Key_Left:
    case Qt::Key_Right:
        if (!FIsOpenedByText || !IsPlain(key))
            return false;
        [[fallthrough]];
    case Qt::Key_Up:
    case Qt::Key_PageUp:
    case Qt::Key_PageDown:
        Commit();
        FView.HandleMoveKey(key);
        return true;
    case Qt::Key_Home:
    case Qt::Key_End:
        // The line edit doesn't know them with Ctrl, and the rows would take them.
        if (!HasControl(key))
            return false;
        SendKey(FEditor->GetWidget(), Qt::Key(key.key()), key.modifiers() & ~Qt::ControlModifier);
        return true;
    default: return false;
    }
}

/// A cell is selected or open.
bool TCellEditing::HandleCommonKey(const QKeyEvent& key)
{
    const int step = key.modifiers().testFlag(Qt::ShiftModifier) ? -1 : 1;
    if (AsksForButton(key))
        return ClickButton();
    if (AsksForDropDown(key) && Open()) {
        FEditor->DropDown();
        return true;
    }
    if (key.matches(QKeySequence::Save))
        return StoreRow();
    const bool goesOn = IsEnter(key) || key.key() == Qt::Key_Tab || key.key() == Qt::Key_Backtab;
    if (goesOn && FView.GetCurrentRow() < 0 && FView.RowCount() > 0)
        return true;
    switch (key.key()) {
    case Qt::Key_Return:
    // Where nothing can be edited, Enter belongs to the form's default button.
    case Qt::Key_Enter: return FData.GetWritableDataSet() && GoOnByEnter(step);
    case Qt::Key_Tab: return !HasControl(key) && GoToNextCell(1);
    case Qt::Key_Backtab: return !HasControl(key) && GoToNextCell(-1);
    case Qt::Key_Down: return GoDown(key);
    default: return false;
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
    switch (event.type()) {
    case QEvent::KeyPress: return HandleEditorKey(static_cast<QKeyEvent&>(event));
    case QEvent::ShortcutOverride:
        if (static_cast<QKeyEvent&>(event).key() != Qt::Key_Escape)
            return false;
        event.accept();
        return true;
    case QEvent::FocusIn: FWord.End(); return false;
    case QEvent::MouseButtonPress:
        FClickedInside = true;
        FIsOpenedByText = false;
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
