#include "lumbra/ui/editor/commands/CaseChange.h"

#include "lumbra/ui/editor/commands/Blocks.h"
#include "lumbra/ui/editor/text/Characters.h"

void TCaseChange::ChangeWord() const
{
    constexpr int mostStepsBack = 2;
    const TWordFinder words = FEditor.GetWords();
    TBufferCoord position = Caret();
    for (int step = 0; step < mostStepsBack && words.WordAt(position).isEmpty(); ++step)
        position = words.PrevWordPosEx(position);
    Change({words.WordAround(position)});
}

void TCaseChange::ChangeBlock() const
{
    const TBufferCoord caret = Caret();
    if (FEditor.GetSelAvail()) {
        Change(SpansOf(FEditor, FEditor.GetSelection()));
    } else if (caret.Char <= FLines.Length(caret.Line)) {
        const TLineSpan letter{caret.Line, caret.Char, NextCharacter(FLines.Line(caret.Line), caret.Char - 1) + 1};
        Change({letter});
        PlaceCaret(letter.End());
    } else if (caret.Line < FLines.Count()) {
        PlaceCaret({1, caret.Line + 1});
    }
}

void TCaseChange::Change(const std::vector<TLineSpan>& spans) const
{
    std::vector<TSpanReplacement> changes;
    for (const TLineSpan& span : spans) {
        const QStringView old = FLines.View(span);
        QString text;
        for (int i = 0; i < old.size(); i = NextCharacter(old, i))
            text += QChar::fromUcs4(Changed(CodePointAt(old, i), i));
        if (text != old)
            changes.push_back({span, text});
    }
    const TCaretState state = FEditor.GetCaretState();
    FEditor.GetDocument().KeepStepApart();
    FEditor.GetDocument().ReplaceSpans(changes, crInsert);
    FEditor.SetCaretState(state);
}

char32_t TCaseChange::Changed(char32_t letter, int index) const
{
    const bool toUpper = FCase == TCaseConversion::Upper || (FCase == TCaseConversion::Title && index == 0) ||
                         (FCase == TCaseConversion::Toggled && !QChar::isUpper(letter));
    return toUpper ? QChar::toUpper(letter) : QChar::toLower(letter);
}
