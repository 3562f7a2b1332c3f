#include "lumbra/views/records/RecordEditor.h"

#include "lumbra/core/Identifiers.h"
#include "lumbra/sqlite/dataset/FieldParams.h"
#include "lumbra/sqlite/dataset/SQLDataSet.h"
#include "lumbra/sqlite/dataset/UntouchedRow.h"
#include "lumbra/ui/controls/Buttons.h"
#include "lumbra/ui/controls/Containers.h"
#include "lumbra/ui/controls/Labels.h"
#include "lumbra/ui/controls/UxGuide.h"
#include "lumbra/ui/forms/MessageDlg.h"
#include "lumbra/ui/grid/DBNavigator.h"
#include "lumbra/ui/grid/cells/ComposedWord.h"
#include "lumbra/ui/grid/cells/StoredValue.h"
#include "lumbra/ui/objecteditor/dialogs/DataSearchDialog.h"
#include "lumbra/ui/settings/Settings.h"
#include "lumbra/views/records/DBEditors.h"
#include "lumbra/views/records/TextKinds.h"
#include "lumbra/views/viewers/BlobView.h"
#include "lumbra/views/viewers/ImageView.h"
#include "lumbra/views/viewers/MemoView.h"
#include "platform/data/FieldClasses.h"
#include "platform/rtl/Guard.h"
#include "platform/rtl/Localize.h"
#include "platform/ui/ComposedWords.h"

#include <QApplication>
#include <QBoxLayout>
#include <QCheckBox>
#include <QKeyEvent>
#include <QLineEdit>
#include <QPlainTextEdit>
#include <QScrollArea>
#include <QToolButton>

namespace {

/// Not empty, and nothing but ASCII characters, tabs and line breaks.
bool IsPlainText(const QString& text)
{
    const auto isPlain = [](QChar c) {
        return (c >= u' ' && c.unicode() <= 127) || c == u'\t' || c == u'\n' || c == u'\r';
    };
    return !text.isEmpty() && std::ranges::all_of(text, isPlain);
}

void EditByContent(TField* field)
{
    const QVariant value = ReadStoredValue(*field);
    if (IsSupportedImage(value))
        TfrmImageView::EditImage(field);
    else if (IsPlainText(StoredText(value)))
        TfrmMemoView::EditText(field);
    else
        TfrmBlobView::EditBlob(field);
}

struct TBlobButton {
    const char* Caption;
    void (*Open)(TField*);
};

constexpr TBlobButton BlobButtons[] = {{"Auto", EditByContent},
                                       {"Hex Editor", TfrmBlobView::EditBlob},
                                       {"Image Editor", TfrmImageView::EditImage},
                                       {"Text Editor", TfrmMemoView::EditText}};

/// Of the table whose rows are edited; an empty one for other datasets.
TTableShape ShapeAround(const TField& field)
{
    const auto* rows = qobject_cast<const TDLSQLDataSet*>(field.GetDataSet());
    if (!rows || rows->GetTableInfoRecs().isEmpty())
        return {};
    const TTableInfoRec& table = rows->GetTableInfoRecs().first();
    return rows->GetDatabase()->GetTableShape(QuoteQualifiedName(table.DatabaseName, table.TableName));
}

/// The dataset may go by the row id, and the table have a key besides.
bool IsKey(const TField& field)
{
    const auto* rows = qobject_cast<const TDLSQLDataSet*>(field.GetDataSet());
    return (rows && rows->GetKeyFields().contains(&field)) ||
           ShapeAround(field).PrimaryKeyNames().contains(FieldOriginName(field), Qt::CaseInsensitive);
}

bool NeedsNoText(const TField& field)
{
    const auto* rows = qobject_cast<const TDLSQLDataSet*>(field.GetDataSet());
    return field.GetReadOnly() || (rows && rows->IsCounted(field));
}

TZentDBEditor* CreateBlobEditor(QWidget* parent)
{
    QStringList captions;
    for (const TBlobButton& button : BlobButtons)
        captions.append(Localize(button.Caption));
    auto* editor = new TZentDBButtonEdit(parent, captions);
    editor->OnButtonClick = [](TField& field, int index) { BlobButtons[index].Open(&field); };
    return editor;
}

TZentDBEditor* CreateEditor(const TField& field, const TTextKinds& kinds, QWidget* parent)
{
    if (TextFieldTypes.Contains(field.GetDataType()))
        return new TZentDBRichEdit(parent, kinds.Of(field));
    switch (field.GetDataType()) {
    case ftSmallint:
    case ftInteger:
    case ftWord:
    case ftFloat:
    case ftLargeint: return new TZentDBTextEdit(parent, TEditorKind::Number);
    case ftGuid: return new TZentDBTextEdit(parent);
    case ftBoolean: return new TZentDBCheckBox(parent);
    case ftCurrency: return new TZentDBCurrencyEdit(parent);
    case ftDate: return new TZentDBDateEdit(parent, TEditorKind::Date);
    case ftTime: return new TZentDBTimeEdit(parent);
    case ftDateTime: return new TZentDBDateEdit(parent, TEditorKind::DateTime);
    case ftBlob:
    case ftGraphic: return CreateBlobEditor(parent);
    default: throw Exception(Localize("Unsupported field type"));
    }
}

} // namespace

