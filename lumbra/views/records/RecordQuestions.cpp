#include "lumbra/views/records/RecordQuestions.h"

#include "lumbra/ui/controls/MemoText.h"
#include "lumbra/ui/forms/MessageDlg.h"
#include "lumbra/ui/grid/cells/ReplacedText.h"
#include "lumbra/views/records/DBEditors.h"
#include "lumbra/views/records/EntryHabits.h"
#include "platform/data/FieldClasses.h"
#include "platform/rtl/Localize.h"

#include <QLineEdit>
#include <QPlainTextEdit>

/// Of a text, in a question.
static constexpr qsizetype LongestShown = 60;

void TRecordQuestions::Typing(QWidget& field)
{
    const auto* memo = qobject_cast<const QPlainTextEdit*>(&field);
    const auto* line = qobject_cast<const QLineEdit*>(&field);
    const bool replaces = memo ? memo->textCursor().hasSelection() : line && line->hasSelectedText();
    const auto* editor = qobject_cast<const TZentDBEditor*>(field.parentWidget());
    const bool isClicked = FHabits.Type(field);
    // Whoever has deleted some of it knows where the cursor stands.
    if (!editor || editor->HasTypedText())
        return;
    if (replaces)
        FTypedOver.insert(&field);
    else if (isClicked)
        FClickedInto.insert(&field);
}

bool TRecordQuestions::Ask()
{
    return ConfirmAddition() && ConfirmField() && ConfirmLostRemark() && ConfirmReplacements();
}

/// Behind a record in which he has typed several values, somebody may go on with the last of them, as with remarks, and
/// not with the first. Who types a whole card is not asked, nor who fills in that field from record to record.
bool TRecordQuestions::ConfirmField()
{
    QList<TZentDBEditor*> typed = FFields.findChildren<TZentDBEditor*>();
    typed.removeIf([](const TZentDBEditor* editor) { return !editor->HasTypedText() || !editor->GetField(); });
    if (typed.size() != 1 || qobject_cast<const TZentDBCheckBox*>(typed.first()))
        return true;
    const TField& field = *typed.first()->GetField();
    QWidget* other = FHabits.GetFieldInDoubt(*typed.first()->focusProxy());
    const auto* otherEditor = other ? qobject_cast<const TZentDBEditor*>(other->parentWidget()) : nullptr;
    constexpr int EnoughToKnow = 2;
    int& typedAlone = FTypedAlone[field.GetFieldName()];
    const TField* otherField = otherEditor ? otherEditor->GetField() : nullptr;
    if (!otherField || (typedAlone >= EnoughToKnow && !FHabits.HasPassedHome()) ||
        FAnswers.FirstFields.contains({field.GetFieldName(), otherField->GetFieldName()})) {
        ++typedAlone;
        return true;
    }
    const QString question =
        Localize("Store \"%s\" in \"%s\"?", typed.first()->GetText().left(LongestShown), field.GetDisplayName()) +
        "\n\n" +
        Localize("\"No\" takes it back and leads to \"%s\", where you have typed last in the record before.",
                 otherField->GetDisplayName());
    // "No" is said of one round of remarks, and not of all work. Esc says nothing.
    const TModalResult answer =
        CreateMessageDialog(question, mtConfirmation, mbYes | mbNo | mbCancel, mbNone)->ShowModal();
    if (answer == mrYes)
        FAnswers.FirstFields.insert({field.GetFieldName(), otherField->GetFieldName()});
    if (answer == mrNo) {
        typed.first()->DropTypedText();
        ArriveAt(*other);
        FHabits.GoOnIn(*other);
    }
    return answer == mrYes;
}

/// Whoever has added a letter to one name may type the whole of the next.
bool TRecordQuestions::ConfirmAddition()
{
    for (TZentDBRichEdit* editor : FFields.findChildren<TZentDBRichEdit*>()) {
        const TField* field = editor->GetField();
        const QString added = editor->GetAddedWord();
        if (added.isEmpty() || !field || FAnswers.AddedFields.contains(field->GetFieldName()))
            continue;
        const TModalResult answer = AskWhetherToAdd(editor->GetFormerText().left(LongestShown), added);
        if (answer == mrCancel)
            return false;
        if (answer == mrYes) {
            FAnswers.AddedFields.insert(field->GetFieldName());
        } else {
            FAnswers.ReplacedFields.insert(field->GetFieldName());
            editor->ReplaceText(added);
            FHabits.ReplaceText();
        }
    }
    return true;
}

/// As in the grid. What is typed goes behind remarks, but one word is selected, as it may be a state, and so are names
/// and numbers. A phrase that begins with a small letter goes on with them, as "or 07700 900555" does.
bool TRecordQuestions::ConfirmLostRemark()
{
    for (TZentDBRichEdit* editor : FFields.findChildren<TZentDBRichEdit*>()) {
        const QString former = editor->GetFormerText();
        const QString text = editor->GetText();
        const QString name = editor->GetField() ? editor->GetField()->GetFieldName() : QString();
        if (!editor->HasTypedText() || !FTypedOver.contains(editor->focusProxy()) || former.isEmpty() ||
            text.contains(former, Qt::CaseInsensitive) || FAnswers.ReplacedFields.contains(name))
            continue;
        const bool isRemark = !former.contains(u' ') && IsShortRemark(text, name);
        // But some write all in small letters, and a whole card too.
        const bool goesOn = text.contains(u' ') && text.front().isLower() && !former.front().isLower() &&
                            text.front() != former.front().toLower() && FTypedOver.size() == 1;
        if (!isRemark && !goesOn)
            continue;
        const TModalResult answer = AskWhetherToAdd(former.left(LongestShown), text);
        if (answer == mrCancel)
            return false;
        if (answer == mrYes) {
            editor->ReplaceText(WithAddition(former, text));
        } else {
            FAnswers.ReplacedFields.insert(name);
            // That is the next question, and has been answered.
            if (IsOfOtherKind(former, text))
                FAnswers.MixedFields.insert(name);
        }
    }
    return true;
}

/// Whoever types without looking believes to be in another field, or a whole card is shifted by one. And whoever is
/// used to selected values has only clicked into one.
bool TRecordQuestions::ConfirmReplacements()
{
    for (TZentDBEditor* editor : FFields.findChildren<TZentDBEditor*>()) {
        const TField* field = editor->GetField();
        const QString former = editor->GetFormerText();
        if (!editor->HasTypedText() || !field)
            continue;
        const bool isJoined =
            FClickedInto.contains(editor->focusProxy()) && JoinsValues(former, editor->GetText(), field->IsNumber());
        const bool isMixed = TextFieldTypes.Contains(field->GetDataType()) && IsOfOtherKind(former, editor->GetText());
        QSet<QString>& known = isJoined ? FAnswers.JoinedFields : FAnswers.MixedFields;
        if ((!isJoined && !isMixed) || known.contains(field->GetFieldName()))
            continue;
        const QString question = Localize("Replace \"%s\" by \"%s\" in \"%s\"?", former.left(LongestShown),
                                          editor->GetText().left(LongestShown), field->GetDisplayName());
        if (CreateMessageDialog(question, mtConfirmation, mbYes | mbNo, mbNone)->ShowModal() != mrYes) {
            editor->DropTypedText();
            ArriveAt(*editor->focusProxy());
            return false;
        }
        known.insert(field->GetFieldName());
    }
    return true;
}
