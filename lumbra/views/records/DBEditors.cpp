#include "lumbra/views/records/DBEditors.h"

#include "lumbra/sqlite/dataset/SQLDataSet.h"
#include "lumbra/ui/controls/Buttons.h"
#include "lumbra/ui/controls/Containers.h"
#include "lumbra/ui/controls/Edits.h"
#include "lumbra/ui/controls/Labels.h"
#include "lumbra/ui/controls/MemoText.h"
#include "lumbra/ui/controls/UxGuide.h"
#include "lumbra/ui/grid/cells/CellEditors.h"
#include "lumbra/ui/grid/cells/ComposedWord.h"
#include "lumbra/ui/grid/cells/StoredValue.h"
#include "platform/data/DataLink.h"
#include "platform/rtl/Guard.h"
#include "platform/rtl/Localize.h"
#include "platform/rtl/Text.h"

#include <QBoxLayout>
#include <QClipboard>
#include <QGuiApplication>
#include <QKeyEvent>
#include <QMimeData>
#include <QRegularExpression>
#include <QScopeGuard>
#include <QScopedValueRollback>
#include <QScrollBar>
#include <QTextBlock>

/// The most characters that follow each other without one of the breaks.
static qsizetype LongestRun(QStringView text, QStringView breaks)
{
    qsizetype longest = 0;
    qsizetype start = 0;
    for (qsizetype at = 0; at <= text.size(); ++at) {
        if (at < text.size() && !breaks.contains(text[at]))
            continue;
        longest = std::max(longest, at - start);
        start = at + 1;
    }
    return longest;
}

bool IsText(const QKeyEvent& key)
{
    return !key.text().isEmpty() && key.text().front().isPrint() &&
           !key.modifiers().testAnyFlags(Qt::ControlModifier | Qt::AltModifier | Qt::MetaModifier);
}

void TellArrival(QWidget& editor)
{
    QFocusEvent arrival(QEvent::FocusIn, Qt::TabFocusReason);
    if (!editor.hasFocus())
        QCoreApplication::sendEvent(&editor, &arrival);
}

void ArriveAt(QWidget& editor)
{
    editor.clearFocus();
    editor.setFocus(Qt::TabFocusReason);
    TellArrival(editor);
}

/// Tab means its text, as in the line edits beside it.
class TFieldMemo : public TZentRichEdit {
public:
    using TZentRichEdit::TZentRichEdit;

    /// Whoever goes from record to record and adds to each note takes a short one for a note too.
    bool HoldsNotes = false;
    /// The text itself is one to which something is added.
    bool HoldsRemark = false;
    bool HasSetCursor = false;
    /// What was typed has gone behind a text that is no such one, with a blank that nobody has typed.
    bool HasAddedWord = false;

    virtual bool TakesLines() const { return !isReadOnly(); }
    void GoBehindText()
    {
        moveCursor(QTextCursor::End);
        FIsBehindText = true;
    }

protected:
    /// The keys that lead to other records turn the pages of a long note. Behind its end Page Down leads on, or the
    /// next record's text would be added to this one.
    bool event(QEvent* event) override
    {
        const int key = event->type() == QEvent::ShortcutOverride ? static_cast<QKeyEvent*>(event)->key() : 0;
        const bool turnsPage = verticalScrollBar()->maximum() > 0 &&
                               (key == Qt::Key_PageUp || (key == Qt::Key_PageDown && !textCursor().atEnd()));
        if (turnsPage)
            event->accept();
        return turnsPage || TZentRichEdit::event(event);
    }

