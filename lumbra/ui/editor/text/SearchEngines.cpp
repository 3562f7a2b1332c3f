#include "lumbra/ui/editor/text/SearchEngines.h"

#include "lumbra/ui/editor/text/Characters.h"
#include "lumbra/ui/editor/text/Errors.h"
#include "platform/rtl/Localize.h"

namespace {

bool IsWordCharAt(QStringView text, int index)
{
    if (index < 0 || index >= text.size())
        return false;
    const char32_t c = CodePointAt(text, CharacterStart(text, index));
    return QChar::isLetterOrNumber(c) || c == U'_';
}

} // namespace

void TSynEditSearch::Prepare(const QString& pattern, const QString& replacement, TSynSearchOptions options)
{
    FPattern = pattern;
    FMatcher = QStringMatcher(pattern, options & ssoMatchCase ? Qt::CaseSensitive : Qt::CaseInsensitive);
    FReplacement = replacement;
    FWholeWord = options & ssoWholeWord;
}

std::vector<TSearchMatch> TSynEditSearch::FindAll(const QString& line) const
{
    std::vector<TSearchMatch> matches;
    const int length = int(FPattern.size());
    for (int start = int(FMatcher.indexIn(line)); start >= 0 && length > 0;) {
        const bool counts = !FWholeWord || (!IsWordCharAt(line, start - 1) && !IsWordCharAt(line, start + length));
        if (counts)
            matches.push_back({start, length, FReplacement});
        start = int(FMatcher.indexIn(line, start + (counts ? length : 1)));
    }
    return matches;
}

void TSynEditRegexSearch::Prepare(const QString& pattern, const QString& replacement, TSynSearchOptions options)
{
    QRegularExpression::PatternOptions flags = QRegularExpression::UseUnicodePropertiesOption;
    flags.setFlag(QRegularExpression::CaseInsensitiveOption, !(options & ssoMatchCase));
    FExpression = QRegularExpression(pattern, flags);
    // Only a valid pattern is wrapped: the added brackets could balance stray ones. \E ends an open \Q.
    if (FExpression.isValid() && (options & ssoWholeWord))
        FExpression.setPattern(R"((?<!\w)(?:)" + pattern + R"(\E)(?!\w))");
    if (!FExpression.isValid())
        throw ESynEditError(Localize("Invalid regular expression \"%s\": %s", pattern, FExpression.errorString()));
    FPattern = pattern;
    FReplacement = replacement;
}

std::vector<TSearchMatch> TSynEditRegexSearch::FindAll(const QString& line) const
{
    std::vector<TSearchMatch> matches;
    for (int from = 0; from <= line.size();) {
        // Checking the line for broken surrogate pairs once is enough, and again would be quadratic.
        const auto check =
            from == 0 ? QRegularExpression::NoMatchOption : QRegularExpression::DontCheckSubjectStringMatchOption;
        const QRegularExpressionMatch match = FExpression.match(line, from, QRegularExpression::NormalMatch, check);
        if (!match.isValid())
            throw ESynEditError(Localize("The regular expression \"%s\" could not be evaluated", FPattern));
        if (!match.hasMatch())
            break;
        const int start = int(match.capturedStart());
        const int end = int(match.capturedEnd());
        // With \K in a look-around a match can begin in front of the last one, or behind its own end.
        if (start >= from && end >= start)
            matches.push_back({start, end - start, ReplacementFor(match)});
        from = end > std::max(start, from) ? end : NextCharacter(line, std::max(start, from));
        from += SplitsSurrogatePair(line, from);
    }
    return matches;
}

QString TSynEditRegexSearch::ReplacementFor(const QRegularExpressionMatch& match) const
{
    if (!FReplacement.contains(u'$'))
        return FReplacement;
    QString text;
    for (qsizetype i = 0; i < FReplacement.size(); ++i) {
        const QChar code = FReplacement[i] == u'$' && i + 1 < FReplacement.size() ? FReplacement[i + 1] : QChar();
        if (code == u'&' || (code >= u'0' && code <= u'9')) {
            text += match.capturedView(code == u'&' ? 0 : code.digitValue());
            ++i;
        } else {
            text += FReplacement[i];
            i += code == u'$';
        }
    }
    return text;
}
