#include "platform/parsing/ErrorListing.h"

#include <QRegularExpression>

#include <algorithm>
#include <deque>

namespace {

constexpr QStringView LineBreak = u"\r\n";
constexpr QStringView MarkerPrefix = u"*****  ";
constexpr int NumberWidth = 5;
/// A marker is as long as its line, so a script on one line could otherwise make a listing of gigabytes.
constexpr int MostMarkersPerLine = 20;
constexpr std::size_t ShortListingLines = 15;

bool IsLineBreak(QChar c)
{
    return c == u'\r' || c == u'\n';
}

/// Cuts the first line and its line break off the text.
QStringView TakeLine(QStringView& text)
{
    const QStringView line(text.begin(), std::find_if(text.begin(), text.end(), IsLineBreak));
    text = text.sliced(line.size());
    text = text.mid(text.startsWith(LineBreak) ? 2 : 1);
    return line;
}

QString Aligned(qsizetype number)
{
    return QString::number(number).rightJustified(NumberWidth);
}

void WriteMarker(QString& listing, QStringView line, const TCocoError& error)
{
    listing += MarkerPrefix;
    for (const QChar c : line.left(error.Col - 1))
        listing += c == u'\t' ? u'\t' : u' ';
    listing.append(u"^ ").append(error.Message).append(LineBreak);
}

} // namespace

void TLineCounter::MoveTo(QStringView source, qsizetype position)
{
    if (position < FPosition)
        *this = {};
    for (; FPosition < position; ++FPosition) {
        if (!IsLineBreak(source[FPosition]))
            continue;
        const bool completesPair = source[FPosition] == u'\n' && FPosition > 0 && source[FPosition - 1] == u'\r';
        if (!completesPair)
            ++FLine;
        FLineStart = FPosition + 1;
    }
}

QString WriteErrorListing(QStringView source, QList<TCocoError> errors)
{
    std::stable_sort(errors.begin(), errors.end(), [](const auto& a, const auto& b) { return a.Line < b.Line; });

    QString listing;
    qsizetype markers = 0;
    auto error = errors.cbegin();
    // An error at the end of the text may lie on a line behind the last one.
    for (qsizetype number = 1; !source.isEmpty() || error != errors.cend(); ++number) {
        QStringView line;
        if (!source.isEmpty()) {
            line = TakeLine(source);
            listing.append(Aligned(number)).append(u"  ").append(line).append(LineBreak);
        }
        for (int onLine = 0; error != errors.cend() && error->Line <= number; ++error, ++onLine) {
            if (onLine < MostMarkersPerLine) {
                WriteMarker(listing, line, *error);
                ++markers;
            }
        }
    }
    return listing.append(LineBreak).append(Aligned(markers)).append(markers == 1 ? " error" : " errors\r\n");
}

QString ShortenErrorListing(QStringView listing)
{
    std::deque<QStringView> lines;
    while (!listing.isEmpty()) {
        lines.push_back(TakeLine(listing));
        if (lines.size() > ShortListingLines)
            lines.pop_front();
        if (lines.back().startsWith(MarkerPrefix)) {
            QString result;
            for (const QStringView line : lines)
                result.append(line).append(LineBreak);
            return result;
        }
    }
    return {};
}

std::optional<QString> AlignErrorListing(const QString& message)
{
    if (!message.contains(u'\n' + MarkerPrefix.toString()))
        return std::nullopt;
    static const QRegularExpression behindText("^([^\r\n]*:) (?= *\\d+  )");
    return QString(message).replace(behindText, "\\1\n");
}