    void keyPressEvent(QKeyEvent* event) override
    {
        const bool isEnter = IsEnter(*event);
        // Shift is still held behind a capital, and nobody sees a second line where there is room for one.
        if (isEnter && !TakesLines() && !event->modifiers().testAnyFlags(Qt::ControlModifier | Qt::AltModifier))
            return event->ignore();
        // Nobody means Enter to replace the text, nor to begin one with a blank or a comma: who adds the same words to
        // each record's note believes to be behind it.
        const bool isAdded = isEnter || ContinuesText(GetText(), event->text());
        if (isAdded && textCursor().selectedText().size() == document()->characterCount() - 1)
            moveCursor(QTextCursor::End);
        if (isEnter && !isReadOnly()) {
            GoBehindMarkedWord(*event);
            return insertPlainText("\n");
        }
        if (FIsBehindText)
            GoOnBehindText(*event);
        FIsBehindText &= IsModifierKey(*event);
        TZentRichEdit::keyPressEvent(event);
        HasSetCursor |=
            QList<int>{Qt::Key_Home, Qt::Key_End, Qt::Key_Left, Qt::Key_Up, Qt::Key_Down, Qt::Key_Right}.contains(
                event->key());
    }

    void mousePressEvent(QMouseEvent* event) override
    {
        TZentRichEdit::mousePressEvent(event);
        HasSetCursor = true;
        FIsBehindText = false;
    }

    void focusInEvent(QFocusEvent* event) override
    {
        TZentRichEdit::focusInEvent(event);
        if (event->reason() == Qt::TabFocusReason || event->reason() == Qt::BacktabFocusReason)
            IsAddedTo() ? GoBehindText() : selectAll();
    }

    void focusOutEvent(QFocusEvent* event) override
    {
        TZentRichEdit::focusOutEvent(event);
        // Selects nothing, and shows a long text from its start again.
        if (event->reason() != Qt::ActiveWindowFocusReason && event->reason() != Qt::PopupFocusReason) {
            moveCursor(QTextCursor::Start);
            HasSetCursor = FIsBehindText = false;
        }
    }

private:
    bool IsAddedTo() const { return HoldsNotes || HoldsRemark || IsNote(GetText()); }

    void GoOnBehindText(const QKeyEvent& key)
    {
        const QString typed = key.matches(QKeySequence::Paste) ? QGuiApplication::clipboard()->text()
                              : IsText(key)                    ? key.text()
                                                               : QString();
        if (NeedsBlankBetween(textCursor().block().text(), typed)) {
            const bool isAddedTo = IsAddedTo();
            insertPlainText(" ");
            HasAddedWord = !isAddedTo;
        }
        // As in the fields whose text is selected.
        else if (HoldsRemark && (key.key() == Qt::Key_Delete || key.key() == Qt::Key_Backspace))
            selectAll();
    }

    /// Nobody but the form has set the cursor there, and no key has followed.
    bool FIsBehindText = false;
};

namespace {

/// A memo of one line's height, which takes the keys of the line edits beside it: a line break would hide the text, and
/// no search would find it. A value that has several lines keeps a memo's keys, since one letter would replace them
/// all.
class TLineMemo : public TFieldMemo {
public:
    using TFieldMemo::TFieldMemo;

    bool TakesLines() const override { return !HasOneLine() && TFieldMemo::TakesLines(); }

protected:
    /// Spreadsheets put a line break behind the text of a copied cell.
    void insertFromMimeData(const QMimeData* source) override
    {
        static const QRegularExpression lastBreak("\\r?\\n$");
        QMimeData text;
        text.setText(source->text().remove(lastBreak));
        TZentRichEdit::insertFromMimeData(HasOneLine() ? &text : source);
    }

private:
    /// A line break behind the only line is nothing to keep: nobody sees it.
    bool HasOneLine() const
    {
        return document()->blockCount() <= 2 && document()->firstBlock().next().text().isEmpty();
    }
};

/// Takes the texts for yes and no too, like a cell. What else is typed there is meant for another field, and a blank in
/// it would switch the box.
class TFieldCheckBox : public QCheckBox {
public:
    using QCheckBox::QCheckBox;

    /// All that was typed since the focus came.
    TMethodOf<const QString&> OnText;

protected:
    void focusInEvent(QFocusEvent* event) override
    {
        QCheckBox::focusInEvent(event);
        FTyped.clear();
    }

