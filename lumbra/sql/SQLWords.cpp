#include "lumbra/sql/SQLWords.h"

#include "lumbra/core/Identifiers.h"
#include "platform/rtl/Text.h"

#include <algorithm>

namespace {

bool IsWordCharacter(QChar character)
{
    const char16_t c = character.unicode();
    return (c >= u'@' && c <= u'_') || (c >= u'a' && c != u'|' && c != u'~') || IsAsciiDigit(c) || c == u'#' ||
           c == u'$';
}

bool IsValidQuotedName(QStringView text)
{
    const bool nestsBrackets = text.front() == u'[' && text.sliced(1).contains(u'[');
    return IsQuotedIdentifier(text) && !nestsBrackets && !text.contains(u'\n') && !text.contains(u'\r');
}

} // namespace

const QStringList& SQLKeywords()
{
    static const QStringList keywords =
        QString("ABORT ACTION ADD AFTER ALL ALTER ANALYZE AND AS ASC ATTACH AUTOINCREMENT BEFORE BEGIN BETWEEN BY "
                "CASCADE CASE CAST CHECK COLLATE COLUMN COMMIT CONFLICT CONSTRAINT CREATE CROSS CURRENT_DATE "
                "CURRENT_TIME CURRENT_TIMESTAMP DATABASE DEFAULT DEFERRABLE DEFERRED DELETE DESC DETACH DISTINCT "
                "DROP EACH ELSE END ESCAPE EXCEPT EXCLUSIVE EXISTS EXPLAIN FAIL FOR FOREIGN FROM FULL GLOB GROUP "
                "HAVING IF IGNORE IMMEDIATE IN INDEX INDEXED INITIALLY INNER INSERT INSTEAD INTERSECT INTO IS "
                "ISNULL JOIN KEY LEFT LIKE LIMIT MATCH NATURAL NO NOT NOTHING NOTNULL NULL OF OFFSET ON OR ORDER OUTER "
                "PLAN "
                "PRAGMA PRIMARY QUERY RAISE REFERENCES REGEXP REINDEX RELEASE RENAME REPLACE RESTRICT RETURNING RIGHT "
                "ROLLBACK ROW ROWID SAVEPOINT SELECT SET TABLE TEMP TEMPORARY THEN TO TRANSACTION TRIGGER UNION "
                "UNIQUE UPDATE USING VACUUM VALUES VIEW VIRTUAL WHEN WHERE WITH WITHOUT")
            .split(u' ');
    return keywords;
}

bool IsSQLKeyword(QStringView word)
{
    return std::binary_search(SQLKeywords().begin(), SQLKeywords().end(), UpperCase(word));
}

bool IsValidIdentifier(QStringView text)
{
    if (text.isEmpty() || text == u"]")
        return false;
    const char16_t first = text.front().unicode();
    if (first == u'[' || first == u'"' || first == u'`' || first == u'\'')
        return IsValidQuotedName(text);
    return !IsAsciiDigit(first) && std::all_of(text.begin(), text.end(), IsWordCharacter);
}
