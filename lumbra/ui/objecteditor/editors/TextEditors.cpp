#include "lumbra/ui/objecteditor/editors/TextEditors.h"

#include "lumbra/binding/PropertyBinding.h"
#include "lumbra/core/Identifiers.h"
#include "lumbra/ui/controls/Buttons.h"
#include "lumbra/ui/controls/Edits.h"
#include "lumbra/ui/controls/Int64Edit.h"
#include "lumbra/ui/editor/SynMemo.h"
#include "lumbra/ui/forms/Prompts.h"
#include "lumbra/ui/highlighters/SqlHighlighter.h"
#include "lumbra/ui/objecteditor/dialogs/SelectFields.h"
#include "lumbra/ui/settings/SettingsInterfaces.h"
#include "platform/rtl/Guard.h"
#include "platform/rtl/Localize.h"
#include "platform/rtl/Text.h"
#include "platform/ui/FileDialog.h"
#include "platform/ui/Modal.h"

#include <QKeyEvent>

namespace {

using TAnswer = std::optional<QVariant>;

bool IsMultiLine(const TProperty& descriptor)
{
    const auto* text = dynamic_cast<const TStringProperty*>(&descriptor);
    return text && text->GetMultiLine();
}

bool IsStringList(const TPropertyInfo& property)
{
    return property.ObjectClass() && property.ObjectClass().InheritsFrom(TClass::Of<TStringList>());
}

QStringList LinesOf(const TPropertyEditorHelper& helper)
{
    const auto* list = CheckedCast<TStringList>(helper.GetObject());
    return list ? list->Lines() : QStringList();
}

void ShowText(TZentEdit& edit, const QString& text)
{
    if (edit.text() == text)
        return;
    edit.setText(text);
    edit.setCursorPosition(0);
}

TZentSynMemo& CreateSyntaxMemo(const TEditorRow& row)
{
    auto* memo = new TZentSynMemo(&row.Panel);
    memo->FIdent = row.View.Owner()->objectName() + "." + row.Property.Name();
    memo->SetReadOnly(row.IsReadOnly());
    memo->SetWantTabs(!row.Descriptor.IsFalse("WantTabs"));
    if (const auto settings = std::dynamic_pointer_cast<QObject>(TryGetService<IUISettings>()))
        PropertyBinding().Add(settings.get(), "EditorFont", memo, "Font");

    TSynGutter gutter = memo->GetGutter();
    gutter.Visible = !row.Descriptor.IsFalse("ShowGutter");
    gutter.ShowLineNumbers = true;
    gutter.DigitCount = 10;
    memo->SetGutter(gutter);

    if (SameText(row.Descriptor.GetValue("Syntax"), "SQL")) {
        auto* highlighter = new TZentSynSQLiteSyn;
        highlighter->setParent(&row.Panel);
        memo->SetHighlighter(highlighter);
        memo->ApplyTheme();
    }
    return *memo;
}

template <class Memo>
void BindMemo(const TEditorRow& row, Memo& memo, void (Memo::*selectAll)())
{
    row.FillWithEdit(memo);
    // The row's height units decide, not what a memo would like.
    memo.setSizePolicy(QSizePolicy::Expanding, QSizePolicy::Ignored);

    const bool holdsLines = IsStringList(row.Property);
    // A prompt's text is a proposal, which typing replaces.
    const bool autoSelect = row.Descriptor.IsTrue("AutoSelect");
    auto* helper = new TPropertyEditorHelper(row, [=, &memo](TPropertyEditorHelper& value) {
        const QString text = holdsLines ? LinesOf(value).join(u'\n') : value.GetText();
        if (text == memo.GetText())
            return;
        memo.SetText(text);
        if (autoSelect)
            (memo.*selectAll)();
    });
    memo.OnChange = {helper, [helper, &memo, holdsLines](QObject*) {
                         if (!holdsLines)
                             return helper->WriteTyped(memo.GetText());
                         TStringList lines(SplitLines(memo.GetText()));
                         helper->WriteTyped(QVariant::fromValue<QObject*>(&lines));
                     }};
}

QStringList ReadNames(const QString& text)
{
    QStringList names = SplitIdentifierList(text, u',');
    names.removeAll(QString());
    return names;
}

std::optional<QStringList> AskForNames(QStringList names, const QStringList& available, const QString& label)
{
    if (available.isEmpty()) {
        const std::optional<QString> typed = GenericTextInput(label, label, {}, JoinQuotedNames(names));
        return typed ? std::optional(ReadNames(*typed)) : std::nullopt;
    }
    return SelectFields(available, available, names, Localize("Select %s", label)) ? std::optional(names)
                                                                                   : std::nullopt;
}

/// Names can be typed there, and a click asks for the dialog that offers them.
class TNamesEdit : public TZentEdit {
public:
    using TZentEdit::TZentEdit;