TfrmRecordEditor::TfrmRecordEditor(TDataSet& dataSet, TTextEnterKey enterKey, TRecordAnswers answers)
    : TDialogForm(dataSet.GetCanModify() ? Localize("Record Editor") : Localize("Record Viewer")),
      FScrollArea(new QScrollArea(this)), FRecordGroupBox(new TZentGroupBox), FEnterHint(new TZentLabel({}, this)),
      FNavigator(new TZentDBNavigator(this)), FEnterKey(enterKey), FAnswers(std::move(answers)),
      FQuestions(*FRecordGroupBox, FHabits, FAnswers)
{
    SetName("RecordEditor");
    SetFrame(TFormFrame::Sizeable);
    SetPersistPlacement(true);
    resize(ScaleValue(640), ScaleValue(480));

    FScrollArea->setFrameShape(QFrame::NoFrame);
    FScrollArea->setFocusPolicy(Qt::NoFocus);
    FScrollArea->setWidgetResizable(true);
    FScrollArea->setWidget(FRecordGroupBox);
    Content().addWidget(FScrollArea);
    Content().addWidget(FEnterHint);
    FEnterHint->setVisible(dataSet.GetCanModify());
    FRecordGroupBox->installEventFilter(this);
    auto* rows = new QVBoxLayout(FRecordGroupBox);
    rows->setSpacing(GetUxGuide().GetSpacingUnrelatedControlsVert());
    ConnectGuarded(qApp, &QApplication::focusChanged, this, [this](QWidget*, QWidget* focused) {
        // Under a second click the text would stand elsewhere. The first key shows all of it.
        if (!QGuiApplication::mouseButtons())
            ShowFocusedRow(focused);
        ShowEnterHint();
    });

    FNavigator->SetDataSource(&FDataSource);
    FNavigator->GetButton(nbFilter).hide();
    FNavigator->LeadsToNewRecord = true;
    FNavigator->OnButtonClick = {this, &TfrmRecordEditor::NavigatorButtonClick};
    for (const TNavigatorButton drop : {nbCancel, nbDelete})
        ConnectGuarded(&FNavigator->GetButton(drop), &QToolButton::clicked, this, [this] { RecordDropped(); });
    for (const TNavigatorButton move :
         {nbFirst, nbPriorPage, nbPrior, nbNext, nbNextPage, nbLast, nbDelete, nbGotoBookmark})
        ConnectGuarded(&FNavigator->GetButton(move), &QToolButton::clicked, this, [this] { FocusAnew(); });
    ButtonRow().insertWidget(0, FNavigator);
    // Where these keys do nothing, the next text replaces the field's, or is added to it.
    AddShortcut(Qt::Key_PageDown, [this] { GoToNextRecord(); });
    AddShortcut(Qt::Key_PageUp, [this] { FNavigator->GetButton(nbPrior).click(); });
    AddShortcut(Qt::CTRL | Qt::Key_F, [this] {
        if (!ConfirmTypedTexts())
            return;
        LeaveRecord();
        ShowSearchDialog(FSearch, *FDataSource.GetDataSet());
        FocusAnew();
    });

    FDataSource.OnDataChange = {this, [this](QObject*, TField*) { DataChange(); }};
    FDataSource.OnStateChange = {this, [this](QObject*) { DataChange(); }};
    FDataSource.SetDataSet(&dataSet);
}

