#include "lumbra/ui/editor/text/Lines.h"

#include "lumbra/ui/editor/text/Characters.h"

namespace {

bool IsPlainText(QStringView text)
{
    // Without an early exit, so that the compiler can look at many characters at once.
    char16_t unusual = 0;
    for (const QChar c : text)
        unusual |= (c.unicode() & 0xFF80) | (c.unicode() == u'\t');
    return unusual == 0;
}

TTextLine MakeLine(QString text, TLineBreak lineBreak)
{
    const bool plain = IsPlainText(text);
    return {std::move(text), lineBreak, plain};
}

/// Several times as fast as `QStringView::count`, which looks at one character at a time.
qsizetype CountLineFeeds(QStringView text)
{
    qsizetype count = 0;
    for (qsizetype at = text.indexOf(u'\n'); at >= 0; at = text.indexOf(u'\n', at + 1))
        ++count;
    return count;
}

/// The lines from index `from` up to, but not including, `to`.
template <typename Lines>
QString Join(const Lines& lines, int from, int to)
{
    qsizetype length = 0;
    for (int i = from; i < to; ++i)
        length += lines[i].Text.size() + LineBreakText(lines[i].Break).size();
    QString text;
    text.reserve(length);
    for (int i = from; i < to; ++i)
        text.append(QStringView(lines[i].Text)).append(LineBreakText(lines[i].Break));
    return text;
}

} // namespace

QStringView LineBreakText(TLineBreak lineBreak)
{
    static constexpr QStringView texts[] = {u"", u"\n", u"\r\n", u"\r"};
    return texts[int(lineBreak)];
}

TTextFragment ToFragment(QStringView text, std::optional<TLineBreak> uniformBreak)
{
    const auto next = [&](QChar c, qsizetype from) {
        const qsizetype found = text.indexOf(c, from);
        return found < 0 ? text.size() : found;
    };
    TTextFragment lines;
    lines.reserve(CountLineFeeds(text) + 1);
    qsizetype start = 0;
    qsizetype lf = -1;
    qsizetype cr = -1;
    while (true) {
        lf = lf < start ? next(u'\n', start) : lf;
        cr = cr < start ? next(u'\r', start) : cr;
        const qsizetype end = std::min(lf, cr);
        if (end == text.size())
            break;
        const bool crLf = lf == cr + 1 && lf < text.size();
        const TLineBreak found = crLf ? TLineBreak::CrLf : end == lf ? TLineBreak::Lf : TLineBreak::Cr;
        lines.push_back(MakeLine(text.sliced(start, end - start).toString(), uniformBreak.value_or(found)));
        start = end + LineBreakText(found).size();
    }
    lines.push_back(MakeLine(text.sliced(start).toString(), TLineBreak::None));
    return lines;
}

QString FragmentText(const TTextFragment& fragment)
{
    return Join(fragment, 0, int(fragment.size()));
}

TBufferCoord EndOfFragment(TBufferCoord start, const TTextFragment& fragment)
{
    const int breaks = int(fragment.size()) - 1;
    return {(breaks == 0 ? start.Char : 1) + int(fragment.back().Text.size()), start.Line + breaks};
}

TSynEditStringList::TSynEditStringList()
    : FLines(TTextFragment(1)), FOffsets([this](int line) { return LengthWithBreak(line); })
{}

const QString& TSynEditStringList::Line(int line) const
{
    static const QString outside;
    return line >= 1 && line <= Count() ? FLines[line - 1].Text : outside;
}

TBufferCoord TSynEditStringList::Clamp(TBufferCoord position) const
{
    const int line = std::clamp(position.Line, 1, Count());
    return {CharacterStart(Line(line), std::clamp(position.Char, 1, Length(line) + 1) - 1) + 1, line};
}

TLineBreak TSynEditStringList::NewBreakAt(int line) const
{
    return Count() == 1 ? TLineBreak::Lf : FLines[std::clamp(line, 1, Count() - 1) - 1].Break;
}

QString TSynEditStringList::GetText() const
{
    if (FJoined.Untouched && !FJoined.Text.isDetached()) {
        if (FSpare.Text.isDetached())
            std::swap(FJoined, FSpare);
        else
            FSpare = FJoined;
    }
    BringUpToDate(FJoined);
    return FJoined.Text;
}