    TNotifyEvent OnChoose;

protected:
    void mouseReleaseEvent(QMouseEvent* event) override
    {
        TZentEdit::mouseReleaseEvent(event);
        if (event->button() == Qt::LeftButton && !hasSelectedText())
            Guard([this] { OnChoose(this); });
    }
};

/// A typed name must be one on offer: SQLite takes a trigger for a column that doesn't exist, and never runs it.
class TNamesHelper : public TPropertyEditorHelper {
public:
    TNamesHelper(const TEditorRow& row, TNamesEdit& edit)
        : TPropertyEditorHelper(
              row, [&edit](TPropertyEditorHelper& value) { ShowText(edit, JoinQuotedNames(LinesOf(value))); }),
          FGetItems(row.Descriptor.OnGetItems), FEdit(edit)
    {}

    QStringList GetAvailable()
    {
        TStringList available;
        FGetItems(this, GetSource(), available);
        return available.Lines();
    }

    void EndEdit() override
    {
        const QStringList available = FEdit.isModified() ? GetAvailable() : QStringList();
        for (const QString& name : LinesOf(*this)) {
            if (!available.isEmpty() && IndexOfChoice(available, name) < 0)
                throw Exception(Localize("There is no column %s.", QuoteNameIfNeeded(name)));
        }
    }

private:
    TGetItemsEvent FGetItems;
    TNamesEdit& FEdit;
};

/// Knows whether the spin edit holds digits that it has not handed over.
template <class Spin>
class TNumberHelper : public TPropertyEditorHelper {
public:
    using TNumber = decltype(std::declval<Spin>().value());

    explicit TNumberHelper(const TEditorRow& row)
        : TPropertyEditorHelper(row, [this](TPropertyEditorHelper&) { ShowNumber(); }), FView(row.View),
          FSpin(*new Spin(&row.Panel))
    {
        row.FillWithEdit(FSpin);
        FSpin.setReadOnly(row.IsReadOnly());
        FSpin.setKeyboardTracking(false);
        FSpin.setRange(LimitOf(row.Descriptor, "Min", FSpin.minimum()),
                       LimitOf(row.Descriptor, "Max", FSpin.maximum()));
        FSpin.OnChange = {this, [this](QObject*) { Write(FSpin.value()); }};
        ConnectGuarded(FSpin.template findChild<QLineEdit*>(), &QLineEdit::textEdited, this,
                       [this] { SetTyping(true); });
        ConnectGuarded(&FSpin, &QAbstractSpinBox::editingFinished, this, [this] { SetTyping(false); });
    }

    bool HasPendingEdit() const override { return FTyping; }

    void EndEdit() override
    {
        if (FTyping)
            FSpin.interpretText();
        SetTyping(false);
    }

private:
    static TNumber LimitOf(const TProperty& descriptor, const QString& attribute, TNumber otherwise)
    {
        const std::optional<qint64> limit = TryStrToInt64(descriptor.GetValue(attribute));
        return limit && std::in_range<TNumber>(*limit) ? TNumber(*limit) : otherwise;
    }

    void ShowNumber()
    {
        FSpin.setValue(TNumber(GetOrdinal()));
        SetTyping(false);
    }

    void SetTyping(bool value)
    {
        if (std::exchange(FTyping, value) != value)
            FView.EnableButtons();
    }

    TVclHelper& FView;
    Spin& FSpin;
    bool FTyping = false;
};

} // namespace

bool TVclStringPropertyEditor::HandlesProperty(const TPropertyInfo& property, const TProperty& descriptor) const
{
    return TStringProperty::HandlesProperty(property) && !IsMultiLine(descriptor);
}

TPropertyEditorHelper& TVclStringPropertyEditor::AddEdit(const TEditorRow& row)
{
    auto* edit = new TZentEdit(&row.Panel);
    edit->setReadOnly(row.IsReadOnly());
    row.FillWithEdit(*edit);
    auto* helper =
        new TPropertyEditorHelper(row, [edit](TPropertyEditorHelper& value) { ShowText(*edit, value.GetText()); });
    edit->OnChange = {helper, [=](QObject*) { helper->WriteTyped(edit->text()); }};
    ConnectGuarded(edit, &QLineEdit::editingFinished, helper, [helper] { helper->ShowValue(); });
    return *helper;
}

bool TVclFileNamePropertyEditor::HandlesProperty(const TPropertyInfo& property, const TProperty&) const
{
    return TFileNameProperty::HandlesProperty(property);
}