    void keyPressEvent(QKeyEvent* event) override
    {
        const bool isText = IsText(*event) && event->key() != Qt::Key_Space;
        FTyped = isText ? FTyped + event->text() : QString();
        isText ? Guard([&] { OnText(FTyped); }) : QCheckBox::keyPressEvent(event);
    }

private:
    QString FTyped;
};

} // namespace

class TZentDBEditor::TLink : public TDataLink {
public:
    explicit TLink(TZentDBEditor& editor) : FEditor(editor) {}

protected:
    void ActiveChanged() override { FEditor.RecordChanged(nullptr); }
    void EditingChanged() override { FEditor.RecordChanged(nullptr); }
    void RecordChanged(TField* field) override { FEditor.RecordChanged(field); }
    void UpdateData() override { FEditor.UpdateData(); }

private:
    TZentDBEditor& FEditor;
};

TZentDBEditor::TZentDBEditor(QWidget* parent) : TControl(parent), FLink(std::make_unique<TLink>(*this)) {}

TZentDBEditor::~TZentDBEditor() = default;

void TZentDBEditor::Bind(TDataSource& dataSource, const QString& fieldName)
{
    FFieldName = fieldName;
    FLink->SetDataSource(&dataSource);
    RecordChanged(nullptr);
}

TField* TZentDBEditor::GetField() const
{
    const TDataSet* dataSet = FLink->GetDataSet();
    return dataSet && dataSet->GetActive() ? dataSet->FindField(FFieldName) : nullptr;
}

void TZentDBEditor::SetControl(QWidget& control)
{
    FillParent(control);
    setFocusProxy(&control);
}

/// What SQLite will store in a new record where nothing is typed, as an SQL expression.
static QString ComingValue(const TField& field)
{
    auto* rows = qobject_cast<TDLSQLDataSet*>(field.GetDataSet());
    const QString value =
        rows && rows->GetState() == dsInsert && !rows->NewRecordKeepsNulls() ? rows->GetDefaultValue(field) : QString();
    return SameText(value, "null") ? QString() : value;
}

void TZentDBEditor::RecordChanged(const TField* changed)
{
    TField* field = GetField();
    const bool keepsTyping = FModified && field && field->GetDataSet()->IsEditing();
    if (keepsTyping || (changed && changed != field))
        return;

    TContent content;
    const TRecordBuffer* record = field ? field->GetDataSet()->GetActiveRecord() : nullptr;
    if (!record || field->IsNull()) {
        const QString coming = field ? ComingValue(*field) : QString();
        // An empty box is easily taken for a no.
        const bool isYesOrNo = field && field->GetDataType() == ftBoolean && TryStrToBool(coming);
        content = {isYesOrNo ? coming : QString(),
                   coming.isEmpty() ? Localize("(null)") : Localize("(default: %s)", coming),
                   !field || !field->GetCanModify()};
    } else if (field->IsBinaryIn(*record)) {
        content.Placeholder = field->GetDisplayText();
    } else {
        // Typing into a text whose bytes are invalid would lose them.
        const bool isLossy = TextFieldTypes.Contains(field->GetDataType()) && !IsValidText(ReadStoredValue(*field));
        content = {field->EditedTextIn(*record), {}, isLossy || !field->GetCanModify()};
    }
    const QScopedValueRollback showing(FShowing, true);
    FModified = false;
    ShowContent(content);
    FShownText = GetText();
}

void TZentDBEditor::Edited()
{
    if (FShowing)
        return;
    FModified = true;
    const auto dropUnlessEditing = qScopeGuard([this] {
        if (!FLink->GetEditing())
            Guard([this] { RecordChanged(nullptr); });
    });
    FLink->Edit();
}

void TZentDBEditor::DropTypedText()
{
    FModified = false;
    RecordChanged(nullptr);
}

