#include "lumbra/core/Identifiers.h"

#include "platform/rtl/Exceptions.h"
#include "platform/rtl/Format.h"
#include "platform/rtl/Text.h"

#include <algorithm>

namespace {

constexpr QStringView MainSchema = u"main";

QString IdentifierQuoteChars = QStringLiteral("[]");

void CheckQuotePair(const QString& pair)
{
    if (pair.size() != 2)
        throw Exception(Format("Identifier quotes must be two characters, not \"%s\"", pair));
}

/// The text up to the next separator outside quotes, as written. An apostrophe inside a word, and a
/// quote that is never closed, are ordinary characters: O'Brien must not swallow the rest.
QString ExtractAsWritten(const QString& text, qsizetype& position, QChar separator)
{
    const qsizetype start = position;
    qsizetype at = start;
    while (at < text.size() && text[at] != separator) {
        const bool isApostrophe = text[at] == u'\'' && at > start && text[at - 1].isLetterOrNumber();
        const bool opensQuote = IsOpeningQuote(text[at].unicode()) && !isApostrophe;
        at += opensQuote ? QuotedSize(QStringView(text).sliced(at)).value_or(1) : 1;
    }
    position = at + 1;
    return text.mid(start, at - start);
}

QStringList PartsAsWritten(const QString& text, qsizetype limit)
{
    QStringList parts;
    // A final dot is followed by an empty part: "main." names a schema and no object yet.
    for (qsizetype position = 0; position <= text.size() && parts.size() < limit;)
        parts.append(ExtractAsWritten(text, position, u'.'));
    return parts;
}

/// Parts keep their quotes until they are written again, so that each is unquoted exactly once.
TQualifiedName SplitAsWritten(const QString& text)
{
    const QStringList parts = PartsAsWritten(text, 2);
    return {parts.size() == 2 ? parts.first() : QString(), parts.last()};
}

bool IsStar(QStringView identifier)
{
    return identifier.trimmed() == u'*';
}

QString Requote(const QString& identifier)
{
    return IsStar(identifier) ? identifier : QuoteName(UnquoteIdentifier(identifier));
}

using TQuoteRoutine = QString (*)(const QString&);

QString Qualify(const QString& schema, const QString& name, TQuoteRoutine quote)
{
    return UnquoteIdentifier(schema).isEmpty() ? quote(name) : quote(schema) + u'.' + quote(name);
}

QStringList Transformed(QStringList list, TQuoteRoutine routine)
{
    for (QString& item : list)
        item = routine(item);
    return list;
}

QString Join(const QStringList& list, QChar separator)
{
    return separator == u',' ? list.join(u", ") : list.join(separator);
}

} // namespace

QString GetIdentifierQuoteChars()
{
    return IdentifierQuoteChars;
}

void SetIdentifierQuoteChars(const QString& pair)
{
    CheckQuotePair(pair);
    IdentifierQuoteChars = pair;
}

QString QuoteName(const QString& name)
{
    const bool clashes = IdentifierQuoteChars.at(0) == u'[' && (name.contains(u'[') || name.contains(u']'));
    return QuoteWithPair(name, clashes ? QStringLiteral("\"\"") : IdentifierQuoteChars);
}

QString QuoteName(const QString& schema, const QString& name)
{
    return schema.isEmpty() ? QuoteName(name) : QuoteName(schema) + u'.' + QuoteName(name);
}

QString JoinQuotedNames(const QStringList& names, QChar separator)
{
    return Join(Transformed(names, QuoteName), separator);
}

QString QuoteNameIfNeeded(const QString& name)
{
    return IsPlainIdentifier(name) ? name : QuoteName(name);
}

QString QuoteWithPair(const QString& name, const QString& pair)
{
    CheckQuotePair(pair);
    QString result;
    result.reserve(name.size() + 2);
    result.append(pair[0]);
    result.append(pair[0] == pair[1] ? QString(name).replace(pair[0], pair) : name);
    result.append(pair[1]);
    return result;
}

std::optional<qsizetype> QuotedSize(QStringView text)
{
    const bool bracketed = text[0] == u'[';
    const QChar closer = bracketed ? QChar(u']') : text[0];
    for (qsizetype at = text.indexOf(closer, 1); at >= 0; at = text.indexOf(closer, at + 2)) {
        const bool doubled = !bracketed && at + 1 < text.size() && text[at + 1] == closer;
        if (!doubled)
            return at + 1;
    }
    return std::nullopt;
}

bool IsQuotedIdentifier(QStringView identifier)
{
    return !identifier.isEmpty() && IsOpeningQuote(identifier[0].unicode()) &&
           QuotedSize(identifier) == identifier.size();
}

bool IsPlainIdentifier(QStringView identifier)
{
    const auto isPlain = [](QChar c) { return c.unicode() > 127 || c == u'_' || c.isLetterOrNumber(); };
    return !identifier.isEmpty() && !IsAsciiDigit(identifier[0].unicode()) &&
           std::all_of(identifier.begin(), identifier.end(), isPlain);
}

QString QuoteIdentifier(const QString& identifier)
{
    return IsStar(identifier) || IsQuotedIdentifier(identifier) ? identifier : QuoteName(identifier);
}

QString UnquoteIdentifier(const QString& identifier)
{
    if (!IsQuotedIdentifier(identifier))
        return identifier;
    const QChar quote = identifier[0];
    QString name = identifier.sliced(1, identifier.size() - 2);
    if (quote != u'[' && name.contains(quote))
        name.replace(QString(2, quote), QString(quote));
    return name;
}