void TVclFileNamePropertyEditor::Build(const TEditorRow& row) const
{
    const auto& descriptor = *CheckedCast<const TFileNameProperty>(&row.Descriptor);
    const std::shared_ptr<IOpenDialog> dialog = GetOpenDialog();
    dialog->SetDefaultExt(descriptor.DefaultExt);
    dialog->SetFilter(descriptor.Filter);
    dialog->SetInitialDir(descriptor.InitialDir);
    dialog->SetOptions(descriptor.Options);
    dialog->SetTitle(descriptor.Title);

    TPropertyEditorHelper& helper = AddEdit(row);
    const auto ask = [&helper, dialog] {
        dialog->SetFileName(helper.GetText());
        return dialog->Execute() ? TAnswer(dialog->GetFileName()) : std::nullopt;
    };
    row.AddSmallButton().OnClick = {&helper, [&helper, ask](QObject*) { helper.WriteAnswer(ask); }};
}

bool TVclDirectoryNamePropertyEditor::HandlesProperty(const TPropertyInfo& property, const TProperty&) const
{
    return TDirectoryNameProperty::HandlesProperty(property);
}

void TVclDirectoryNamePropertyEditor::Build(const TEditorRow& row) const
{
    const auto& descriptor = *CheckedCast<const TDirectoryNameProperty>(&row.Descriptor);
    TPropertyEditorHelper& helper = AddEdit(row);
    const auto ask = [&helper, title = descriptor.Title, initialDir = descriptor.InitialDir] {
        TFileDialog dialog(title, helper.GetText().isEmpty() ? initialDir : helper.GetText());
        dialog.setAttribute(Qt::WA_QuitOnClose, false);
        dialog.setFileMode(QFileDialog::Directory);
        dialog.setOption(QFileDialog::ShowDirsOnly);
        dialog.setSupportedSchemes({"file"});
        const bool chosen = RunModal(dialog) == QDialog::Accepted && !dialog.selectedFiles().isEmpty();
        return chosen ? TAnswer(dialog.selectedFiles().constFirst()) : std::nullopt;
    };
    row.AddSmallButton().OnClick = {&helper, [&helper, ask](QObject*) { helper.WriteAnswer(ask); }};
}

bool TVclMemoPropertyEditor::HandlesProperty(const TPropertyInfo& property, const TProperty& descriptor) const
{
    return IsStringList(property) || (TStringProperty::HandlesProperty(property) && IsMultiLine(descriptor));
}

void TVclMemoPropertyEditor::Build(const TEditorRow& row) const
{
    if (!row.Descriptor.GetValue("Syntax").isEmpty())
        return BindMemo<TZentSynMemo>(row, CreateSyntaxMemo(row), &TZentSynMemo::SelectAll);
    auto* memo = new TZentMemo(&row.Panel);
    memo->setReadOnly(row.IsReadOnly());
    BindMemo<TZentMemo>(row, *memo, &TZentMemo::selectAll);
}

bool TVclFieldListPropertyEditor::HandlesProperty(const TPropertyInfo&, const TProperty& descriptor) const
{
    return dynamic_cast<const TFieldListProperty*>(&descriptor) != nullptr;
}

void TVclFieldListPropertyEditor::Build(const TEditorRow& row) const
{
    auto* edit = new TNamesEdit(&row.Panel);
    edit->setReadOnly(row.IsReadOnly());
    row.FillWithEdit(*edit);
    auto* helper = new TNamesHelper(row, *edit);
    edit->OnChange = {helper, [=](QObject*) {
                          TStringList names(ReadNames(edit->text()));
                          helper->WriteTyped(QVariant::fromValue<QObject*>(&names));
                      }};

    const auto choose = [helper, label = row.Descriptor.GetValue("Label")](QObject*) {
        TStringList chosen;
        helper->WriteAnswer([&]() -> TAnswer {
            const std::optional<QStringList> names = AskForNames(LinesOf(*helper), helper->GetAvailable(), label);
            if (!names)
                return std::nullopt;
            chosen.SetLines(*names);
            return QVariant::fromValue<QObject*>(&chosen);
        });
    };
    row.AddSmallButton().OnClick = {helper, choose};
    if (!row.IsReadOnly())
        edit->OnChoose = {helper, choose};
}

bool TVclIntegerPropertyEditor::HandlesProperty(const TPropertyInfo& property, const TProperty&) const
{
    return property.Kind() == TTypeKind::Integer || property.Kind() == TTypeKind::Int64;
}

void TVclIntegerPropertyEditor::Build(const TEditorRow& row) const
{
    if (row.Property.Kind() == TTypeKind::Integer)
        new TNumberHelper<TZentSpinEdit>(row);
    else
        new TNumberHelper<TZentInt64Edit>(row);
}
