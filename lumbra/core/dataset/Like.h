#pragma once

#include <QString>

struct TLikeWildcards {
    QChar AnyChar = u'%';
    QChar OneChar = u'_';
    /// Makes the next character of the pattern an ordinary one; the null character means none.
    QChar Escape = QChar();
};

/// SQL's LIKE: ASCII letters match without regard to case, a surrogate pair is one character.
/// It takes at most subject length times pattern length steps, whatever the pattern.
bool MatchLikePattern(QStringView subject, QStringView pattern, const TLikeWildcards& wildcards = {});

/// The same for a pattern whose single quotes are still doubled, as between the quotes of a literal.
bool LikeMatch(QStringView subject, QString pattern, QChar anyChar = u'%', QChar oneChar = u'_');
