#pragma once

#include "lumbra/ui/editor/text/Coords.h"
#include "lumbra/ui/editor/text/GapVector.h"
#include "lumbra/ui/editor/text/RunningTotals.h"

#include <QString>

#include <optional>
#include <vector>

enum class TLineBreak : quint8 { None, Lf, CrLf, Cr };

QStringView LineBreakText(TLineBreak lineBreak);

struct TTextLine {
    QString Text;
    TLineBreak Break = TLineBreak::None;
    /// Only ASCII and no tabs: a column is a character, and nothing has to be measured.
    bool Plain = true;
};

/// A piece of text: at least one line, and all but the last have a break. It is never kept as one
/// string, in which a CR and an LF that happen to meet would become a single break.
using TTextFragment = std::vector<TTextLine>;

/// Cuts at CR LF, LF and CR. Every line keeps its break, unless `uniformBreak` is given.
TTextFragment ToFragment(QStringView text, std::optional<TLineBreak> uniformBreak = {});
QString FragmentText(const TTextFragment& fragment);
/// Where `fragment` ends when it begins at `start`.
TBufferCoord EndOfFragment(TBufferCoord start, const TTextFragment& fragment);

/// The lines of a text, each with the break that it came with. Lines count from 1, and there is
/// always at least one: a text that ends with a break has an empty last line.
/// Only the document that owns them changes them.
class TSynEditStringList {
public:
    TSynEditStringList();
    Q_DISABLE_COPY_MOVE(TSynEditStringList)

    int Count() const { return FLines.Count(); }
    /// Empty outside the text.
    const QString& Line(int line) const;
    int Length(int line) const { return int(Line(line).size()); }
    bool IsPlain(int line) const { return FLines[line - 1].Plain; }
    QStringView View(TLineSpan span) const { return QStringView(Line(span.Line)).mid(span.From - 1, span.Length()); }
    TBufferCoord EndOfLine(int line) const { return {Length(line) + 1, line}; }
    TBufferCoord End() const { return EndOfLine(Count()); }
    /// The nearest place that lies in the text and not inside a surrogate pair.
    TBufferCoord Clamp(TBufferCoord position) const;
    /// The break to use for what is typed or pasted in `line`.
    TLineBreak NewBreakAt(int line) const;

    /// Bindings ask for it after every key, so only the lines that have changed are joined anew.
    QString GetText() const;
    void SetText(const QString& text);

    /// The offset in `GetText()`.
    qint64 IndexOf(TBufferCoord position) const;
    /// Beyond the text, the start of the line that would follow it.
    TBufferCoord PositionOf(qint64 index) const;

    /// Both places lie in the text, in order.
    TTextFragment Copy(TBufferCoord begin, TBufferCoord end) const;
    void Replace(TBufferCoord begin, TBufferCoord end, const TTextFragment& fragment);

private:
    /// How many lines at either end of the text have stayed as they were.
    struct TUntouchedLines {
        int AtTop;
        int AtBottom;
    };

    /// The text as one string, as it was at some time.
    struct TJoinedText {
        QString Text;
        /// None while the string is up to date.
        std::optional<TUntouchedLines> Untouched = {};

        void Outdate(TUntouchedLines byEdit);
    };

    qint64 LengthWithBreak(int line) const;
    qint64 LengthOfLines(int first, int last) const;
    void ReplaceInLines(TBufferCoord begin, TBufferCoord end, const TTextFragment& fragment);
    void BringUpToDate(TJoinedText& joined) const;

    TGapVector<TTextLine> FLines;
    TRunningTotals FOffsets;
    qint64 FLength = 0;
    mutable TJoinedText FJoined;
    /// The string that was handed out before `FJoined`. Whoever keeps the latest text has let go of
    /// this one, so it can be changed in place, which spares a long script a copy for every key.
    mutable TJoinedText FSpare;
};