/// A text that is refused stays in the control, which gets the focus. The next one replaces it.
void TZentDBEditor::UpdateData()
{
    TField* field = GetField();
    if (!FModified || !field)
        return;
    auto showCulprit = qScopeGuard([this] {
        focusProxy()->clearFocus();
        setFocus(Qt::TabFocusReason);
    });
    if (HasTypedText())
        WriteTypedText(*field, GetText());
    showCulprit.dismiss();
    FModified = false;
    RecordChanged(field);
}

TZentDBTextEdit::TZentDBTextEdit(QWidget* parent, TEditorKind kind) : TZentDBEditor(parent)
{
    TColumnProperties properties;
    properties.Kind = kind;
    FEditor = CreateCellEditor(properties, this);
    FEditor->OnEdited = FEditor->OnPicked = {this, [this] { Edited(); }};
    CheckedCast<QLineEdit>(FEditor)->setFrame(true);
    SetControl(FEditor->GetWidget());
}

void TZentDBTextEdit::ShowContent(const TContent& content)
{
    QLineEdit& line = *CheckedCast<QLineEdit>(FEditor);
    if (line.text() != content.Text)
        line.setText(content.Text);
    line.setPlaceholderText(content.Placeholder);
    line.setReadOnly(content.ReadOnly);
    for (QAction* dropDown : line.actions())
        dropDown->setEnabled(!content.ReadOnly);
}

QString TZentDBTextEdit::GetText() const
{
    return FEditor->GetText();
}

TZentDBRichEdit::TZentDBRichEdit(QWidget* parent, TTextKind kind)
    : TZentDBEditor(parent), FMemo(kind == TTextKind::OneLine ? new TLineMemo(this) : new TFieldMemo(this))
{
    constexpr int MemoLines = 4;
    const int lines = kind == TTextKind::OneLine ? 1 : MemoLines;
    FMemo->HoldsNotes = kind == TTextKind::Note;
    const int margins = 2 * (FMemo->frameWidth() + int(FMemo->document()->documentMargin())) + 1;
    FMemo->setFixedHeight(lines * fontMetrics().lineSpacing() + margins);
    if (lines == 1) {
        FMemo->SetWordWrap(false);
        FMemo->setHorizontalScrollBarPolicy(Qt::ScrollBarAlwaysOff);
        FMemo->setVerticalScrollBarPolicy(Qt::ScrollBarAlwaysOff);
    }
    FMemo->OnChange = {this, [this](QObject*) {
                           FMemo->HasSetCursor = false;
                           Edited();
                       }};
    SetControl(*FMemo);
}

bool TZentDBRichEdit::TakesLines() const
{
    return FMemo->TakesLines();
}

bool TZentDBRichEdit::HasNote() const
{
    return FMemo->HoldsNotes || IsNote(GetText());
}

bool TZentDBRichEdit::HasRemark() const
{
    return FMemo->HoldsRemark || HasNote();
}

bool TZentDBRichEdit::HasSetCursor() const
{
    return FMemo->HasSetCursor;
}

void TZentDBRichEdit::GoBehindText()
{
    FMemo->GoBehindText();
}

QString TZentDBRichEdit::GetAddedWord() const
{
    const QString former = GetFormerText();
    return FMemo->HasAddedWord && GetText().startsWith(former) ? GetText().sliced(former.size()).trimmed() : QString();
}

void TZentDBRichEdit::ReplaceText(const QString& text)
{
    FMemo->selectAll();
    FMemo->insertPlainText(text);
}

bool TZentDBRichEdit::IsEmpty() const
{
    return FMemo->document()->isEmpty();
}

