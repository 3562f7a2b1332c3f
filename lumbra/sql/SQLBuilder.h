#pragma once

#include <QStringList>

#include <memory>

class TSQLBase;

enum class TLetterCase { Upper, Lower };

/// How generated SQL looks, as the user set it.
struct TSQLOutputOptions {
    TLetterCase KeywordCase = TLetterCase::Upper;
    TLetterCase FunctionCase = TLetterCase::Upper;
    int IndentWidth = 2;
};

/// The options of all builders. Only the main thread changes them.
TSQLOutputOptions& SQLOutputOptions();

/// The longest CREATE INDEX text that stays on one line.
inline constexpr int IndexLineLimit = 80;

/// Collects the text of one piece of SQL, with keywords in the user's letter case and all names quoted.
/// Only the line breaks that `NewLine` writes are indented, so those inside literals stay as they are.
/// `const char*` arguments are ASCII. Nothing here fails.
class TSQLBuilder {
public:
    TSQLBuilder& Append(QStringView value);
    TSQLBuilder& Append(const char* value);
    TSQLBuilder& Append(const TSQLBase& element);
    /// Nothing for a part that is missing, as in a statement that was only half read.
    template <class Element>
    TSQLBuilder& Append(const std::unique_ptr<Element>& element)
    {
        return element ? Append(*element) : *this;
    }

    TSQLBuilder& AppendKeyword(QStringView value);
    TSQLBuilder& AppendKeyword(const char* value);
    TSQLBuilder& AppendKeywordIf(bool condition, const char* value) { return condition ? AppendKeyword(value) : *this; }
    TSQLBuilder& AppendFunction(QStringView value);

    /// One complete quoted name stays as it is, anything else is quoted. So a name from the catalog, which may
    /// look quoted without being so, goes through `QuoteName` first.
    TSQLBuilder& AppendIdentifier(const QString& value);
    /// The identifier and a dot; nothing for an empty one.
    TSQLBuilder& AppendQualifier(const QString& value);
    /// A name with or without a schema, quoted part by part.
    TSQLBuilder& AppendObject(const QString& value);

    /// The keyword and the value, or nothing when the value is empty.
    TSQLBuilder& AppendOptionalKeyword(const char* keyword, const QString& value);
    TSQLBuilder& AppendOptionalIdentifier(const char* keyword, const QString& value);
    TSQLBuilder& AppendOptionalText(const char* keyword, const QString& value);

    // A list holds either identifiers or elements.

    /// In parentheses on one line; nothing for an empty list.
    template <class List>
    TSQLBuilder& AppendEnclosed(const List& list)
    {
        const char* separator = "(";
        for (const auto& item : list)
            Append(std::exchange(separator, ", ")).AppendItem(item);
        return list.empty() ? *this : Append(")");
    }

    /// Each item on a new line behind that many blanks.
    template <class List>
    TSQLBuilder& AppendLines(const List& list, int blanks, const char* separator = ", ")
    {
        const char* before = "";
        for (const auto& item : list)
            Append(std::exchange(before, separator)).NewLine(blanks).AppendItem(item);
        return *this;
    }

    /// Like `AppendLines`, but a single item stays on the line, behind `beforeSingle`.
    template <class List>
    TSQLBuilder& AppendCompactLines(const List& list, int blanks, const char* beforeSingle = "",
                                    const char* separator = ", ")
    {
        return list.size() == 1 ? Append(beforeSingle).AppendItem(list.front()) : AppendLines(list, blanks, separator);
    }

    /// The element, with all its lines but the first indented by that many more blanks.
    TSQLBuilder& AppendIndented(const TSQLBase* element, int blanks);

    /// CR LF, the indentation of the enclosing elements, and that many blanks.
    TSQLBuilder& NewLine(int blanks = 0);
    TSQLBuilder& NewIndentedLine() { return NewLine(GetIndentWidth()); }

    static int GetIndentWidth() { return SQLOutputOptions().IndentWidth; }
    /// The number of characters on the last line.
    qsizetype GetCurrentCol() const;
    const QString& ToString() const { return FText; }

    static QString GetAsKeyword(QStringView value) { return TSQLBuilder().AppendKeyword(value).ToString(); }
    static QString GetAsFunction(QStringView value) { return TSQLBuilder().AppendFunction(value).ToString(); }
    static QString GetAsIdentifier(const QString& value);
    static QString GetAsObject(const QString& value);

private:
    TSQLBuilder& AppendItem(const QString& identifier) { return AppendIdentifier(identifier); }
    template <class Element>
    TSQLBuilder& AppendItem(const std::unique_ptr<Element>& element)
    {
        return Append(element);
    }
    TSQLBuilder& SetCaseOfLast(qsizetype count, TLetterCase letterCase);

    QString FText;
    int FIndent = 0;
};

/// With a line break where a comment at its end would swallow what follows.
QString CloseLineComment(const QString& sql);
bool HoldsComment(QStringView sql);
/// Empty for a count of 0 or less.
QString SpaceString(int count);

enum class TFirstLine { AsItIs, Indented };

/// The SQL with CR LF between its lines, none behind the last, and that many blanks before each.
/// A line break inside a literal, a quoted name or a block comment is part of that and stays untouched.
QString IndentLines(QStringView sql, int blanks, TFirstLine firstLine);
/// The way back, also from any other layout: no blanks around the SQL, and none that all its lines begin with.
/// The first line doesn't count, because it follows other text.
QString UnindentLines(QStringView sql);
