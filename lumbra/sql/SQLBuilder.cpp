#include "lumbra/sql/SQLBuilder.h"

#include "lumbra/core/Identifiers.h"
#include "lumbra/sql/model/Elements.h"
#include "platform/rtl/Text.h"

#include <algorithm>

namespace {

/// Where the quoted text or comment that opens at `start` ends; the next position when none opens there.
qsizetype EndOfUnbreakable(QStringView sql, qsizetype start)
{
    constexpr std::pair<QStringView, QStringView> Pairs[] = {
        {u"'", u"'"}, {u"\"", u"\""}, {u"`", u"`"}, {u"[", u"]"}, {u"/*", u"*/"}};
    const QStringView rest = sql.sliced(start);
    for (const auto& [opener, closer] : Pairs) {
        if (rest.startsWith(opener)) {
            const qsizetype end = sql.indexOf(closer, start + opener.size());
            return end < 0 ? sql.size() : end + closer.size();
        }
    }
    if (!rest.startsWith(u"--"))
        return start + 1;
    // SQLite ends a line comment at LF alone: a CR made into a line break would turn its rest into SQL.
    const qsizetype end = sql.indexOf(u'\n', start);
    if (end < 0)
        return sql.size();
    return sql[end - 1] == u'\r' ? end - 1 : end;
}

/// Without the line breaks that end them. Those inside unbreakable text end none.
QStringList LinesOf(QStringView sql)
{
    QStringList lines;
    qsizetype start = 0;
    for (qsizetype at = 0; at < sql.size();) {
        if (sql[at] == u'\r' || sql[at] == u'\n') {
            lines += sql.sliced(start, at - start).toString();
            at += sql.sliced(at).startsWith(CrLf) ? 2 : 1;
            start = at;
        } else {
            at = EndOfUnbreakable(sql, at);
        }
    }
    if (start < sql.size())
        lines += sql.sliced(start).toString();
    return lines;
}

} // namespace

TSQLOutputOptions& SQLOutputOptions()
{
    static TSQLOutputOptions options;
    return options;
}

TSQLBuilder& TSQLBuilder::Append(QStringView value)
{
    FText += value;
    return *this;
}

TSQLBuilder& TSQLBuilder::Append(const char* value)
{
    FText += QLatin1StringView(value);
    return *this;
}

TSQLBuilder& TSQLBuilder::Append(const TSQLBase& element)
{
    element.Write(*this);
    return *this;
}

TSQLBuilder& TSQLBuilder::AppendKeyword(QStringView value)
{
    return Append(value).SetCaseOfLast(value.size(), SQLOutputOptions().KeywordCase);
}

TSQLBuilder& TSQLBuilder::AppendKeyword(const char* value)
{
    return Append(value).SetCaseOfLast(qstrlen(value), SQLOutputOptions().KeywordCase);
}

TSQLBuilder& TSQLBuilder::AppendFunction(QStringView value)
{
    return Append(value).SetCaseOfLast(value.size(), SQLOutputOptions().FunctionCase);
}

TSQLBuilder& TSQLBuilder::SetCaseOfLast(qsizetype count, TLetterCase letterCase)
{
    const auto fold = letterCase == TLetterCase::Upper ? UpCase : LoCase;
    std::for_each(FText.end() - count, FText.end(), [fold](QChar& c) { c = fold(c.unicode()); });
    return *this;
}

TSQLBuilder& TSQLBuilder::AppendIdentifier(const QString& value)
{
    return Append(GetAsIdentifier(value));
}

TSQLBuilder& TSQLBuilder::AppendQualifier(const QString& value)
{
    return value.isEmpty() ? *this : AppendIdentifier(value).Append(".");
}

TSQLBuilder& TSQLBuilder::AppendObject(const QString& value)
{
    return Append(GetAsObject(value));
}

TSQLBuilder& TSQLBuilder::AppendOptionalKeyword(const char* keyword, const QString& value)
{
    return value.isEmpty() ? *this : AppendKeyword(keyword).AppendKeyword(value);
}

TSQLBuilder& TSQLBuilder::AppendOptionalIdentifier(const char* keyword, const QString& value)
{
    return value.isEmpty() ? *this : AppendKeyword(keyword).AppendIdentifier(value);
}

TSQLBuilder& TSQLBuilder::AppendOptionalText(const char* keyword, const QString& value)
{
    return value.isEmpty() ? *this : AppendKeyword(keyword).Append(value);
}

TSQLBuilder& TSQLBuilder::AppendIndented(const TSQLBase* element, int blanks)
{
    if (element) {
        const int outer = std::exchange(FIndent, FIndent + std::max(blanks, 0));
        element->Write(*this);
        FIndent = outer;
    }
    return *this;
}

TSQLBuilder& TSQLBuilder::NewLine(int blanks)
{
    FText += CrLf;
    FText.resize(FText.size() + FIndent + std::max(blanks, 0), u' ');
    return *this;
}

qsizetype TSQLBuilder::GetCurrentCol() const
{
    const auto isBreak = [](QChar c) { return c == u'\r' || c == u'\n'; };
    return std::find_if(FText.rbegin(), FText.rend(), isBreak) - FText.rbegin();
}

QString TSQLBuilder::GetAsIdentifier(const QString& value)
{
    return IsQuotedIdentifier(value) ? value : QuoteName(value);
}

QString TSQLBuilder::GetAsObject(const QString& value)
{
    return RequoteQualifiedName(value);
}

QString CloseLineComment(const QString& sql)
{
    return QStringView(sql).sliced(sql.lastIndexOf(u'\n') + 1).contains(u"--") ? sql + CrLf : sql;
}

bool HoldsComment(QStringView sql)
{
    for (qsizetype at = 0; at < sql.size(); at = EndOfUnbreakable(sql, at)) {
        if (const QStringView rest = sql.sliced(at); rest.startsWith(u"--") || rest.startsWith(u"/*"))
            return true;
    }
    return false;
}

QString SpaceString(int count)
{
    return QString(std::max(count, 0), u' ');
}

QString IndentLines(QStringView sql, int blanks, TFirstLine firstLine)
{
    const QString prefix = SpaceString(blanks);
    const QString text = LinesOf(sql).join(CrLf + prefix);
    return firstLine == TFirstLine::Indented && !sql.isEmpty() ? prefix + text : text;
}

QString UnindentLines(QStringView sql)
{
    const auto isBlank = [](QChar c) { return c == u' ' || c == u'\t'; };
    QStringList lines = LinesOf(sql);
    qsizetype shared = sql.size();
    for (qsizetype index = 1; index < lines.size(); ++index) {
        const qsizetype blanks = std::ranges::find_if_not(lines[index], isBlank) - lines[index].begin();
        if (blanks < lines[index].size())
            shared = std::min(shared, blanks);
    }
    for (qsizetype index = 1; index < lines.size(); ++index)
        lines[index].remove(0, shared);
    return Trim(lines.join(CrLf));
}
