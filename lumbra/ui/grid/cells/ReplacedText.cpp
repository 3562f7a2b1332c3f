#include "lumbra/ui/grid/cells/ReplacedText.h"

#include "lumbra/ui/controls/MemoText.h"
#include "lumbra/ui/forms/MessageDlg.h"
#include "platform/data/FieldClasses.h"
#include "platform/rtl/Localize.h"

#include <QInputMethodEvent>
#include <QKeyEvent>
#include <QLineEdit>
#include <QRegularExpression>

namespace {

/// Of the texts that he has replaced in a column.
constexpr int EnoughToKnow = 2;

/// As "+2 cables", "- cover", "-> quote" or "(3 torn)". Telephone numbers begin alike.
bool IsAddition(const QString& typed)
{
    static const QRegularExpression beginning("^(\\+ *(\\d{1,3} +)?|[->]+ *|\\((\\d{1,3} +)?)\\p{L}");
    return typed.contains(beginning);
}

/// As "spine glued" or "Call before 18:00". Names end with a capital word.
bool IsPhrase(const QString& text)
{
    static const QRegularExpression phrase("^(\\d+ )?\\p{Ll}\\S* |^\\p{L}.* (\\p{Ll}|\\S+ \\d)\\S*$");
    return text.contains(phrase);
}

/// In other programs a double click sets the cursor into the word, and leaves it there. But "in progress" may be a
/// state like the others, and a mended text begins as before.
bool MayContinueWord(const QString& former, const QString& typed, const QStringList& texts)
{
    return !former.contains(u' ') && former.front().isLetter() && IsPhrase(typed) &&
           former.front().toLower() != typed.front().toLower() && std::ranges::none_of(texts, IsPhrase);
}

/// What is typed on a long note is added to it, and who has seen that, or was asked about it, types on a short one in
/// the same way.
bool HoldNotes(const QStringList& texts)
{
    // Of names, goods and places hardly one in a hundred looks like a remark.
    constexpr int MostTextsForRemark = 10;
    return std::ranges::any_of(texts, IsNote) ||
           MostTextsForRemark * std::ranges::count_if(texts, IsRemark) >= std::max<qsizetype>(texts.size(), 1);
}

} // namespace

void TReplacedText::Watch(const QLineEdit& editor, const QEvent& event, bool isOpen)
{
    // Some input methods send an empty one when they begin.
    const auto hasText = [](const QInputMethodEvent& word) {
        return !word.preeditString().isEmpty() || !word.commitString().isEmpty();
    };
    const bool isWord = event.type() == QEvent::InputMethod && hasText(static_cast<const QInputMethodEvent&>(event));
    // Its menu can paste too, and no key tells.
    const bool isMenu = event.type() == QEvent::ContextMenu;
    if (editor.text().isEmpty() || editor.selectedText() != editor.text() ||
        (event.type() != QEvent::KeyPress && !isWord && !isMenu))
        return;
    const auto* key = isWord || isMenu ? nullptr : static_cast<const QKeyEvent*>(&event);
    FWasOpen = isOpen;
    if (!key || key->matches(QKeySequence::Paste) || (!key->text().isEmpty() && key->text().front().isPrint()))
        FWay = TWay::TypedOver;
    // In other programs it takes only the last character away, and the next one takes its place.
    else if (key->key() == Qt::Key_Backspace || key->key() == Qt::Key_Delete)
        FWay = TWay::Emptied;
}