void TSynEditStringList::TJoinedText::Outdate(TUntouchedLines byEdit)
{
    const TUntouchedLines before = Untouched.value_or(byEdit);
    Untouched = {std::min(before.AtTop, byEdit.AtTop), std::min(before.AtBottom, byEdit.AtBottom)};
}

void TSynEditStringList::BringUpToDate(TJoinedText& joined) const
{
    if (!joined.Untouched)
        return;
    const QString middle = Join(FLines, joined.Untouched->AtTop, Count() - joined.Untouched->AtBottom);
    const qint64 head = FOffsets.Above(joined.Untouched->AtTop + 1);
    const qint64 tail = FLength - head - middle.size();
    joined.Text.replace(head, joined.Text.size() - head - tail, middle);
    joined.Untouched.reset();
}

void TSynEditStringList::SetText(const QString& text)
{
    FLines = TGapVector(ToFragment(text));
    FOffsets.ForgetFrom(1);
    FLength = text.size();
    FJoined = {text};
    FSpare = {};
}

qint64 TSynEditStringList::LengthWithBreak(int line) const
{
    return Length(line) + LineBreakText(FLines[line - 1].Break).size();
}

qint64 TSynEditStringList::LengthOfLines(int first, int last) const
{
    qint64 length = 0;
    for (int line = first; line <= last; ++line)
        length += LengthWithBreak(line);
    return length;
}

qint64 TSynEditStringList::IndexOf(TBufferCoord position) const
{
    position = Clamp(position);
    return FOffsets.Above(position.Line) + position.Char - 1;
}

TBufferCoord TSynEditStringList::PositionOf(qint64 index) const
{
    const int line = FOffsets.LineAt(index, Count());
    const qint64 offset = std::max<qint64>(index - FOffsets.Above(line), 0);
    if (offset > LengthWithBreak(line))
        return {1, Count() + 1};
    return Clamp({int(offset) + 1, line});
}

TTextFragment TSynEditStringList::Copy(TBufferCoord begin, TBufferCoord end) const
{
    const auto part = [this](TLineSpan span, TLineBreak lineBreak) {
        return MakeLine(View(span).toString(), lineBreak);
    };
    if (begin.Line == end.Line)
        return {part({begin.Line, begin.Char, end.Char}, TLineBreak::None)};

    TTextFragment fragment;
    fragment.reserve(end.Line - begin.Line + 1);
    fragment.push_back(part({begin.Line, begin.Char, Length(begin.Line) + 1}, FLines[begin.Line - 1].Break));
    for (int line = begin.Line + 1; line < end.Line; ++line)
        fragment.push_back(FLines[line - 1]);
    fragment.push_back(part({end.Line, 1, end.Char}, TLineBreak::None));
    return fragment;
}

void TSynEditStringList::Replace(TBufferCoord begin, TBufferCoord end, const TTextFragment& fragment)
{
    for (TJoinedText* joined : {&FJoined, &FSpare})
        joined->Outdate({begin.Line - 1, Count() - end.Line});
    FOffsets.ForgetFrom(begin.Line);
    const qint64 oldLength = LengthOfLines(begin.Line, end.Line);
    ReplaceInLines(begin, end, fragment);
    FLength += LengthOfLines(begin.Line, EndOfFragment(begin, fragment).Line) - oldLength;
}

void TSynEditStringList::ReplaceInLines(TBufferCoord begin, TBufferCoord end, const TTextFragment& fragment)
{
    TTextLine& first = FLines[begin.Line - 1];
    if (begin.Line == end.Line && fragment.size() == 1) {
        first.Text.replace(begin.Char - 1, end.Char - begin.Char, fragment.front().Text);
        first.Plain = fragment.front().Plain && (first.Plain || IsPlainText(first.Text));
        return;
    }
    const TTextLine& last = FLines[end.Line - 1];
    TTextFragment lines = fragment;
    lines.front() = MakeLine(first.Text.left(begin.Char - 1) + lines.front().Text, lines.front().Break);
    lines.back() = MakeLine(lines.back().Text + last.Text.mid(end.Char - 1), last.Break);
    FLines.Replace(begin.Line - 1, end.Line - begin.Line + 1, std::move(lines));
}