void TfrmRecordEditor::Execute(const QString& fieldName)
{
    // Cancel takes back what is typed here, and nothing that was changed in the grid before.
    if (TDataSet& dataSet = *FDataSource.GetDataSet(); dataSet.GetState() == dsEdit)
        dataSet.CheckBrowseMode();
    AddRows();
    CheckedCast<QBoxLayout>(FRecordGroupBox->layout())->addStretch();
    // Last, so that Tab reaches them behind the editors.
    AddButton(Localize("OK"), mrOk)->installEventFilter(this);
    AddButton(Localize("Cancel"), mrCancel)->SetCancel(true);
    // One that was begun in the grid goes on where the user stands.
    const bool isNew = IsInUntouchedRow(*FDataSource.GetDataSet());
    FIsBegunInGrid = !isNew && FDataSource.GetDataSet()->GetState() == dsInsert;
    if (FIsBegunInGrid)
        FNewRecord = -1;
    // Typing at once must not renumber the record, so a key has the focus only where there is nothing else.
    FocusFirstEditor(isNew ? NeedsNoText : IsKey);
    auto* editor = isNew || fieldName.isEmpty() ? nullptr : FRecordGroupBox->findChild<TZentDBEditor*>(fieldName);
    if (editor && editor->focusProxy() && !IsKey(*editor->GetField()))
        editor->setFocus(Qt::TabFocusReason);
    if (!isNew && FRecordGroupBox->isAncestorOf(focusWidget()))
        FHabits.Click(*focusWidget());
    // Whoever sees the record in a window of its own means this one, also where the one that he had selected is gone.
    FDataSource.GetDataSet()->ChooseRow();
    ShowModal();
}

void TfrmRecordEditor::FocusFirstEditor(bool (*isPassedOver)(const TField&))
{
    const QList<TZentDBEditor*> editors = FRecordGroupBox->findChildren<TZentDBEditor*>();
    const auto first = std::ranges::find_if(editors, [&](const TZentDBEditor* editor) {
        return editor->focusProxy() && !isPassedOver(*editor->GetField());
    });
    if (!editors.isEmpty())
        (first == editors.end() ? editors.front() : *first)->setFocus(Qt::TabFocusReason);
}

/// Also where the new one is the first of all.
void TfrmRecordEditor::GoToNextRecord()
{
    QToolButton& next = FNavigator->GetButton(nbNext);
    (next.isEnabled() ? next : FNavigator->GetButton(nbAppend)).click();
}

static void GoToTextEnd(QWidget& editor)
{
    if (auto* memo = qobject_cast<QPlainTextEdit*>(&editor))
        memo->moveCursor(QTextCursor::End);
    else if (auto* line = qobject_cast<QLineEdit*>(&editor))
        line->end(false);
}

