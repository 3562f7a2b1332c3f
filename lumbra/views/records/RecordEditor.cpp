#include "lumbra/views/records/RecordEditor.h"

#include "lumbra/sqlite/dataset/SQLDataSet.h"
#include "lumbra/sqlite/dataset/UntouchedRow.h"
#include "lumbra/ui/controls/Buttons.h"
#include "lumbra/ui/controls/Containers.h"
#include "lumbra/ui/controls/Edits.h"
#include "lumbra/ui/controls/Labels.h"
#include "lumbra/ui/controls/UxGuide.h"
#include "lumbra/ui/forms/MessageDlg.h"
#include "lumbra/ui/grid/DBNavigator.h"
#include "lumbra/ui/grid/cells/StoredValue.h"
#include "lumbra/views/records/DBEditors.h"
#include "lumbra/views/viewers/BlobView.h"
#include "lumbra/views/viewers/ImageView.h"
#include "lumbra/views/viewers/MemoView.h"
#include "platform/rtl/Guard.h"
#include "platform/rtl/Localize.h"

#include <QApplication>
#include <QBoxLayout>
#include <QKeyEvent>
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

/// SQLite makes the value, and Tab passes over it: typed there by mistake, it would renumber the record.
bool IsMadeBySQLite(const TField& field)
{
    const auto* rows = qobject_cast<const TDLSQLDataSet*>(field.GetDataSet());
    return field.GetReadOnly() || (rows && rows->HoldsRowID(field));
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

TZentDBEditor* CreateEditor(const TField& field, QWidget* parent)
{
    constexpr int LongestLine = 128;
    constexpr int MemoLines = 4;
    if (TextFieldTypes.Contains(field.GetDataType()))
        return new TZentDBRichEdit(parent, field.GetSize() >= 1 && field.GetSize() <= LongestLine ? 1 : MemoLines);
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

TfrmRecordEditor::TfrmRecordEditor(TDataSet& dataSet)
    : TDialogForm(dataSet.GetCanModify() ? Localize("Record Editor") : Localize("Record Viewer")),
      FScrollArea(new QScrollArea(this)), FRecordGroupBox(new TZentGroupBox), FNavigator(new TZentDBNavigator(this))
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
    auto* rows = new QVBoxLayout(FRecordGroupBox);
    rows->setSpacing(GetUxGuide().GetSpacingUnrelatedControlsVert());
    ConnectGuarded(qApp, &QApplication::focusChanged, this, [this] {
        // Under a second click the text would stand elsewhere.
        if (!QGuiApplication::mouseButtons())
            ShowFocusedRow();
    });

    FNavigator->SetDataSource(&FDataSource);
    FNavigator->GetButton(nbFilter).hide();
    for (const TNavigatorButton button : {nbFirst, nbPriorPage, nbPrior, nbNext, nbNextPage, nbLast, nbInsert, nbAppend,
                                          nbDelete, nbCancel, nbGotoBookmark})
        ConnectGuarded(&FNavigator->GetButton(button), &QToolButton::clicked, this, [this] { ArriveInRecord(); });
    ButtonRow().insertWidget(0, FNavigator);

    FDataSource.OnDataChange = {this, [this](QObject*, TField*) { DataChange(); }};
    FDataSource.OnStateChange = {this, [this](QObject*) { DataChange(); }};
    FDataSource.SetDataSet(&dataSet);
}

void TfrmRecordEditor::Execute()
{
    TDataSet& dataSet = *FDataSource.GetDataSet();
    // Cancel takes back what is typed here, and nothing that was changed in the grid before.
    if (dataSet.GetState() == dsEdit)
        dataSet.CheckBrowseMode();
    FIsBegunInGrid = dataSet.GetState() == dsInsert && !IsInUntouchedRow(dataSet);
    for (const TField* field : dataSet.GetFields()) {
        if (field->GetVisible() && field->GetFieldKind() == fkData)
            AddRow(*field);
    }
    CheckedCast<QBoxLayout>(FRecordGroupBox->layout())->addStretch();
    AddButton(Localize("&OK"), mrOk);
    AddButton(Localize("&Cancel"), mrCancel)->SetCancel(true);
    ArriveInFirstField();
    dataSet.ChooseRow();
    ShowModal();
}

/// Those to which Tab leads, in its order.
QList<TZentDBEditor*> TfrmRecordEditor::GetTabFields() const
{
    QList<TZentDBEditor*> fields = FRecordGroupBox->findChildren<TZentDBEditor*>();
    fields.removeIf([](const TZentDBEditor* field) {
        const QWidget* control = field->focusProxy();
        return !control || !control->isEnabled() || !(control->focusPolicy() & Qt::TabFocus);
    });
    return fields;
}

void TfrmRecordEditor::ArriveInFirstField()
{
    if (const QList<TZentDBEditor*> fields = GetTabFields(); !fields.isEmpty())
        fields.first()->Arrive();
}

/// A new record begins in its first field. Another one keeps the focus where it is, as if a key had led there.
void TfrmRecordEditor::ArriveInRecord()
{
    TDataSet& dataSet = *FDataSource.GetDataSet();
    // What the window shows is the record that is meant, also where a new one has just been taken back.
    dataSet.ChooseRow();
    if (IsInEmptyRow(dataSet))
        ArriveInFirstField();
    else if (QWidget* focused = focusWidget(); FRecordGroupBox->isAncestorOf(focused) && !dataSet.IsEditing())
        CheckedCast<TZentDBEditor>(focused->parentWidget())->Arrive();
}

/// Behind the last record, and behind a new one, comes a new one. A record that is refused stays.
void TfrmRecordEditor::GoToNextRecord()
{
    TDataSet& dataSet = *FDataSource.GetDataSet();
    const bool isNew = dataSet.GetState() == dsInsert;
    if (!isNew)
        FNavigator->Act(nbNext, dataSet);
    if (isNew || (dataSet.Eof() && dataSet.GetCanModify()))
        FNavigator->Act(nbAppend, dataSet);
    ArriveInFirstField();
}

bool TfrmRecordEditor::focusNextPrevChild(bool next)
{
    const TDataSet* dataSet = FDataSource.GetDataSet();
    const QList<TZentDBEditor*> fields = GetTabFields();
    const bool isBehindLast = next && !fields.isEmpty() && fields.last()->focusProxy() == focusWidget();
    if (!isBehindLast || !dataSet || !dataSet->GetActive())
        return TDialogForm::focusNextPrevChild(next);
    Guard([this] { GoToNextRecord(); });
    return true;
}

/// Boxes keep Enter for themselves. From all other fields it goes on.
void TfrmRecordEditor::keyPressEvent(QKeyEvent* event)
{
    if (IsEnter(*event) && FRecordGroupBox->isAncestorOf(focusWidget()))
        focusNextPrevChild(true);
    else
        TDialogForm::keyPressEvent(event);
}

void TfrmRecordEditor::AddRow(const TField& field)
{
    auto* row = new QWidget(FRecordGroupBox);
    TZentDBEditor* editor = CreateEditor(field, row);
    editor->SetName(field.GetFieldName());
    editor->Bind(FDataSource, field.GetFieldName());
    editor->OnEdited = {this, &TfrmRecordEditor::ShowFocusedRow};
    if (QWidget* control = editor->focusProxy(); control && IsMadeBySQLite(field))
        control->setFocusPolicy(Qt::ClickFocus);
    // A click on the label means the field.
    row->setFocusPolicy(Qt::ClickFocus);
    row->setFocusProxy(editor);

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
    if (!dataSet || !dataSet->GetActive())
        FRecordGroupBox->setTitle(GetCaption());
    else if (dataSet->GetState() == dsInsert)
        FRecordGroupBox->setTitle(Localize("New record"));
    else
        FRecordGroupBox->setTitle(Localize("Record %d", dataSet->GetRecordIndex() + 1));
}

/// Scrolls to the focused field and its label.
void TfrmRecordEditor::ShowFocusedRow()
{
    QWidget* focused = focusWidget();
    if (!FRecordGroupBox->isAncestorOf(focused))
        return;
    while (focused->parentWidget() != FRecordGroupBox)
        focused = focused->parentWidget();
    FScrollArea->ensureWidgetVisible(focused, 0, 0);
}

bool TfrmRecordEditor::ConfirmTakingBack(TDataSet& dataSet) const
{
    const bool hasChanges =
        FIsBegunInGrid || dataSet.GetModified() ||
        std::ranges::any_of(FRecordGroupBox->findChildren<TZentDBEditor*>(), &TZentDBEditor::HasTypedText);
    // Of a record that is gone nothing could be stored.
    return !hasChanges || !dataSet.RecordStillExists() || ConfirmLoss(Localize("Discard the changes?"));
}

bool TfrmRecordEditor::CloseQuery()
{
    TDataSet* dataSet = FDataSource.GetDataSet();
    if (dataSet && dataSet->IsEditing()) {
        const bool isAccepted = GetModalResult() == mrOk;
        if (isAccepted && !IsInUntouchedRow(*dataSet))
            dataSet->CheckBrowseMode();
        else if (isAccepted || ConfirmTakingBack(*dataSet))
            dataSet->TakeBack();
        else
            return false;
    }
    return TDialogForm::CloseQuery();
}

void TRecordEditors::EditRecord(TDataSet& dataSet)
{
    TfrmRecordEditor(dataSet).Execute();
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
