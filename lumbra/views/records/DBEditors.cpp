#include "lumbra/views/records/DBEditors.h"

#include "lumbra/sqlite/dataset/SQLDataSet.h"
#include "lumbra/ui/controls/Buttons.h"
#include "lumbra/ui/controls/Containers.h"
#include "lumbra/ui/controls/Edits.h"
#include "lumbra/ui/controls/Labels.h"
#include "lumbra/ui/controls/MemoText.h"
#include "lumbra/ui/controls/UxGuide.h"
#include "lumbra/ui/grid/cells/CellEditors.h"
#include "lumbra/ui/grid/cells/StoredValue.h"
#include "platform/data/DataLink.h"
#include "platform/rtl/Guard.h"
#include "platform/rtl/Localize.h"
#include "platform/rtl/Text.h"

#include <QBoxLayout>
#include <QKeyEvent>
#include <QMimeData>
#include <QRegularExpression>
#include <QScopeGuard>
#include <QScopedValueRollback>

namespace {

/// Reached by a key, its text is selected, as in the line edits beside it.
class TBoxMemo : public TZentRichEdit {
public:
    using TZentRichEdit::TZentRichEdit;

protected:
    void focusInEvent(QFocusEvent* event) override
    {
        TZentRichEdit::focusInEvent(event);
        if (event->reason() == Qt::TabFocusReason || event->reason() == Qt::BacktabFocusReason)
            selectAll();
    }

    void focusOutEvent(QFocusEvent* event) override
    {
        TZentRichEdit::focusOutEvent(event);
        // Selects nothing, and shows a long text from its start again.
        if (event->reason() != Qt::ActiveWindowFocusReason && event->reason() != Qt::PopupFocusReason)
            moveCursor(QTextCursor::Start);
    }
};

/// One line's height, and the keys of a line edit: a line break would hide the text, and no search would find it.
class TLineMemo : public TBoxMemo {
public:
    using TBoxMemo::TBoxMemo;

protected:
    void keyPressEvent(QKeyEvent* event) override
    {
        if (IsEnter(*event))
            return event->ignore();
        TBoxMemo::keyPressEvent(event);
    }

    /// Spreadsheets put a line break behind the text of a copied cell.
    void insertFromMimeData(const QMimeData* source) override
    {
        static const QRegularExpression lastBreak("\\r?\\n$");
        QMimeData text;
        text.setText(source->text().remove(lastBreak));
        TBoxMemo::insertFromMimeData(&text);
    }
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
    void DataEvent(TDataEvent event, TField* field) override
    {
        TDataLink::DataEvent(event, field);
        if (event == deFocusField && field && field == FEditor.GetField())
            FEditor.Arrive();
    }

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
    // `IsAt` is never true in a new record, and a change of one of its fields must not end its history.
    if (!changed && field && FEditedRecord && !field->GetDataSet()->IsAt(*FEditedRecord)) {
        FEditedRecord.reset();
        ForgetHistory();
    }
}

void TZentDBEditor::Edited()
{
    if (FShowing)
        return;
    FModified = true;
    if (const TField* field = GetField(); field && !FEditedRecord)
        FEditedRecord = field->GetDataSet()->GetBookmark();
    const auto dropUnlessEditing = qScopeGuard([this] {
        if (!FLink->GetEditing())
            Guard([this] { RecordChanged(nullptr); });
    });
    FLink->Edit();
    OnEdited();
}

void TZentDBEditor::Arrive()
{
    setFocus(Qt::TabFocusReason);
    SelectText();
}

/// A text that is refused stays in the control, and the next one replaces it.
void TZentDBEditor::UpdateData()
{
    TField* field = GetField();
    if (!FModified || !field)
        return;
    auto showCulprit = qScopeGuard([this] { Arrive(); });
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

void TZentDBTextEdit::SelectText()
{
    CheckedCast<QLineEdit>(FEditor)->selectAll();
}

void TZentDBTextEdit::ForgetHistory()
{
    QLineEdit& line = *CheckedCast<QLineEdit>(FEditor);
    const int caret = line.cursorPosition();
    const int start = line.hasSelectedText() ? line.selectionStart() : caret;
    const int anchor = caret == start ? start + line.selectionLength() : start;
    line.setText(line.text());
    line.setSelection(anchor, caret - anchor);
}

TZentDBRichEdit::TZentDBRichEdit(QWidget* parent, int lines)
    : TZentDBEditor(parent), FMemo(lines == 1 ? new TLineMemo(this) : new TBoxMemo(this))
{
    const int margins = 2 * (FMemo->frameWidth() + int(FMemo->document()->documentMargin())) + 1;
    FMemo->setFixedHeight(lines * fontMetrics().lineSpacing() + margins);
    if (lines == 1) {
        FMemo->SetWordWrap(false);
        FMemo->setHorizontalScrollBarPolicy(Qt::ScrollBarAlwaysOff);
        FMemo->setVerticalScrollBarPolicy(Qt::ScrollBarAlwaysOff);
    }
    FMemo->OnChange = {this, [this](QObject*) { Edited(); }};
    SetControl(*FMemo);
}

void TZentDBRichEdit::ShowContent(const TContent& content)
{
    // Qt lays a line out whole. Of such a one only the start is shown; the Text Editor has all of it.
    constexpr qsizetype LongestLine = 1'000'000;
    constexpr qsizetype ShownStart = 10'000;
    const bool isCut = LongestRun(content.Text, u"\r\n") > LongestLine;
    FMemo->SetText(isCut ? content.Text.first(ShownStart) + "(...)" : content.Text);
    FMemo->setPlaceholderText(content.Placeholder);
    FMemo->setReadOnly(isCut || content.ReadOnly);
}

QString TZentDBRichEdit::GetText() const
{
    return FMemo->GetValue();
}

void TZentDBRichEdit::SelectText()
{
    FMemo->selectAll();
}

void TZentDBRichEdit::ForgetHistory()
{
    FMemo->document()->clearUndoRedoStacks();
}

namespace {

/// Takes 1 for yes and 0 for no, as a cell does.
class TYesNoBox : public QCheckBox {
public:
    using QCheckBox::QCheckBox;

protected:
    void keyPressEvent(QKeyEvent* event) override
    {
        const bool isYes = event->text() == u"1";
        if (!isYes && event->text() != u"0")
            return QCheckBox::keyPressEvent(event);
        if (checkState() == (isYes ? Qt::Checked : Qt::Unchecked))
            return;
        setTristate(false);
        setChecked(!isYes);
        click();
    }
};

} // namespace

TZentDBCheckBox::TZentDBCheckBox(QWidget* parent) : TZentDBEditor(parent), FCheckBox(new TYesNoBox(this))
{
    ConnectGuarded(FCheckBox, &QCheckBox::clicked, this, [this] {
        // The third state is only shown, never chosen.
        FCheckBox->setTristate(false);
        FCheckBox->setText({});
        Edited();
    });
    SetControl(*FCheckBox);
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