/// What is typed in another record replaces the field's value there too, or is added to it, as in the last one.
void TfrmRecordEditor::FocusAnew()
{
    if (FDataSource.GetDataSet()->IsEditing())
        return;
    QWidget* focused = focusWidget();
    QWidget* editor = FHabits.BeginNextRecord(FDataSource.GetDataSet()->GetRecordIndex(),
                                              FRecordGroupBox->isAncestorOf(focused) ? focused : nullptr);
    if (!editor)
        return;
    ArriveAt(*editor);
    FIsAsArrived = true;
    if (FHabits.GoesOnWithText())
        GoToTextEnd(*editor);
    else if (auto* text = qobject_cast<TZentDBRichEdit*>(editor->parentWidget()); text && FHabits.AddsText())
        text->GoBehindText();
}

/// A new record is typed from its first field on, with the key unless SQLite makes that.
void TfrmRecordEditor::NavigatorButtonClick(QObject*, int button, bool& act)
{
    // Behind a new record comes the next of them, also where it was begun among the others.
    if (button == nbNext && IsTypingNewRecord()) {
        act = false;
        return FNavigator->GetButton(nbAppend).click();
    }
    act = button == nbCancel || button == nbDelete || ConfirmTypedTexts();
    if (!act)
        return;
    FFollowsText = false;
    FQuestions.RecordLeft();
    FDropsNewRecord = (button == nbCancel || button == nbDelete) && IsTypingNewRecord();
    // Whoever goes on to the next record has finished with this one.
    if (button < nbNext || (button != nbPost && IsTypingNewRecord()))
        LeaveRecord();
    if (button != nbInsert && button != nbAppend)
        return;
    FHabits.BeginNewRecord();
    TDataSet& dataSet = *FDataSource.GetDataSet();
    // Whoever has numbered the last new record himself does so with each. Once stored, every record has a number.
    if (dataSet.GetState() == dsInsert) {
        const QList<TZentDBEditor*> editors = FRecordGroupBox->findChildren<TZentDBEditor*>();
        const auto numbered = std::ranges::find_if(editors, [&](const TZentDBEditor* editor) {
            return NeedsNoText(*editor->GetField()) && (editor->HasTypedText() || !editor->GetField()->IsNull());
        });
        FNumberEditor = numbered == editors.end() ? nullptr : *numbered;
    }
    dataSet.CheckBrowseMode();
    FNumberEditor ? FNumberEditor->setFocus(Qt::TabFocusReason) : FocusFirstEditor(NeedsNoText);
}

void TfrmRecordEditor::AddRows()
{
    const TDataSet& dataSet = *FDataSource.GetDataSet();
    const TTextKinds kinds(dataSet);
    for (const TField* field : dataSet.GetFields()) {
        if (field->GetVisible() && field->GetFieldKind() == fkData)
            AddRow(*field, kinds);
    }
}

void TfrmRecordEditor::AddRow(const TField& field, const TTextKinds& kinds)
{
    auto* row = new QWidget(FRecordGroupBox);
    TZentDBEditor* editor = CreateEditor(field, kinds, row);
    editor->SetName(field.GetFieldName());
    editor->Bind(FDataSource, field.GetFieldName());
    if (QWidget* control = editor->focusProxy())
        control->installEventFilter(this);
    if (auto* memo = qobject_cast<QPlainTextEdit*>(editor->focusProxy()))
        memo->viewport()->installEventFilter(this);

    auto* label = new TZentLabel(field.GetDisplayName(), row);
    label->setSizePolicy(QSizePolicy::Ignored, QSizePolicy::Preferred);
    auto* lines = new QVBoxLayout(row);
    lines->setContentsMargins({});
    lines->setSpacing(GetUxGuide().GetSpacingRelatedControlsVert());
    lines->addWidget(label);
    lines->addWidget(editor);
    FRecordGroupBox->layout()->addWidget(row);
}

void TfrmRecordEditor::DataChange()
{
    const TDataSet* dataSet = FDataSource.GetDataSet();
    FIsBegunInGrid &= dataSet && dataSet->GetState() == dsInsert;
    if (dataSet && dataSet->GetState() == dsInsert && !FIsBegunInGrid)
        FNewRecord = dataSet->GetRecordIndex();
    if (!dataSet || !dataSet->GetActive())
        FRecordGroupBox->setTitle(GetCaption());
    else if (dataSet->GetState() == dsInsert)
        FRecordGroupBox->setTitle(Localize("New record"));
    else
        FRecordGroupBox->setTitle(Localize("Record %d", dataSet->GetRecordIndex() + 1));
}