TReplacedText::TAnswer TReplacedText::Ask(const TField& field, const QString& former, const QString& typed,
                                          const std::function<QStringList()>& getTexts, TDoubt doubt)
{
    const TWay way = std::exchange(FWay, TWay::Changed);
    if (way == TWay::Emptied && typed.size() < former.size() && (FWasOpen || !typed.isEmpty()))
        return AskAboutReplacing(FWasOpen ? THabit::EmptiesOpenCell : THabit::EmptiesClosedCell, former, typed);
    if (way == TWay::Added && typed.startsWith(former))
        return AskAboutLonger(field, former, typed);
    if (way != TWay::TypedOver || former.isEmpty() || typed.isEmpty() || typed.contains(former, Qt::CaseInsensitive))
        return {typed};
    if (TextFieldTypes.Contains(field.GetDataType()) &&
        FSaid.value({field.GetFieldName(), way}).Replaced < EnoughToKnow) {
        if (IsRemark(former) || IsAddition(typed))
            return AskAboutNote(field, way, former, typed);
        int& replaced = FReplaced[field.GetFieldName()];
        const auto mayBeAdded = [&] {
            const QStringList texts = getTexts();
            return HoldNotes(texts) || (FWasOpen && MayContinueWord(former, typed, texts));
        };
        // One word may be a state, but hardly where several are to follow it.
        const bool isRemark = IsShortRemark(former, field.GetFieldName()) || IsShortRemark(typed, field.GetFieldName());
        if (replaced <= EnoughToKnow && (isRemark || mayBeAdded())) {
            const TAnswer answer = AskAboutNote(field, way, former, typed);
            if (answer.IsFinal)
                replaced = answer.Text == typed ? replaced + 1 : 0;
            return answer;
        }
    }
    // In other programs a double click marks only one word, or sets the cursor behind the last digit.
    const bool mayMeanPart = FWasOpen && typed.size() < former.size();
    if (mayMeanPart)
        return AskAboutReplacing(THabit::ReplacesMarked, former, typed);
    // A word hardly takes the place of a telephone number or an address, as "or 07700 900555" doesn't.
    if (FWasOpen && former.front().isDigit() && typed.front().isLetter())
        return AskAboutReplacing(THabit::ReplacesNumber, former, typed);
    // A value that begins as before is mended.
    if (doubt == TDoubt::None || typed.front() == former.front())
        return {typed};
    return AskAboutReplacing(doubt == TDoubt::IsFound ? THabit::ReplacesFound : THabit::ReplacesElsewhere, former,
                             typed);
}

/// What is typed on a selected long text has gone behind it, and may have been meant to replace it.
TReplacedText::TAnswer TReplacedText::AskAboutLonger(const TField& field, const QString& former, const QString& typed)
{
    const QString added = typed.sliced(former.size()).trimmed();
    const TSaid said = FSaid.value({field.GetFieldName(), TWay::Added});
    if (added.isEmpty() || said.Adds || FAdded.contains(field.GetFieldName()))
        return {typed};
    const TAnswer answer =
        said.Replaced >= EnoughToKnow ? TAnswer{added} : AskAboutNote(field, TWay::Added, former, added);
    if (!answer.IsFinal || answer.Text == added || IsAddress(former))
        return answer;
    FAdded.insert(field.GetFieldName());
    return {typed};
}

TReplacedText::TAnswer TReplacedText::AskAboutReplacing(THabit habit, const QString& former, const QString& typed)
{
    if (FHabits.contains(habit))
        return {typed};
    const QString question =
        typed.isEmpty() ? Localize("Remove \"%s\"?", former) : Localize("Replace \"%s\" by \"%s\"?", former, typed);
    if (CreateMessageDialog(question, mtConfirmation, mbYes | mbNo, mbNone)->ShowModal() != mrYes)
        return {former, false};
    FHabits.insert(habit);
    return {typed};
}

TModalResult AskWhetherToAdd(const QString& former, const QString& typed)
{
    constexpr qsizetype Shown = 60;
    const QString question = Localize("Should \"%s\" be added to \"%s\"?", typed.left(Shown), former) + "\n\n" +
                             Localize("\"No\" replaces the text that was there.");
    return CreateMessageDialog(question, mtConfirmation, mbYes | mbNo | mbCancel, mbNone)->ShowModal();
}

QString WithAddition(const QString& former, const QString& typed)
{
    return former + (former.back().isPunct() ? " " : ", ") + typed;
}

TReplacedText::TAnswer TReplacedText::AskAboutNote(const TField& field, TWay way, const QString& former,
                                                   const QString& typed)
{
    const TModalResult answer = AskWhetherToAdd(former, typed);
    TSaid& said = FSaid[{field.GetFieldName(), way}];
    if (answer != mrCancel)
        said = {answer == mrYes, answer == mrYes ? 0 : said.Replaced + 1};
    if (answer == mrYes)
        return {WithAddition(former, typed)};
    if (answer == mrNo)
        return {typed};
    // It is asked again.
    FWay = TWay::TypedOver;
    return {typed, false};
}