QString QuoteIdentifierIfNeeded(const QString& identifier)
{
    return IsStar(identifier) ? identifier : QuoteNameIfNeeded(UnquoteIdentifier(identifier));
}

QString QuoteOptionalIdentifierIfNeeded(const QString& identifier)
{
    return UnquoteIdentifier(identifier).isEmpty() ? QString() : QuoteIdentifierIfNeeded(identifier);
}

bool SameIdentifierText(QStringView a, QStringView b)
{
    return SameText(a, b);
}

bool SameIdentifier(const QString& a, const QString& b)
{
    return SameText(a, b) || SameText(UnquoteIdentifier(a), UnquoteIdentifier(b));
}

int CompareUnquotedText(const QString& a, const QString& b)
{
    return CompareText(UnquoteIdentifier(a), UnquoteIdentifier(b));
}

QString ExtractQualifiedPart(const QString& text, qsizetype& position)
{
    return UnquoteIdentifier(ExtractAsWritten(text, position, u'.'));
}

TQualifiedName SplitQualifiedName(const QString& text)
{
    const TQualifiedName parts = SplitAsWritten(text);
    return {UnquoteIdentifier(parts.Schema), UnquoteIdentifier(parts.Name)};
}

TQualifiedName3 SplitQualifiedName3(const QString& text)
{
    const QStringList parts = UnquoteIdentifierList(PartsAsWritten(text, 3));
    return {parts.value(parts.size() - 3), parts.value(parts.size() - 2), parts.last()};
}

QString QuoteQualifiedName(const QString& schema, const QString& name)
{
    return Qualify(schema, name, QuoteIdentifier);
}

QString QuoteQualifiedName3(const QString& prefix, const QString& schema, const QString& name)
{
    const QString qualified = QuoteQualifiedName(schema, name);
    return prefix.isEmpty() ? qualified : QuoteIdentifier(prefix) + u'.' + qualified;
}

QString QuoteQualifiedNameIfNeeded(const QString& schema, const QString& name)
{
    return Qualify(schema, name, QuoteIdentifierIfNeeded);
}

QString RequoteQualifiedName(const QString& text)
{
    const TQualifiedName parts = SplitAsWritten(text);
    return Qualify(parts.Schema, parts.Name, Requote);
}

QString NormalizeQualifiedName(const QString& text)
{
    const TQualifiedName parts = SplitAsWritten(text);
    return QuoteQualifiedNameIfNeeded(parts.Schema, parts.Name);
}

bool SameQualifiedName(const QString& a, const QString& b, Qt::CaseSensitivity sensitivity)
{
    if (sensitivity == Qt::CaseInsensitive)
        return SameQualifiedNameText(a, b);
    return a == b || RequoteQualifiedName(a) == RequoteQualifiedName(b);
}

bool SameQualifiedNameText(const QString& a, const QString& b)
{
    return SameText(a, b) || SameText(RequoteQualifiedName(a), RequoteQualifiedName(b));
}

bool IsQualifiedName(const QString& text)
{
    return !SplitQualifiedName3(text).Schema.isEmpty();
}

QString SchemaOrMain(const QString& schema)
{
    return schema.isEmpty() ? MainSchema.toString() : schema;
}

QString QualifyWithMainSchema(const QString& text)
{
    const TQualifiedName parts = SplitAsWritten(text);
    return QuoteNameIfNeeded(SchemaOrMain(UnquoteIdentifier(parts.Schema))) + u'.' +
           QuoteIdentifierIfNeeded(parts.Name);
}

QString RemoveMainSchema(const QString& text)
{
    const TQualifiedName parts = SplitAsWritten(text);
    return SameText(UnquoteIdentifier(parts.Schema), MainSchema) ? QuoteIdentifierIfNeeded(parts.Name) : text;
}

QString ExtractListItem(const QString& text, qsizetype& position, QChar separator)
{
    return UnquoteIdentifier(ExtractAsWritten(text, position, separator).trimmed());
}

QStringList SplitIdentifierList(const QString& text, QChar separator)
{
    QStringList items;
    for (qsizetype position = 0; position < text.size();)
        items.append(ExtractListItem(text, position, separator));
    return items;
}

QStringList UnquoteIdentifierList(QStringList list)
{
    return Transformed(std::move(list), UnquoteIdentifier);
}

QStringList QuoteIdentifierList(QStringList list)
{
    return Transformed(std::move(list), QuoteIdentifier);
}

QStringList QuoteIdentifierListIfNeeded(QStringList list)
{
    return Transformed(std::move(list), QuoteIdentifierIfNeeded);
}

QString JoinIdentifierList(const QStringList& list, TQuoting quoting, QChar separator)
{
    return Join(quoting == TQuoting::Always ? QuoteIdentifierList(list) : QuoteIdentifierListIfNeeded(list), separator);
}

bool ContainsQualifiedName(const QStringList& list, const QString& name)
{
    return std::any_of(list.begin(), list.end(),
                       [&](const QString& item) { return SameQualifiedNameText(item, name); });
}

bool ContainsIdentifier(const QStringList& list, const QString& name)
{
    return std::any_of(list.begin(), list.end(), [&](const QString& item) { return SameIdentifier(item, name); });
}