/// A click on a label means its field, and one that misses a field by a hair does so too: what is typed next would
/// replace the value where the focus was left, which may be out of sight.
void TfrmRecordEditor::FocusNearestEditor(int y)
{
    // Its label belongs to it, although the upper edge of that is nearer to the field above.
    const auto distance = [&](const TZentDBEditor* editor) {
        const QRect row = editor->parentWidget()->geometry();
        return std::max(row.top() - y, y - row.bottom());
    };
    const QList<TZentDBEditor*> editors = FRecordGroupBox->findChildren<TZentDBEditor*>();
    const auto nearest = std::ranges::min_element(editors, {}, distance);
    if (nearest == editors.end() || !(*nearest)->focusProxy())
        return;
    (*nearest)->setFocus(Qt::TabFocusReason);
    NoteClick(*(*nearest)->focusProxy());
}

/// Scrolls to the focused field and its label.
void TfrmRecordEditor::ShowFocusedRow(QWidget* focused)
{
    if (!focused || !FRecordGroupBox->isAncestorOf(focused))
        return;
    while (focused->parentWidget() != FRecordGroupBox)
        focused = focused->parentWidget();
    FScrollArea->ensureWidgetVisible(focused, 0, 0);
}

bool TfrmRecordEditor::HasChanges() const
{
    const TDataSet* dataSet = FDataSource.GetDataSet();
    return dataSet && dataSet->IsEditing() &&
           (dataSet->GetModified() ||
            std::ranges::any_of(FRecordGroupBox->findChildren<TZentDBEditor*>(), &TZentDBEditor::HasTypedText));
}

/// Also if it is stored already, behind a look at another one.
bool TfrmRecordEditor::IsAtNewRecord() const
{
    const TDataSet& dataSet = *FDataSource.GetDataSet();
    return dataSet.GetState() == dsInsert || dataSet.GetRecordIndex() == FNewRecord;
}

bool TfrmRecordEditor::IsTypingNewRecord() const
{
    return FDataSource.GetDataSet()->GetState() == dsInsert && HasChanges();
}

void TfrmRecordEditor::LeaveRecord()
{
    QWidget* focused = focusWidget();
    FHabits.LeaveRecord(FDataSource.GetDataSet()->GetRecordIndex(),
                        FRecordGroupBox->isAncestorOf(focused) ? focused : nullptr, IsTypingNewRecord());
}

/// Whoever has dropped a new record types it anew. The stored one in its place would be typed over.
void TfrmRecordEditor::RecordDropped()
{
    if (FDataSource.GetDataSet()->IsEditing())
        return;
    if (std::exchange(FDropsNewRecord, false))
        return FNavigator->GetButton(nbAppend).click();
    // The former value is back, and is replaced as before.
    if (QWidget* focused = focusWidget(); FRecordGroupBox->isAncestorOf(focused))
        ArriveAt(*focused);
}

void TfrmRecordEditor::GoToNextField()
{
    FSinceEnter.start();
    const QWidget* left = focusWidget();
    const auto* text = qobject_cast<const TZentDBRichEdit*>(left->parentWidget());
    const bool leavesText = text && text->TakesLines() && !text->IsEmpty();
    focusNextPrevChild(true);
    FIsBegunByTab = false;
    if (QWidget* editor = focusWidget())
        TellArrival(*editor);
    // In a list of names each of them is a record.
    FFollowsText =
        leavesText && focusWidget() != left && FDataSource.GetDataSet()->GetState() == dsInsert && !HasChanges();
}