void TZentDBRichEdit::ShowContent(const TContent& content)
{
    // Qt lays a line out whole. Of such a one only the start is shown; the Text Editor has all of it.
    constexpr qsizetype LongestLine = 1'000'000;
    constexpr qsizetype ShownStart = 10'000;
    // Its word wrap searches a word anew for each line on the screen, so a picture in base64 would take minutes.
    constexpr qsizetype LongestWord = 1'000;
    const bool isCut = LongestRun(content.Text, u"\r\n") > LongestLine;
    const bool hasLongWord = LongestRun(content.Text, u" \t\r\n") > LongestWord;
    FMemo->setWordWrapMode(hasLongWord ? QTextOption::WrapAnywhere : QTextOption::WrapAtWordBoundaryOrAnywhere);
    const TField* field = GetField();
    FMemo->HoldsRemark = field && IsShortRemark(content.Text, field->GetFieldName());
    FMemo->HasAddedWord = false;
    FMemo->SetText(isCut ? content.Text.first(ShownStart) + "(...)" : content.Text);
    FMemo->setPlaceholderText(content.Placeholder);
    FMemo->setReadOnly(isCut || content.ReadOnly);
}

QString TZentDBRichEdit::GetText() const
{
    return FMemo->GetValue();
}

TZentDBCheckBox::TZentDBCheckBox(QWidget* parent) : TZentDBEditor(parent)
{
    auto* box = new TFieldCheckBox(this);
    FCheckBox = box;
    box->OnText = {this, &TZentDBCheckBox::TypeText};
    ConnectGuarded(FCheckBox, &QCheckBox::clicked, this, [this] { Choose(FCheckBox->checkState()); });
    SetControl(*FCheckBox);
}

void TZentDBCheckBox::Choose(Qt::CheckState state)
{
    // The third state is only shown, never chosen.
    FCheckBox->setTristate(state == Qt::PartiallyChecked);
    FCheckBox->setText({});
    FCheckBox->setCheckState(state);
    Edited();
}

/// A longer number was meant for another field, and its first digit has changed nothing.
void TZentDBCheckBox::TypeText(const QString& text)
{
    if (text == u"0" || text == u"1") {
        FFormerState = FCheckBox->checkState();
        return Choose(text == u"1" ? Qt::Checked : Qt::Unchecked);
    }
    if (text.startsWith(u'0') || text.startsWith(u'1'))
        Choose(FFormerState);
    throw EDatabaseError(Localize("Yes is written as 1, no as 0."));
}

void TZentDBCheckBox::ShowContent(const TContent& content)
{
    const std::optional<bool> value = TryStrToBool(content.Text);
    FCheckBox->setCheckState(!value ? Qt::PartiallyChecked : *value ? Qt::Checked : Qt::Unchecked);
    FCheckBox->setTristate(!value);
    FCheckBox->setText(value ? QString() : QString(content.Text + content.Placeholder).replace(u'&', "&&"));
    FCheckBox->setEnabled(!content.ReadOnly);
}

QString TZentDBCheckBox::GetText() const
{
    const Qt::CheckState state = FCheckBox->checkState();
    return state == Qt::PartiallyChecked ? "" : state == Qt::Checked ? "1" : "0";
}

TZentDBButtonEdit::TZentDBButtonEdit(QWidget* parent, const QStringList& captions)
    : TZentDBEditor(parent), FSummary(new TZentLabel({}, this))
{
    auto* row = new QHBoxLayout(this);
    row->setContentsMargins({});
    row->setSpacing(GetUxGuide().GetSpacingBetweenButtonsHorz());
    for (int index = 0; index < captions.size(); ++index) {
        auto* button = new TZentButton(captions[index], mrNone, this);
        button->OnClick = {this, [this, index](QObject*) {
                               if (TField* field = GetField())
                                   OnButtonClick(*field, index);
                           }};
        // What is typed from field to field would be lost there.
        button->setFocusPolicy(Qt::NoFocus);
        row->addWidget(button);
    }
    FSummary->setSizePolicy(QSizePolicy::Ignored, QSizePolicy::Preferred);
    FSummary->setForegroundRole(QPalette::PlaceholderText);
    row->addWidget(FSummary, 1);
}

void TZentDBButtonEdit::ShowContent(const TContent& content)
{
    constexpr qsizetype Longest = 100;
    FSummary->setText(content.Text.left(Longest).simplified() + content.Placeholder);
}
