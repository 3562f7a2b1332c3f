#pragma once

#include <QString>
#include <QStringList>

#include <optional>

// Names in SQL text. There are two kinds, and mixing them up lets a table's name change a statement:
//  - a *name* is what the database stores: every character is part of it. QuoteName writes it.
//  - an *identifier* is what a person typed or a script holds: it may be quoted already.
// The "IfNeeded" routines know no keywords and are for display only, never for SQL that is sent.

/// The pair that names are quoted with, "[]" at start. Main thread only.
QString GetIdentifierQuoteChars();
/// Raises unless the pair has exactly two characters.
void SetIdentifierQuoteChars(const QString& pair);

// Names, as read from a database.

/// Always quotes. A name that brackets cannot hold gets double quotes.
QString QuoteName(const QString& name);
/// Always quotes both; an empty schema is left out.
QString QuoteName(const QString& schema, const QString& name);
/// Quotes each name and joins them like JoinIdentifierList.
QString JoinQuotedNames(const QStringList& names, QChar separator = u',');
QString QuoteNameIfNeeded(const QString& name);
QString QuoteWithPair(const QString& name, const QString& pair);

// Identifiers.

/// The size of the quoted text or name whose opening quote or bracket starts the text; empty when it is not closed.
std::optional<qsizetype> QuotedSize(QStringView text);

constexpr bool IsOpeningQuote(char16_t c)
{
    return c == u'\'' || c == u'"' || c == u'`' || c == u'[';
}

/// True for exactly one complete token in brackets, double quotes, backquotes or single quotes.
bool IsQuotedIdentifier(QStringView identifier);
bool IsPlainIdentifier(QStringView identifier);
/// Leaves "*" and a quoted identifier as they are.
QString QuoteIdentifier(const QString& identifier);
QString UnquoteIdentifier(const QString& identifier);
QString QuoteIdentifierIfNeeded(const QString& identifier);
QString QuoteOptionalIdentifierIfNeeded(const QString& identifier);
/// Folds ASCII letters only, as SQLite does.
bool SameIdentifierText(QStringView a, QStringView b);
bool SameIdentifier(const QString& a, const QString& b);
int CompareUnquotedText(const QString& a, const QString& b);

// Qualified identifiers: [prefix.][schema.]name

/// The parts of a qualified identifier, unquoted: they are names now.
struct TQualifiedName {
    QString Schema;
    QString Name;

    bool operator==(const TQualifiedName&) const = default;
};

struct TQualifiedName3 {
    QString Prefix;
    QString Schema;
    QString Name;

    bool operator==(const TQualifiedName3&) const = default;
};

/// The unquoted part that starts at the 0-based position, which moves past the dot.
QString ExtractQualifiedPart(const QString& text, qsizetype& position);
/// A third part is ignored.
TQualifiedName SplitQualifiedName(const QString& text);
TQualifiedName3 SplitQualifiedName3(const QString& text);
QString QuoteQualifiedName(const QString& schema, const QString& name);
QString QuoteQualifiedName3(const QString& prefix, const QString& schema, const QString& name);
QString QuoteQualifiedNameIfNeeded(const QString& schema, const QString& name);
/// The same object with each part in the configured quotes.
QString RequoteQualifiedName(const QString& text);
QString NormalizeQualifiedName(const QString& text);
bool SameQualifiedName(const QString& a, const QString& b, Qt::CaseSensitivity sensitivity);
bool SameQualifiedNameText(const QString& a, const QString& b);
bool IsQualifiedName(const QString& text);
QString SchemaOrMain(const QString& schema);
QString QualifyWithMainSchema(const QString& text);
QString RemoveMainSchema(const QString& text);

// Lists of identifiers.

enum class TQuoting { IfNeeded, Always };

/// The trimmed, unquoted item that starts at the 0-based position, which moves past the separator.
QString ExtractListItem(const QString& text, qsizetype& position, QChar separator);
QStringList SplitIdentifierList(const QString& text, QChar separator);
QStringList UnquoteIdentifierList(QStringList list);
QStringList QuoteIdentifierList(QStringList list);
QStringList QuoteIdentifierListIfNeeded(QStringList list);
/// A comma is followed by one blank, other separators are not.
QString JoinIdentifierList(const QStringList& list, TQuoting quoting, QChar separator);
bool ContainsQualifiedName(const QStringList& list, const QString& name);
bool ContainsIdentifier(const QStringList& list, const QString& name);