/// In a new record a click into the field that has the focus anyway tells nothing.
bool TfrmRecordEditor::IsClick(const QEvent& event) const
{
    if (event.type() == QEvent::FocusIn)
        return static_cast<const QFocusEvent&>(event).reason() == Qt::MouseFocusReason;
    return event.type() == QEvent::MouseButtonPress && FDataSource.GetDataSet()->GetState() != dsInsert;
}

void TfrmRecordEditor::NoteClick(QWidget& clicked)
{
    // The text of a memo gets the clicks.
    QWidget& field = qobject_cast<QPlainTextEdit*>(clicked.parentWidget()) ? *clicked.parentWidget() : clicked;
    const auto* text = qobject_cast<const TZentDBRichEdit*>(field.parentWidget());
    FNote = text && text->HasNote() && FDataSource.GetDataSet()->GetState() != dsInsert ? &field : nullptr;
    FFollowsText = false;
    FHabits.Click(field);
}

/// Whoever has set the cursor in a stored note adds lines to it. Without a first line nobody means a second one.
TTextEnterKey TfrmRecordEditor::EnterKeyIn(const QWidget& field) const
{
    const auto* text = qobject_cast<const TZentDBRichEdit*>(field.parentWidget());
    if (!text || !text->TakesLines() || text->IsEmpty())
        return tkNextField;
    if (&field == FNote || (text->HasSetCursor() && text->HasNote()))
        return tkNewLine;
    // Whoever has Enter begin a line in notes may type cards too, and would put a whole one into its first field.
    return FEnterKey == tkNewLine && !text->HasRemark() ? FAnswers.EnterKeyInNames : FEnterKey;
}

/// Some go from field to field with Enter, and others write notes of several lines. Either would put a value where it
/// doesn't belong if Enter did the other, and type on without looking.
bool TfrmRecordEditor::DoesEnterLeadOn(const QWidget& field)
{
    if (EnterKeyIn(field) == tkAsk) {
        const QString question =
            Localize("Should Enter begin another line in a text?") + "\n\n" +
            Localize(
                "\"No\" lets it go on to the next field, as Tab does, and Ctrl+Enter begins a line. You can change "
                "this under Options, Grids.");
        const bool isYes = CreateMessageDialog(question, mtConfirmation, mbYes | mbNo, mbNone)->ShowModal() == mrYes;
        const TTextEnterKey answer = isYes ? tkNewLine : tkNextField;
        if (const auto* text = qobject_cast<const TZentDBRichEdit*>(field.parentWidget()); text && !text->HasRemark())
            FAnswers.EnterKeyInNames = answer;
        if (FEnterKey == tkAsk)
            FEnterKey = answer;
    }
    return EnterKeyIn(field) == tkNextField;
}

void TfrmRecordEditor::ShowEnterHint()
{
    const QWidget* field = focusWidget();
    switch (field ? EnterKeyIn(*field) : tkNextField) {
    case tkAsk: return FEnterHint->setText(Localize("Tab goes on to the next field, Ctrl+Enter begins another line."));
    case tkNextField:
        return FEnterHint->setText(Localize("Enter goes on to the next field, Ctrl+Enter begins another line."));
    case tkNewLine: return FEnterHint->setText(Localize("Enter begins another line, Tab goes on to the next field."));
    }
}

/// Enter goes on as in other forms: the next value would be added to this one.
void TfrmRecordEditor::keyPressEvent(QKeyEvent* event)
{
    if (IsEnter(*event) && FRecordGroupBox->isAncestorOf(focusWidget()))
        GoToNextField();
    // As in the grid, what is typed next is added to the text.
    else if (event->key() == Qt::Key_F2 && focusWidget())
        GoToTextEnd(*focusWidget());
    else if (IsText(*event) && !FRecordGroupBox->isAncestorOf(focusWidget()))
        OfferNextRecord();
    else
        TDialogForm::keyPressEvent(event);
}

