#include "lumbra/core/dataset/Like.h"

#include "platform/rtl/Text.h"

#include <optional>

namespace {

QStringView WithoutFirstCharacter(QStringView text)
{
    return text.sliced(text.size() > 1 && text[0].isHighSurrogate() && text[1].isLowSurrogate() ? 2 : 1);
}

/// What is left to match.
struct TRest {
    QStringView Subject;
    QStringView Pattern;
};

/// Matches one element of the pattern other than AnyChar.
bool Advance(TRest& rest, const TLikeWildcards& wildcards)
{
    if (rest.Subject.isEmpty() || rest.Pattern.isEmpty())
        return false;
    if (rest.Pattern[0] == wildcards.OneChar) {
        rest = {WithoutFirstCharacter(rest.Subject), rest.Pattern.sliced(1)};
        return true;
    }
    const bool escaped = !wildcards.Escape.isNull() && rest.Pattern[0] == wildcards.Escape;
    const QStringView literal = rest.Pattern.sliced(escaped ? 1 : 0);
    if (literal.isEmpty() || UpCase(literal[0].unicode()) != UpCase(rest.Subject[0].unicode()))
        return false;
    rest = {rest.Subject.sliced(1), literal.sliced(1)};
    return true;
}

} // namespace

bool MatchLikePattern(QStringView subject, QStringView pattern, const TLikeWildcards& wildcards)
{
    TRest rest{subject, pattern};
    // Only the latest AnyChar ever needs to take more: whatever an earlier one could take, it can too.
    std::optional<TRest> behindAnyChar;
    while (!rest.Subject.isEmpty() || !rest.Pattern.isEmpty()) {
        if (rest.Pattern.startsWith(wildcards.AnyChar)) {
            rest.Pattern = rest.Pattern.sliced(1);
            if (rest.Pattern.isEmpty())
                return true;
            behindAnyChar = rest;
        } else if (!Advance(rest, wildcards)) {
            if (!behindAnyChar || behindAnyChar->Subject.isEmpty())
                return false;
            behindAnyChar->Subject = WithoutFirstCharacter(behindAnyChar->Subject);
            rest = *behindAnyChar;
        }
    }
    return true;
}

bool LikeMatch(QStringView subject, QString pattern, QChar anyChar, QChar oneChar)
{
    return MatchLikePattern(subject, pattern.replace("''", "'"), {anyChar, oneChar});
}
