#include "lumbra/ui/controls/MemoText.h"

#include <QPlainTextEdit>
#include <QRegularExpression>
#include <QTextBlock>

#include <vector>

namespace {

/// Where an unusual break stood in the loaded text. As a format it moves with the break, and undo brings it back.
constexpr int OffsetProperty = QTextFormat::UserProperty;

QStringView UsualBreakOf(const QString& text)
{
    for (const QStringView lineBreak : {QStringView(u"\r\n"), QStringView(u"\n"), QStringView(u"\r")}) {
        if (text.contains(lineBreak))
            return lineBreak;
    }
    return u"\n";
}

/// Empty where no break begins.
QStringView BreakAt(QStringView text, qsizetype offset)
{
    switch (text[offset].unicode()) {
    case u'\r': return text.sliced(offset, text.sliced(offset).startsWith(u"\r\n") ? 2 : 1);
    case u'\n':
    case QChar::LineSeparator:
    case QChar::ParagraphSeparator:
    case 0xFDD0:
    case 0xFDD1: return text.sliced(offset, 1);
    default: return {};
    }
}

QStringView LastBreaks(QStringView text)
{
    qsizetype start = text.size();
    while (start > 0 && !BreakAt(text, start - 1).isEmpty())
        --start;
    return text.sliced(start);
}

struct TUnusualBreak {
    /// In the document, of the line behind the break.
    int Position;
    qsizetype Offset;
};

void Mark(QTextDocument& document, const std::vector<TUnusualBreak>& breaks)
{
    document.setUndoRedoEnabled(false);
    QTextCursor cursor(&document);
    cursor.beginEditBlock();
    for (const TUnusualBreak& each : breaks) {
        QTextCharFormat format;
        format.setProperty(OffsetProperty, int(each.Offset));
        cursor.setPosition(each.Position);
        cursor.setBlockCharFormat(format);
    }
    cursor.endEditBlock();
    document.setUndoRedoEnabled(true);
}

} // namespace

void LoadMemoText(QPlainTextEdit& edit, const QString& text)
{
    const QStringView usual = UsualBreakOf(text);
    std::vector<TUnusualBreak> unusual;
    QString shown;
    shown.reserve(text.size());
    for (qsizetype offset = 0; offset < text.size();) {
        const QStringView lineBreak = BreakAt(text, offset);
        shown += lineBreak.isEmpty() ? text[offset] : QChar(u'\n');
        if (!lineBreak.isEmpty() && lineBreak != usual)
            unusual.push_back({int(shown.size()), offset});
        offset += std::max<qsizetype>(lineBreak.size(), 1);
    }
    // A new text gets the format at the caret, which may be a mark of the former text.
    edit.moveCursor(QTextCursor::Start);
    edit.setCurrentCharFormat({});
    edit.setPlainText(shown);
    if (!unusual.empty())
        Mark(*edit.document(), unusual);
}

QString EditedMemoText(const QTextDocument& document, const QString& loaded)
{
    const QString usual = UsualBreakOf(loaded).toString();
    // Shift+Enter types a line separator.
    const auto textOf = [&](const QTextBlock& line) { return line.text().replace(QChar::LineSeparator, usual); };
    QString text = textOf(document.begin());
    int lastOffset = -1;
    for (QTextBlock line = document.begin().next(); line.isValid(); line = line.next()) {
        // What is typed behind a marked break inherits its mark, so only the first break with a mark counts.
        const QVariant offset = line.charFormat().property(OffsetProperty);
        if (offset.isValid() && offset.toInt() > lastOffset) {
            lastOffset = offset.toInt();
            text += BreakAt(loaded, lastOffset);
        } else {
            text += usual;
        }
        text += textOf(line);
    }
    return text;
}

QString WithoutTypedEnd(const QString& text, const QString& former)
{
    if (!former.isEmpty() && text == former + u' ')
        return former;
    const QStringView end = LastBreaks(text);
    const QStringView formerEnd = LastBreaks(former);
    if (formerEnd.startsWith(end))
        return text;
    return text.chopped(end.size()) + (end.startsWith(formerEnd) ? formerEnd.toString() : QString());
}

bool IsNote(const QString& text)
{
    constexpr int LongestName = 60;
    // Behind a long link, another one would stand unseen, and neither would work.
    static const QRegularExpression link("^[!-~]+$");
    return (text.size() > LongestName && !link.match(text).hasMatch()) || text.trimmed().contains(u'\n');
}

bool IsRemark(const QString& text)
{
    static const QRegularExpression digit("\\d");
    static const QRegularExpression smallWord("(^|\\s)\\p{Ll}");
    static const QRegularExpression nextClause("[,.!?:] +\\p{Ll}");
    const int mostInNames = !text.isEmpty() && text.front().isLower() ? 1 : 2;
    const bool isPhrase = text.count(smallWord) > mostInNames || text.contains(nextClause);
    return IsNote(text) || (text.count(u' ') > 1 && (text.contains(u';') || (isPhrase && !text.contains(digit))));
}