/// Who types on behind the last value means the next record. A blank in his text would press OK, and the rest of it
/// replace a value in the grid.
void TfrmRecordEditor::OfferNextRecord()
{
    const TDataSet& dataSet = *FDataSource.GetDataSet();
    if (!dataSet.GetActive() || !dataSet.GetCanModify())
        return;
    // The text is gone, and an Enter that belongs to it is to be no answer.
    const QString question = Localize("Go on in the next record?");
    if (CreateMessageDialog(question, mtConfirmation, mbYes | mbNo, mbNone)->ShowModal() != mrYes)
        return GoBackToLastField();
    GoToNextRecord();
    if (dataSet.GetActive() && !dataSet.IsEditing() && !FRecordGroupBox->isAncestorOf(focusWidget()))
        FocusFirstEditor(IsKey);
}

/// Whoever doesn't mean the next record goes on with the text that he has left.
void TfrmRecordEditor::GoBackToLastField()
{
    if (!FLastField)
        return;
    FLastField->setFocus(Qt::OtherFocusReason);
    if (auto* memo = qobject_cast<QPlainTextEdit*>(FLastField))
        memo->moveCursor(QTextCursor::End);
}

/// Behind the last value of a new record comes the next one. Whoever types several without looking would press OK with
/// a blank, and go on in the grid, over the record that he has just typed.
bool TfrmRecordEditor::focusNextPrevChild(bool next)
{
    QWidget* field = focusWidget();
    FNote = nullptr;
    FFollowsText = false;
    const bool moved = TDialogForm::focusNextPrevChild(next);
    const bool isBehind = next && FRecordGroupBox->isAncestorOf(field) && !FRecordGroupBox->isAncestorOf(focusWidget());
    if (isBehind)
        FLastField = field;
    // A yes/no box hands the focus on when the form lets the dataset go.
    if (const TDataSet* dataSet = FDataSource.GetDataSet(); isBehind && dataSet && IsAtNewRecord() && HasChanges()) {
        FNavigator->GetButton(nbAppend).click();
        FIsBegunByTab = true;
    }
    return moved;
}

/// An empty line in a note that Enter has just left would press OK, and the next one replace a value in the grid.
bool TfrmRecordEditor::IsTypedOn(const QKeyEvent& key) const
{
    constexpr int TypingPause = 800;
    return IsEnter(key) && FSinceEnter.isValid() && FSinceEnter.elapsed() < TypingPause;
}

/// Whoever presses OK with a blank behind the last value is in the next new record by now, which would hold that blank.
bool TfrmRecordEditor::eventFilter(QObject* watched, QEvent* event)
{
    if (qobject_cast<TZentButton*>(watched))
        return event->type() == QEvent::KeyPress && IsTypedOn(*static_cast<QKeyEvent*>(event));
    // A click into a text has set the cursor by then.
    if (event->type() == QEvent::KeyRelease || event->type() == QEvent::MouseButtonRelease)
        ShowEnterHint();
    if (event->type() == QEvent::MouseButtonPress && watched == FRecordGroupBox)
        FocusNearestEditor(static_cast<QMouseEvent*>(event)->pos().y());
    else if (IsClick(*event))
        NoteClick(*static_cast<QWidget*>(watched));
    FIsAsArrived &= event->type() != QEvent::MouseButtonPress;
    // A letter with an accent comes so.
    if (const auto* word = event->type() == QEvent::InputMethod ? static_cast<QInputMethodEvent*>(event) : nullptr;
        word && (!word->commitString().isEmpty() || HoldsWord(*word)))
        FQuestions.Typing(*static_cast<QWidget*>(watched));
    if (event->type() != QEvent::KeyPress || watched == FRecordGroupBox)
        return TDialogForm::eventFilter(watched, event);
    ShowFocusedRow(static_cast<QWidget*>(watched));
    const auto& key = *static_cast<QKeyEvent*>(event);
    const bool isAsArrived = std::exchange(FIsAsArrived, false);
    if (isAsArrived && key.key() == Qt::Key_Backspace && FHabits.MendsEnds())
        GoToTextEnd(*static_cast<QWidget*>(watched));
    if (IsText(key) || key.matches(QKeySequence::Paste))
        FQuestions.Typing(*static_cast<QWidget*>(watched));
    else if (key.key() == Qt::Key_Backspace || key.key() == Qt::Key_Delete)
        FHabits.Delete(*static_cast<QWidget*>(watched));
    const bool isBegunByTab = std::exchange(FIsBegunByTab, false) && FDataSource.GetDataSet()->GetState() == dsInsert;
    // With Shift, Ctrl or Alt it begins another line, each in some other program.
    if (IsEnter(key) && !(key.modifiers() & ~Qt::KeypadModifier)) {
        // On web sites Tab leads to a button, and Enter presses it. The record is stored already.
        if (isBegunByTab)
            return true;
        // The keypad's Enter ends a number, also that of a telephone.
        if (key.key() == Qt::Key_Enter || DoesEnterLeadOn(*static_cast<QWidget*>(watched))) {
            GoToNextField();
            return true;
        }
        FNote = static_cast<QWidget*>(watched);
    }
    return (key.key() == Qt::Key_Space && !qobject_cast<QCheckBox*>(watched) &&
            FDataSource.GetDataSet()->GetState() == dsInsert && !HasChanges()) ||
           TDialogForm::eventFilter(watched, event);
}

bool TfrmRecordEditor::ConfirmDismissal()
{
    return !HasChanges() || FIsBegunInGrid || ConfirmLoss(Localize("Discard the changes?"));
}

/// The second line of a note, typed without looking, would be stored as another record.
bool TfrmRecordEditor::ConfirmLoneText()
{
    const QList<TZentDBEditor*> editors = FRecordGroupBox->findChildren<TZentDBEditor*>();
    const auto typed = std::ranges::find_if(editors, &TZentDBEditor::HasTypedText);
    return !FFollowsText || typed == editors.end() ||
           ConfirmLoss(Localize("Store a record that holds nothing but \"%s\"?", (*typed)->GetText()) + "\n\n" +
                       Localize("Ctrl+Enter begins another line in a text."));
}

bool TfrmRecordEditor::ConfirmTypedTexts()
{
    return ConfirmLoneText() && FQuestions.Ask();
}

bool TfrmRecordEditor::CloseQuery()
{
    // Of a stored record, what was changed in the grid would stay.
    if (FIsBegunInGrid && GetModalResult() != mrOk && !ConfirmLoss(Localize("Discard the changes?")))
        return false;
    TDataSet* dataSet = FDataSource.GetDataSet();
    // Whoever has come from a half typed row of the grid goes on with that.
    FEndsWithNewRecord = GetModalResult() == mrOk && dataSet && !FIsBegunInGrid && IsAtNewRecord();
    if (dataSet && dataSet->IsEditing()) {
        if (GetModalResult() == mrOk && !ConfirmTypedTexts())
            return false;
        if (GetModalResult() == mrOk && !IsInUntouchedRow(*dataSet))
            dataSet->Post();
        else
            dataSet->Cancel();
    }
    return TDialogForm::CloseQuery();
}

bool TRecordEditors::EditRecord(TDataSet& dataSet, const QString& fieldName, TLumbraSettings& settings)
{
    TfrmRecordEditor editor(dataSet, settings.GetTextEnterKey(), FAnswers);
    editor.Execute(fieldName);
    settings.SetTextEnterKey(editor.GetEnterKey());
    FAnswers = editor.GetAnswers();
    return editor.EndsWithNewRecord();
}

void TRecordEditors::EditText(TField& field)
{
    TfrmMemoView::EditText(&field);
}

void TRecordEditors::EditImage(TField& field)
{
    TfrmImageView::EditImage(&field);
}

void TRecordEditors::EditBlob(TField& field)
{
    TfrmBlobView::EditBlob(&field);
}