bool IsShortRemark(const QString& text, const QString& column)
{
    // Neither "notebook" nor "memory" nor "observer". In databases accents are often left out.
    static const QRegularExpression name(
        "(notes?|notas|notate?r?|comments?|memo|(?<!\\p{L})obs)(?!\\p{L})|notiz|notlar|remark|remarque|commenta?ir|"
        "commenti|coment[aá]r|komment|observa|osserva|anota[cç]|bemerk|bem(æ|ae)rk|anmerk|anm[aä]rk|anteckn|opmerk|"
        "merknad|hinweis|vermerk|athugasemd|huom|märkus|piez[iī]m|pastab|uwag|pozn[aá]m|megjegyz|napomen|bilje[sš]k|"
        "opomb|sh[eë]nim|a[cç][iı]klama|catatan|ghi.?ch[uú]|примеч|приміт|забележ|σημε[ιί]|παρατ[ηή]ρ|הער|ملاحظ|"
        "หมายเหตุ|備考|备注|비고",
        QRegularExpression::CaseInsensitiveOption);
    return text.trimmed().contains(u' ') && column.contains(name);
}

bool IsAddress(const QString& text)
{
    static const QRegularExpression digit("\\d");
    static const QRegularExpression capital("\\p{Lu}");
    static const QRegularExpression separator("[,;\n]");
    const auto isName = [](const QString& part) {
        constexpr qsizetype MostWords = 7;
        constexpr qsizetype MostSmallWords = 2;
        const QStringList words = part.split(u' ', Qt::SkipEmptyParts);
        const auto small = std::ranges::count_if(words, [](const QString& word) { return word.front().isLower(); });
        return words.isEmpty() || (words.size() <= MostWords && small <= MostSmallWords && small < words.size() &&
                                   !words.back().endsWith(u'.'));
    };
    return text.contains(digit) && text.contains(capital) && std::ranges::all_of(text.split(separator), isName);
}

bool IsOfOtherKind(const QString& former, const QString& typed)
{
    enum class TKind { Any, Name, Number, LongNumber, MailAddress };
    const auto kindOf = [](const QString& text) {
        constexpr qsizetype LongestCode = 2;
        constexpr qsizetype FewestDigitsOfTelephone = 6;
        const bool hasLetters = std::ranges::any_of(text, [](QChar character) { return character.isLetter(); });
        const auto digits = std::ranges::count_if(text, [](QChar character) { return character.isDigit(); });
        if (text.size() <= LongestCode || (!hasLetters && digits == 0))
            return TKind::Any;
        if (text.contains(u'@'))
            return TKind::MailAddress;
        if (digits == 0)
            return TKind::Name;
        return hasLetters ? TKind::Any : digits < FewestDigitsOfTelephone ? TKind::Number : TKind::LongNumber;
    };
    const TKind formerKind = kindOf(former);
    const TKind kind = kindOf(typed);
    return formerKind != TKind::Any && kind != TKind::Any && kind != formerKind;
}

bool JoinsValues(const QString& former, const QString& text, bool isNumber)
{
    const qsizetype added = text.size() - former.size();
    if (former.isEmpty() || added <= 0)
        return false;
    const qsizetype at = text.endsWith(former) ? 0 : std::ranges::mismatch(former, text).in1 - former.begin();
    if (text.sliced(at + added) != former.sliced(at))
        return false;
    // A letter or a digit, and the small letters that go on with a word, only mend a text.
    const auto beginsValue = [&](qsizetype place) {
        return place > 0 && place < text.size() && text[place - 1].isLetterOrNumber() &&
               (text[place].isUpper() || text[place].isDigit());
    };
    return (isNumber && text[at].isDigit()) || (added > 1 && (beginsValue(at) || beginsValue(at + added)));
}

bool ContinuesText(const QString& text, const QString& typed)
{
    return typed.size() == 1 && QStringView(u" ,;.:/!?&)").contains(typed) && !text.startsWith(typed);
}

bool GoesBehindWord(QChar before, const QString& marked, const QString& typed)
{
    return before.isSpace() && !marked.isEmpty() && !marked.contains(u' ') && typed.size() == 1 &&
           QStringView(u" ,;.!?)\r\n").contains(typed);
}

bool NeedsBlankBetween(const QString& text, const QString& typed)
{
    // Chinese and Japanese texts have none.
    constexpr QChar FirstIdeograph = u'\u2E80';
    return !text.isEmpty() && !text.back().isSpace() && text.back() < FirstIdeograph && !typed.isEmpty() &&
           typed.front().isLetterOrNumber();
}
